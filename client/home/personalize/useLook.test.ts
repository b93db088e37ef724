/*
 * Runs the look settings against a fake service and checks both what the page shows and what is
 * posted. The cases differ in when a change happens: after the first read, before it, or just
 * before the screen goes away.
 */
import { expect, onTestFinished, test } from 'vitest'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useLook } from './useLook.ts'

const stored = {
  theme: 'dark',
  bubble_radius: 6,
  font_size: 16,
  bubble_user_color: '#000000',
  bubble_bot_color: '',
}
const variable = (name: string) => document.documentElement.style.getPropertyValue(name)

async function openLook(answers: Parameters<typeof fakeService>[0] = {}) {
  // The look is set as style properties on the root element, which all tests here share.
  onTestFinished(() => document.documentElement.removeAttribute('style'))
  const service = fakeService({
    'GET /api/settings': stored,
    'POST /api/settings': { success: true },
    ...answers,
  })
  return { ...(await mountComposable(useLook)), service, written: () => service.bodies('POST /api/settings') }
}

test('quick changes show at once and are written together', async () => {
  const { state, wait, written } = await openLook()
  state.change({ font_size: 17 })
  state.change({ bubble_bot_color: '#ffffff' })
  // The text colour follows its bubble: near black on the new white one, white on the stored black
  // one.
  expect(['--app-font-size', '--bubble-bot-text', '--bubble-user-text'].map(variable)).toEqual([
    '17px',
    '#0A0A0A',
    '#FFFFFF',
  ])
  await wait(600)
  expect(written()).toEqual([{ ...stored, font_size: 17, bubble_bot_color: '#ffffff' }])
})

test('a change before the first read is saved after it and resets no other field', async () => {
  const held = heldAnswer()
  const { state, service, wait, written } = await openLook({ 'GET /api/settings': held.answer })
  state.change({ font_size: 20 })
  // Longer than the 260 ms pause, yet nothing is posted, since the timer starts only once the
  // first read has ended.
  await wait(600)
  expect(written()).toEqual([])
  service.answer({ 'GET /api/settings': stored })
  held.give(stored)
  await wait(800)
  expect(written()).toEqual([{ ...stored, font_size: 20 }])
})

test('leaving saves a waiting change; a colour that was never set is written as the default', async () => {
  const { state, screen, wait, written } = await openLook({ 'GET /api/settings': { theme: 'dark' } })
  state.change({ font_size: 12 })
  // Disposing of the scope saves at once, without the pause.
  screen.unmount()
  await wait(600)
  expect(written()).toEqual([{ theme: 'dark', font_size: 12, bubble_user_color: '', bubble_bot_color: '' }])
})
