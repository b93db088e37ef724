/*
 * Builds the state of the moments screen once and shares it with the components below through
 * provide and inject. The feed, the open post, the profile, one character's view and the visitors
 * page draw on one list of characters, and their refs decide which of them lies on top. On mount
 * the page opens on what the address or a hand-over asks for, else on the whole feed. From then on
 * a timer reloads the view on top, and going back takes off one layer at a time.
 */
import { computed, type InjectionKey, onMounted, provide, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { type MomentPost, type MomentVisitor, USER } from '../../../contract/characters/moments.ts'
import { injected } from '../../kit/injected.ts'
import { useEvery } from '../../kit/useEvery.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useViewBack } from '../../shell/frame/viewBack.ts'
import { openImagePreview } from '../../shell/notices/notices.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { forgetHandedCharacter, handedCharacter, takeHandedFilter } from './handOver.ts'
import { momentsClient, passOver, recordVisit } from './momentsClient.ts'
import type { MomentCommentTarget } from './posts.ts'
import { useCharacterView } from './profile/useCharacterView.ts'
import { useProfile } from './profile/useProfile.ts'
import { useAgents } from './useAgents.ts'
import { PAGE_SIZE } from './useFeed.ts'
import { usePosts } from './usePosts.ts'
import { useUserCover } from './useUserCover.ts'

const RELOAD_MS = 20_000

function createMomentsPage() {
  const route = useRoute()
  const router = useRouter()
  // Kept from setup, since `route` is live and already holds the next address while the page is
  // being left.
  const { path } = route
  // A repeated parameter arrives as an array and one without a value as null. The first value
  // counts, so `?slug=a&slug=b` gives "a" and a missing one gives "".
  const asked = (name: string) => ([route.query[name]].flat()[0] ?? '').trim()
  const slug = ref(asked('slug'))

  const agents = useAgents()
  const cover = useUserCover()
  const view = useCharacterView(agents)
  const profile = useProfile(agents, () => asked('agent'))
  const posts = usePosts(view, profile.refreshStatus)
  const { feed, detail } = posts
  /** Undefined until they have been loaded once. */
  const loadedVisitors = shallowRef<MomentVisitor[]>()
  const isVisitorsPageOpen = ref(false)
  const commentTarget = shallowRef<MomentCommentTarget>()
  let wasHandedOver = false

  // One stamp for the life of the page: the avatar's address differs between openings but doesn't
  // change while the page is open.
  const openedAt = Date.now()
  // The avatar is requested only if the user has uploaded one
  const userPicture = computed(() =>
    userStore.avatarUrl.startsWith('/api/user/avatar')
      ? `/api/user/avatar?t=${openedAt}`
      : userStore.avatarUrl,
  )

  const visitorsRound = useLatest()
  // The user's own filter asks with an empty author, just as no filter does. Without a result, or
  // when a later round has begun, the former list stays.
  async function loadVisitors() {
    const isLatest = visitorsRound.begin()
    const fresh = await momentsClient
      .visitors(feed.filter.value === USER ? '' : feed.filter.value)
      .catch(passOver)
    if (fresh && isLatest()) loadedVisitors.value = fresh
  }

  /** An empty author shows all posts. */
  function setFilter(author: string) {
    // What would lie over the feed is closed first. `feed.show` then sets the filter before its
    // first wait, so `loadVisitors` already asks for the new author.
    profile.id.value = ''
    posts.closeDetail()
    cover.hasFailed.value = false
    if (author && author !== USER) recordVisit(author)
    void feed.show(author)
    void loadVisitors()
    // Else the view of another character would go on covering the posts that were asked for
    if (author && slug.value && slug.value !== author) void router.replace({ query: {} })
  }

  function closeProfile() {
    profile.id.value = ''
    // A page that was opened on a profile hasn't asked for the feed yet. Over a character's view
    // none is needed.
    if (!slug.value && !feed.hasTried.value) void feed.loadFirst()
  }

  /** False when no view lies over the one that the page was opened for. */
  function leaveView(): boolean {
    // Takes off one layer per call, topmost first. With the visitors page open over a post in a
    // filtered feed, three calls close the visitors, the post and the filter, and the fourth
    // returns false.
    if (isVisitorsPageOpen.value) isVisitorsPageOpen.value = false
    else if (detail.value) posts.closeDetail()
    else if (wasHandedOver) return false
    else if (profile.id.value) closeProfile()
    else if (feed.filter.value) setFilter('')
    else return false
    return true
  }
  useViewBack(leaveView)

  function back() {
    if (leaveView()) return
    // A length of 1 means that the tab has no earlier entry to go back to.
    if (history.length > 1) router.back()
    else void router.push('/')
  }

  const visit = useLatest()
  onMounted(async () => {
    const isStillOpen = visit.begin()
    window.__momentsMarkSeen?.()
    void cover.load()
    void loadVisitors()
    const { id, name, avatar, avatarImage, emoji, persona } = handedCharacter()
    const handedFilter = takeHandedFilter()
    // Set before the wait for the characters, so that going back during the load already leaves
    // the page.
    wasHandedOver = Boolean(id || handedFilter)
    await agents.load()
    if (!isStillOpen()) return

    const askedProfile = asked('profile') || asked('agent')
    // The slug wins over a handed character, that over a handed filter, and a profile in the query
    // comes last. With a slug the handed character isn't forgotten, because `view.open` still
    // falls back on its name and picture.
    if (slug.value) void view.open(slug.value)
    else if (id) {
      forgetHandedCharacter()
      // Has to follow `agents.load`, whose answer replaces the whole list and would drop the
      // entry.
      agents.addIfMissing({
        agent_id: id,
        name: name || id,
        avatar: avatar || avatarImage,
        emoji: emoji || '🤖',
        persona,
      })
      profile.open(id)
    } else if (handedFilter) setFilter(handedFilter)
    else if (askedProfile) profile.open(askedProfile)
    else void feed.loadFirst()
  })

  watch(
    () => asked('slug'),
    (next) => {
      // While the page is being left, the query is the next screen's
      if (route.path !== path) return
      slug.value = next
      if (next) return void view.open(next)
      // Without a slug the feed shows again and is loaded anew. Under an open profile that is left
      // to `closeProfile`.
      view.leave()
      if (!profile.id.value) void feed.loadFirst()
    },
  )

  // Just the view on top is reloaded. For the feed that happens while it holds one page at most or
  // has reached its end: with 60 posts loaded and more to come, the round is skipped.
  useEvery(RELOAD_MS, () => {
    if (view.slug.value) void view.loadPosts()
    else if (detail.value) void posts.refreshDetail()
    else if (feed.posts.value.length <= PAGE_SIZE || !feed.hasMore.value) void feed.loadFirst()
  })

  /** The listeners of every `MomentsFeed` on the page. */
  const feedEvents = {
    like: posts.like,
    remove: posts.remove,
    open: (post: MomentPost) => posts.openDetail(post),
    preview: openImagePreview,
    profile(author: string) {
      // The post goes first, since it lies over the profile.
      posts.closeDetail()
      profile.open(author)
    },
    openComment(target: MomentCommentTarget) {
      commentTarget.value = target
    },
  }

  function openVisitors() {
    isVisitorsPageOpen.value = true
    void loadVisitors()
  }

  // Before the first answer `visitors` is an empty list but `visitorCount` is undefined, which
  // tells "not loaded" from zero.
  return {
    slug,
    agents: agents.list,
    cover,
    userPicture,
    view,
    profile,
    posts,
    feed,
    visitors: computed(() => loadedVisitors.value ?? []),
    visitorCount: computed(() => loadedVisitors.value?.length),
    isVisitorsPageOpen,
    openVisitors,
    commentTarget,
    feedEvents,
    setFilter,
    back,
  }
}

const key: InjectionKey<ReturnType<typeof createMomentsPage>> = Symbol('moments page')

/**
 * Call it in the setup of the page component, to which the mount hook, the watcher and the timer
 * belong. It returns the page because a component can't inject what it provides itself.
 */
export function provideMomentsPage() {
  const page = createMomentsPage()
  provide(key, page)
  return page
}

export const useMomentsPage = () => injected(key)
