/*
 * Checks which input events in the chat's text box send a message and which leave the text alone.
 * A case sets the text and dispatches one event, after a Shift keydown where asked, then compares
 * the sent messages and the box.
 */
import { expect, test } from 'vitest'
import { chatService, openChat } from './testService.ts'

interface Typed {
  value: string
  inputType?: string
  isComposing?: boolean
  shift?: boolean
}

const enter = { inputType: 'insertLineBreak' }

// The last column is the message expected at the service; undefined means that nothing is sent and
// the box keeps its text.
test.each<[string, Typed, string | undefined]>([
  ['Enter at the end sends', { value: '你好\n', ...enter }, '你好'],
  ['Enter within the text breaks the line', { value: '你\n好', ...enter }, undefined],
  ['Enter with Shift breaks the line', { value: '你好\n', ...enter, shift: true }, undefined],
  ['an input method is left to finish', { value: '你好\n', isComposing: true }, undefined],
  ['a pasted line waits', { value: '你好\n', inputType: 'insertFromPaste' }, undefined],
  ['a deleted line waits', { value: '你好\n', inputType: 'deleteContentBackward' }, undefined],
])('%s', async (_, { value, shift, ...event }, sent) => {
  const service = chatService({ history: () => [] })
  const { screen, wait } = await openChat()
  const box = screen.find('textarea')
  if (shift) await box.trigger('keydown', { key: 'Enter', shiftKey: true })
  // The event carries no text of its own, so the value has to be in the box before it is
  // dispatched.
  box.element.value = value
  box.element.dispatchEvent(new InputEvent('input', event))
  await wait(350)
  expect(service.bodies('send').map(({ message }) => message)).toEqual(sent ? [sent] : [])
  expect(box.element.value).toBe(sent ? '' : value)
})
