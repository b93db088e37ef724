/*
 * Fills the shelf of the study from three lists, the user's saves, the presets and the rooms, and
 * opens or starts the book that is chosen. Loading begins as soon as the composable is set up and
 * can be repeated through `load`. Saves are regrouped whenever they change. A book with several
 * saves goes through the copy picker, and both existing and newly started stories end in
 * `openSave`, which leads to the story page.
 */
import { computed, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { listOf, recordOf } from '../../../contract/fields.ts'
import type { StorySummary } from '../../../contract/play/story.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import { checked } from '../../shell/requests/requestTable.ts'
import { presetOf, summaryOf } from '../records.ts'
import { storyClient } from '../storyClient.ts'
import { groupSaves, type HouseBook, houseBooks, type StudyGroup } from './studyShelf.ts'

const NOT_STARTED = '这本馆藏暂时抽不出来'

/** Unlike the story page, the study tells a malformed list from an empty one, so it takes the reply as it comes. */
const readList = checked(recordOf, (name: string) => ['GET', `/api/story/${name}`])

export function useStudy() {
  const router = useRouter()
  const isLoading = ref(true)
  const errorText = ref('')
  const saves = shallowRef<StorySummary[]>([])
  const house = shallowRef<HouseBook[]>([])
  // Empty while nothing is starting; otherwise it keeps a second start from being made.
  const startingId = ref('')
  /** The book whose saves the copy picker lists. */
  const pickedGroup = shallowRef<StudyGroup>()
  const latestStart = useLatest()

  async function load() {
    isLoading.value = true
    // Presets or rooms that fail leave the others to be shown. Without the user's own list all books would seem lost.
    const replies = await Promise.all(
      ['list', 'presets', 'rooms'].map((name) => readList(name).catch(() => undefined)),
    )
    const [own, presets, rooms] = replies.map((reply) => reply?.items ?? [])
    // Refused presets have become an empty list above and pass, while a reply whose `items` is,
    // say, the text "broken" fails the check. A missing reply for the user's own list fails it
    // too.
    const isBroken = !replies[0] || !Array.isArray(presets) || !Array.isArray(rooms)
    if (isBroken) console.warn('[study] shelf not loaded')
    errorText.value = isBroken ? '书架没接上故事服务，过一会儿再点一次灯。' : ''
    saves.value = isBroken ? [] : listOf(own, summaryOf)
    house.value = isBroken ? [] : houseBooks(listOf(presets, presetOf), listOf(rooms, presetOf))
    isLoading.value = false
  }

  function openSave(id: string) {
    if (!id) return
    // Closes the copy picker before leaving, so it isn't still open on this page.
    pickedGroup.value = undefined
    void router.push({ path: '/story', query: { open: id, from: 'study' } })
  }

  function openGroup(group: StudyGroup) {
    if (group.items.length > 1) pickedGroup.value = group
    else openSave(group.latest.id)
  }

  async function startHouseBook({ id, kind }: HouseBook) {
    if (startingId.value) return
    startingId.value = id
    // Taken before the request, so that a start that is no longer wanted when the answer comes
    // doesn't pull the player into the story.
    const isStillHere = latestStart.begin()
    try {
      // For a "god" book the id names a room, for the others a preset, and each has its own
      // request.
      const { story } = await (kind === 'god'
        ? storyClient.startRoom(id)
        : storyClient.create({ preset_id: id }))
      if (!story) showToast(NOT_STARTED, 'error')
      else if (isStillHere()) openSave(story.id)
    } catch (failure) {
      console.warn('[study] book not started', failure)
      showToast(refusalText(failure, NOT_STARTED), 'error')
    } finally {
      // Also runs after a failure, so that another book can be started.
      startingId.value = ''
    }
  }

  void load()

  return {
    isLoading,
    errorText,
    saves,
    house,
    startingId,
    pickedGroup,
    groups: computed(() => groupSaves(saves.value)),
    load,
    openSave,
    openGroup,
    startHouseBook,
    openPlaza: () => void router.push('/story-plaza'),
  }
}
