/*
 * Loads the header and the posts of one character. `open` clears the former character, gathers
 * record, closeness and cover, and then loads the posts, whose time window follows from the
 * closeness. Opening and loading have separate rounds, because the page's timer also calls
 * `loadPosts` by itself.
 */
import { computed, ref, shallowRef } from 'vue'
import { type MomentPost, momentsVisibleDays } from '../../../../contract/characters/moments.ts'
import { useLatest } from '../../../kit/useLatest.ts'
import { isHiddenAgent } from '../../../shell/stores/agentStore.ts'
import { handedCharacter } from '../handOver.ts'
import { momentsClient, passOver, recordVisit } from '../momentsClient.ts'
import { withinDays, withOwnLike } from '../posts.ts'
import type { Agents } from '../useAgents.ts'

const MOST_POSTS = 200
/**
 * The keys are the day counts that `momentsVisibleDays` gives, with 0 for no limit. A new window
 * there needs a label here.
 */
const windowLabels = { 0: '全部可见', 30: '最近一个月', 7: '最近七天', 3: '三天可见' }
const noHeader = { name: '', picture: '', emoji: '', cover: '' }

/** One character's own posts, as far back as the relationship allows. */
export function useCharacterView(agents: Agents) {
  /** Empty while the view isn't active. */
  const slug = ref('')
  const isLoaded = ref(false)
  const header = shallowRef(noHeader)
  const affinity = ref(0)
  const posts = shallowRef<MomentPost[]>([])
  const days = computed(() => (isHiddenAgent(slug.value) ? 0 : momentsVisibleDays(affinity.value)))
  const opening = useLatest()
  const loading = useLatest()

  async function loadPosts() {
    const isLatest = loading.begin()
    const page = await momentsClient.feed(slug.value, 0, MOST_POSTS).catch(passOver)
    if (!isLatest()) return
    // Set after a failed load too, so that the view stops waiting. The posts shown before then
    // stay.
    isLoaded.value = true
    const own = page?.posts.filter(({ author }) => author === slug.value)
    if (own) posts.value = withinDays(own, days.value).map(withOwnLike)
  }

  function leave() {
    // Both rounds end before the fields are emptied, else an answer under way would fill them
    // again with the character that was left.
    opening.cancel()
    loading.cancel()
    slug.value = ''
    isLoaded.value = false
    header.value = noHeader
    affinity.value = 0
    posts.value = []
  }

  async function open(id: string) {
    leave()
    const isLatest = opening.begin()
    slug.value = id
    if (agents.list.value.length === 0) await agents.load()
    // `id` may be an agent id or a slug. A character that isn't in the list is asked for singly.
    const record =
      agents.list.value.find((one) => one.agent_id === id || one.slug === id) ?? (await agents.readStatus(id))
    // The requests run side by side, and a cover in the record saves the second one. If either
    // fails, the view still opens, with closeness 0 or without a cover.
    const [closeness, cover] = await Promise.all([
      momentsClient.affinity(id).catch(passOver),
      record?.cover || momentsClient.cover(id).catch(passOver),
    ])
    if (!isLatest()) return
    const handed = handedCharacter()
    // Has to be set before `loadPosts`, which cuts the posts to `days`.
    affinity.value = closeness ?? 0
    header.value = {
      name: record?.name || record?.display_name || handed.name || id,
      picture: record?.avatar || record?.avatarImage || handed.avatarImage,
      emoji: record?.emoji || handed.emoji,
      cover: cover ?? '',
    }
    recordVisit(id)
    await loadPosts()
  }

  const windowLabel = computed(() => windowLabels[days.value])
  return { slug, isLoaded, header, posts, windowLabel, open, leave, loadPosts }
}
