import { onBeforeUnmount, onMounted, onScopeDispose, type Ref, watch } from 'vue'
import { recordOf, textOf, textsOf } from '../../../../contract/fields.ts'
import { tabStorage } from '../../../kit/storage.ts'

const screenOf = (address: string) => address.split('?', 1)[0]

/** One part of what waits unsent in the chats. A record of the tab keeps it over a reload. */
function keeperOf<T extends { length: number }>(
  key: 'rerev_draft' | 'rerev_draft_pictures',
  part: string,
  read: (stored: unknown) => T,
) {
  const stored = [tabStorage.json(key)].flat().map(recordOf) // Earlier versions kept a single one
  /** What was left unsent, by chat. Another account begins with a new page. */
  const left = new Map(stored.map((one) => [textOf(one.place), read(one[part])]))
  /** The composers on the screen. */
  const shown = new Set<{ draft: Ref<T>; chat: () => string }>()

  function store() {
    const waiting = [...left].filter(([, { length }]) => length > 0)
    const records = waiting.map(([place, value]) => ({ place, [part]: value }))
    if (!tabStorage.setJson(key, records)) tabStorage.remove(key) // What was sent since must not come back
  }

  function leave(chat: string, value: T) {
    left.set(chat, value)
    store()
  }

  /** What waits in a chat that opens. From then on its composer holds it. */
  function take(chat: string): T {
    const value = left.get(chat) ?? read(undefined)
    left.delete(chat)
    store()
    return value
  }

  function useKept(draft: Ref<T>, chat: () => string) {
    const screen = screenOf(location.hash)
    function keepOverReload() {
      // A logout has left the chat already
      if (draft.value.length && screenOf(location.hash) === screen) leave(chat(), draft.value)
    }
    window.addEventListener('pagehide', keepOverReload)
    onScopeDispose(() => window.removeEventListener('pagehide', keepOverReload))

    const composer = { draft, chat }
    onMounted(() => {
      shown.add(composer)
      const kept = take(chat())
      if (!draft.value.length) draft.value = kept
    })
    watch(chat, (opened, before) => {
      leave(before, draft.value)
      draft.value = take(opened)
    })
    onBeforeUnmount(() => {
      shown.delete(composer)
      leave(chat(), draft.value)
      draft.value = read(undefined) // The next chat may share it
    })
  }

  /** Changes what waits in a chat, whether or not that chat is open. */
  function change(chat: string, changed: (before: T) => T) {
    const open = [...shown].find((composer) => composer.chat() === chat)
    if (open) open.draft.value = changed(open.draft.value)
    else leave(chat, changed(take(chat)))
  }

  return { useKept, change }
}

const texts = keeperOf('rerev_draft', 'text', textOf)
const pictures = keeperOf('rerev_draft_pictures', 'pictures', textsOf)

/**
 * What was typed for a chat and not sent is there when the chat is opened again, and in no other. It also outlives a
 * reload, such as the one by which this tab gives way to a newer one.
 */
export const useKeptDraft = texts.useKept

/** The same for the addresses of uploaded pictures that wait for the next message. */
export const useKeptPictures = pictures.useKept

/** Adds a picture whose upload outlasted its screen. */
export const keepPicture = (chat: string, address: string) =>
  pictures.change(chat, (before) => [...before, address])

/** Adds words to what waits unsent in a chat, whether or not that chat is open. */
export const addToDraft = (chat: string, words: string) => texts.change(chat, (text) => text + words)
