/*
 * Checks that unsent drafts survive a reload chat by chat, while an emptied one stays gone.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { mountComposable } from '../../../testing/mountScreen.ts'

async function openChat(id: string) {
  // Imported on each call, not at the top: after resetModules this yields a new module with empty
  // memory, so the drafts can come only from the tab's storage.
  const { useKeptDraft } = await import('./useKeptDraft.ts')
  const draft = ref('')
  const { screen } = await mountComposable(() => useKeptDraft(draft, () => id))
  return { draft, close: () => screen.unmount() }
}

test('what was typed in several chats outlives a reload, and what was sent does not come back', async () => {
  for (const [id, text] of Object.entries({ a: '给甲', b: '给乙', c: '给丙' })) {
    const { draft, close } = await openChat(id)
    draft.value = text
    close()
  }
  const sending = await openChat('b')
  expect(sending.draft.value).toBe('给乙')
  sending.draft.value = ''
  vi.resetModules() // As a reload does
  const drafts = []
  for (const id of ['a', 'b', 'c']) drafts.push((await openChat(id)).draft.value)
  expect(drafts).toEqual(['给甲', '', '给丙'])
})
