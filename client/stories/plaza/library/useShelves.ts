/*
 * Loads the plaza's books from three requests and holds them by shelf, along with the loading
 * state, an error text and the id of a book just saved.
 */
import { ref, shallowRef } from 'vue'
import { useBriefly } from '../../../kit/useBriefly.ts'
import { plazaClient } from '../plazaClient.ts'
import type { ShelfBook, ShelfKind } from '../shelfBook.ts'
import { fillShelves, type Shelves } from './shelves.ts'

const JUST_SAVED_MS = 7000

export function useShelves() {
  const books = shallowRef<Shelves>({ original: [], fanfic: [], god: [], ensemble: [] })
  const isLoading = ref(true)
  const loadError = ref('')
  const [justSavedId, markSaved] = useBriefly('', JUST_SAVED_MS)

  async function loadShelves() {
    isLoading.value = true
    loadError.value = ''
    // A failed request counts as an empty list, so the others still fill their shelves.
    const orNone = (request: Promise<unknown[]>) => request.catch(() => [])
    try {
      const lists = await Promise.all([
        orNone(plazaClient.presets()),
        orNone(plazaClient.rooms()),
        orNone(plazaClient.uploads()),
      ])
      books.value = fillShelves(...lists)
      // The service's lists are checked, not the shelves, which hold seed books in any case.
      if (lists.every((list) => list.length === 0))
        loadError.value = '本地故事服务还没起来，过一会儿再点一次灯。'
    } catch {
      loadError.value = '书架没接上本地故事服务。稍后再试一次。'
    }
    isLoading.value = false
  }

  function putFirst(kind: ShelfKind, book: ShelfBook) {
    // A shallowRef notices only a new value, so the record is replaced, not changed.
    books.value = { ...books.value, [kind]: [book, ...books.value[kind]] }
    markSaved(book.id)
  }

  return { books, isLoading, loadError, justSavedId, loadShelves, putFirst }
}
