import { onBeforeUnmount, onMounted, onScopeDispose, type Ref, watch } from 'vue'
import { recordOf, textOf } from '../../../../contract/fields.ts'
import { tabStorage } from '../../../kit/storage.ts'

/** The texts that were left unsent, by chat. Another account begins with a new page. */
const left = new Map<string, string>()

interface DraftOfChat {
  draft: Ref<string>
  chat: () => string
}

/** The text boxes on the screen. */
const shown = new Set<DraftOfChat>()

/** Adds words to what waits unsent in a chat, whether or not that chat is open. */
export function keepUnsent(chat: string, words: string) {
  const open = [...shown].find((box) => box.chat() === chat)
  if (open) open.draft.value += words
  else left.set(chat, (left.get(chat) ?? '') + words)
}

const screenOf = (address: string) => address.split('?', 1)[0]

/**
 * What was typed for a chat and not sent is there when the chat is opened again, and in no other. It also outlives a
 * reload, such as the one by which this tab gives way to a newer one.
 */
export function useKeptDraft(draft: Ref<string>, chat: () => string) {
  const screen = screenOf(location.hash)
  function keepOverReload() {
    // A logout has left the chat already
    if (draft.value && screenOf(location.hash) === screen)
      tabStorage.setJson('rerev_draft', { place: chat(), text: draft.value })
  }
  window.addEventListener('pagehide', keepOverReload)
  onScopeDispose(() => window.removeEventListener('pagehide', keepOverReload))

  const box = { draft, chat }
  onMounted(() => {
    shown.add(box)
    const kept = recordOf(tabStorage.json('rerev_draft'))
    tabStorage.remove('rerev_draft')
    if (kept.place === chat()) left.set(chat(), textOf(kept.text))
    draft.value ||= left.get(chat()) ?? ''
  })
  watch(chat, (opened, before) => {
    left.set(before, draft.value)
    draft.value = left.get(opened) ?? ''
  })
  onBeforeUnmount(() => {
    shown.delete(box)
    left.set(chat(), draft.value)
    draft.value = '' // The next chat may share it
  })
}
