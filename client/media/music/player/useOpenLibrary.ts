/*
 * Searches the open catalogue for songs to add to the queue, and holds the search text, the
 * results and the loading state.
 */
import { ref, shallowRef } from 'vue'
import type { Song } from '../../../../contract/play/music.ts'
import { anyOf } from '../../../kit/chance.ts'
import { useLatest } from '../../../kit/useLatest.ts'
import { musicClient, noSongs } from '../musicClient.ts'
import { holdsSong } from '../songs.ts'

const usualWords = ['lofi', 'jazz', 'ambient', 'piano', 'chill']

/** Finds songs that aren't queued yet. */
export function useOpenLibrary(queue: () => Song[]) {
  const text = ref('')
  const found = shallowRef(noSongs)
  const isSearching = ref(false)
  const latest = useLatest()

  async function searchOpenLibrary() {
    const isLatest = latest.begin()
    isSearching.value = true
    // An empty search box still gives results, through a word picked from the usual ones.
    const query = text.value.trim() || anyOf(usualWords)
    const { songs, isFallback } = await musicClient.search(query, 'audius', 12)
    if (!isLatest()) return
    // The queue is read after the answer arrives, so songs added during the search are left out
    // too.
    found.value = { songs: songs.filter((song) => !holdsSong(queue(), song)), isFallback }
    isSearching.value = false
  }

  return { text, found, isSearching, searchOpenLibrary }
}
