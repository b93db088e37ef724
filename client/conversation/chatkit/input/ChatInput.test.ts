/*
 * Tests the chat's input box in a mounted screen: which line breaks send, where the focus ends up,
 * how unsent text is kept by chat, and what a too long paste reports. Each test opens the box
 * through one helper, which plays the parent that owns the draft, and then reads the sent texts,
 * the toasts or the box itself.
 */
import { expect, test } from 'vitest'
import { h, ref } from 'vue'
import { newKey } from '../../../kit/ids.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import ChatInput from './ChatInput.vue'

/**
 * A fresh chat key by default keeps drafts left by one test out of the next; a test about drafts
 * names its chats.
 */
async function openInput(chat = newKey(''), more = {}) {
  const draft = ref('')
  const sent: string[] = []
  const props = {
    'onUpdate:modelValue': (text: string) => (draft.value = text),
    // Clears the draft as a real parent would, so an empty box afterwards shows that the send went
    // through.
    onSend() {
      sent.push(draft.value)
      draft.value = ''
    },
  }
  const { screen, wait, toasts } = await mountScreen({
    render: () =>
      h(ChatInput, { chat, modelValue: draft.value, ...props, ...more }, { start: () => h('button', '＋') }),
  })
  return { sent, wait, toasts, screen, box: screen.find('textarea'), button: screen.find('button').element }
}

interface Typed {
  value: string
  inputType?: string
  isComposing?: boolean
  shift?: boolean
}

const enter = { inputType: 'insertLineBreak' }

test.each<[string, Typed, string | undefined]>([
  ['Enter at the end sends', { value: '你好\n', ...enter }, '你好'],
  ['Enter within the text breaks the line', { value: '你\n好', ...enter }, undefined],
  ['Enter with Shift breaks the line', { value: '你好\n', ...enter, shift: true }, undefined],
  ['an input method is left to finish', { value: '你好\n', isComposing: true }, undefined],
  ['a pasted line waits', { value: '你好\n', inputType: 'insertFromPaste' }, undefined],
  ['a deleted line waits', { value: '你好\n', inputType: 'deleteContentBackward' }, undefined],
])('%s', async (_, { value, shift, ...event }, expected) => {
  const { box, sent, wait } = await openInput()
  await box.setValue('你')
  // An input event doesn't tell whether Shift is held, so a keydown has to come before it.
  if (shift) await box.trigger('keydown', { key: 'Enter', shiftKey: true })
  // Value and event are set by hand because setValue would fire a plain input event, without the
  // inputType and isComposing under test.
  box.element.value = value
  box.element.dispatchEvent(new InputEvent('input', event))
  await wait()
  expect(sent).toEqual(expected ? [expected] : [])
  // A text that wasn't sent must also stay unchanged, line break included.
  expect(box.element.value).toBe(expected ? '' : value)
})

// Shift is held in both cases, so only the Tab key can explain the different result.
test.each([
  { how: 'a tap', key: 'a', staysInBox: true },
  { how: 'Shift+Tab', key: 'Tab', staysInBox: false },
])('after $how to a button the text box has the focus: $staysInBox', async ({ key, staysInBox }) => {
  const { box, button, wait } = await openInput()
  box.element.focus()
  await box.trigger('keydown', { key, shiftKey: true })
  button.focus()
  await wait()
  expect(document.activeElement).toBe(staysInBox ? box.element : button)
})

test('a text that was not sent waits in its chat, and shows in no other', async () => {
  const first = await openInput('first')
  await first.box.setValue('还没说完')
  first.screen.unmount()
  const other = await openInput('other')
  expect(other.box.element.value).toBe('')
  other.screen.unmount()

  const again = await openInput('first')
  expect(again.box.element.value).toBe('还没说完')
  // Emptying the box must also erase the kept text, or the last opening would bring it back.
  await again.box.setValue('')
  again.screen.unmount()
  expect((await openInput('first')).box.element.value).toBe('')
})

// The box holds 5 and "一二" takes 2, which leaves room for 3: "三四五" fits without a word, while
// "三四五六七" has 2 too many.
test.each([
  { text: '三四五', told: [] },
  { text: '三四五六七', told: ['一条最多 5 字，末尾有 2 字没贴进来'] },
])('the user is told how much of a pasted $text finds no room', async ({ text, told }) => {
  const { box, toasts } = await openInput(undefined, { maxlength: 5 })
  await box.setValue('一二')
  await box.trigger('paste', { clipboardData: { getData: () => text } })
  expect(toasts()).toEqual(told)
})
