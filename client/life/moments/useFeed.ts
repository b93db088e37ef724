import { ref, shallowRef } from 'vue'
import type { MomentPost } from '../../../contract/characters/moments.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { momentsClient, passOver } from './momentsClient.ts'
import { normalised, postsAfter, withoutKnown } from './posts.ts'

export const PAGE_SIZE = 30

/** The paged feed. `loaded` is called after each page that arrived. */
export function useFeed(loaded: () => void) {
  const posts = shallowRef<MomentPost[]>([])
  const hasMore = ref(false)
  const withheld = ref(0)
  const isLoading = ref(false)
  /** False until the first load has ended, so that the feed doesn't look empty before. */
  const hasTried = ref(false)
  /** Empty for all posts, else "user" or a character's id. */
  const filter = ref('')
  const latest = useLatest()

  async function load(isFirstPage: boolean) {
    if (isLoading.value) return
    const isLatest = latest.begin()
    isLoading.value = true
    const page = await momentsClient
      .feed(filter.value, isFirstPage ? 0 : posts.value.length, PAGE_SIZE)
      .catch(passOver)
    if (!isLatest()) return
    isLoading.value = false
    hasTried.value = true
    if (!page) return

    const fresh = page.posts.map(normalised)
    if (isFirstPage) {
      // Further pages that the reader has loaded stay
      const older = page.hasMore && posts.value.length > PAGE_SIZE ? postsAfter(fresh, posts.value) : []
      posts.value = [...fresh, ...older]
      if (older.length === 0) hasMore.value = page.hasMore
      withheld.value = page.withheld
    } else {
      posts.value = [...posts.value, ...withoutKnown(fresh, posts.value)]
      hasMore.value = page.hasMore
    }
    loaded()
  }

  /** Starts its own load; one that is running for the former filter is dropped. */
  function show(author: string) {
    if (author !== filter.value) {
      posts.value = []
      hasMore.value = false
      withheld.value = 0
    }
    filter.value = author
    isLoading.value = false
    return load(true)
  }

  return {
    posts,
    hasMore,
    withheld,
    isLoading,
    hasTried,
    filter,
    show,
    loadFirst: () => load(true),
    loadNext: () => load(false),
  }
}
