/*
 * Saves one blank book three times against a service that is offline, and compares the idempotency
 * keys by which repeated uploads can be recognised as one.
 */
import { expect, test, vi } from 'vitest'
import { question } from '../../../shell/notices/notices.ts'
import { fakeService, offline } from '../../../testing/fakeService.ts'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { freshForm } from './blankForm.ts'
import { useBlankBook } from './useBlankBook.ts'

test('a book whose answer was lost is published once, however late it is saved again', async () => {
  const route = 'POST /api/story/plaza/upload'
  const service = fakeService({ [route]: offline })
  const form = { ...freshForm('original'), title: '雨夜来信', content: '雨下了一夜，渡口没有人。'.repeat(9) }
  const { state, wait } = await mountComposable(() => useBlankBook(form, () => {}))
  async function save() {
    const saving = state.saveBlankBook()
    // saveBlankBook waits for this answer before it sends anything.
    await vi.waitFor(() => expect(question.show).toBe(true))
    question.answer(true)
    await saving
  }
  await save()
  // Whatever is kept for a repeat must not hold the story's own text.
  expect(Object.values(localStorage).join()).not.toContain('渡口')
  await wait(10 * 60_000)
  await save()
  form.title = '雨夜回信'
  await save()
  const [lost, again, other] = service.sent(route).map(({ headers }) => headers.get('Idempotency-Key'))
  // Ten minutes later the unchanged book reuses its key; a new title makes it another upload.
  expect(again).toBe(lost)
  expect(other).not.toBe(lost)
})
