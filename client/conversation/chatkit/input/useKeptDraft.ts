import { onBeforeUnmount, onMounted, onScopeDispose, type Ref, watch } from 'vue'
import { recordOf, textOf, textsOf } from '../../../../contract/fields.ts'
import { tabStorage } from '../../../kit/storage.ts'

const screenOf = (address: string) => address.split('?', 1)[0]

/** One part of what waits unsent in the chats, kept over a reload under its name in a record of the tab. */
function keeperOf<T extends { length: number }>(
  key: 'rerev_draft' | 'rerev_draft_pictures',
  part: string,
  read: (stored: unknown) => T,
) {
  /** What was left unsent, by chat. Another account begins with a new page. */
  const left = new Map<string, T>()
  const leftIn = (chat: string) => left.get(chat) ?? read(undefined)
  /** The composers on the screen. */
  const shown = new Set<{ draft: Ref<T>; chat: () => string }>()

  function useKept(draft: Ref<T>, chat: () => string) {
    const screen = screenOf(location.hash)
    function keepOverReload() {
      // A logout has left the chat already
      if (draft.value.length && screenOf(location.hash) === screen)
        tabStorage.setJson(key, { place: chat(), [part]: draft.value })
    }
    window.addEventListener('pagehide', keepOverReload)
    onScopeDispose(() => window.removeEventListener('pagehide', keepOverReload))

    const composer = { draft, chat }
    onMounted(() => {
      shown.add(composer)
      const kept = recordOf(tabStorage.json(key))
      tabStorage.remove(key)
      if (kept.place === chat()) left.set(chat(), read(kept[part]))
      if (!draft.value.length) draft.value = leftIn(chat())
    })
    watch(chat, (opened, before) => {
      left.set(before, draft.value)
      draft.value = leftIn(opened)
    })
    onBeforeUnmount(() => {
      shown.delete(composer)
      left.set(chat(), draft.value)
      draft.value = read(undefined) // The next chat may share it
    })
  }

  /** Changes what waits in a chat, whether or not that chat is open. */
  function change(chat: string, changed: (before: T) => T) {
    const open = [...shown].find((composer) => composer.chat() === chat)
    if (open) open.draft.value = changed(open.draft.value)
    else left.set(chat, changed(leftIn(chat)))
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
export const keepUnsent = (chat: string, words: string) => texts.change(chat, (text) => text + words)
