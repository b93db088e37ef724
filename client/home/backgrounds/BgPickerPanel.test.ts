/*
 * Removes a background through the mounted picker and checks the notice, the event and what was
 * stored. An agent's background is saved through the service, so that test reads the request body.
 * A group's entry lives in device storage, so that test compares the JSON left there.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import BgPickerPanel from './BgPickerPanel.vue'

// Store and storage outlive a mounted screen and would leak into the next case.
afterEach(() => {
  agentStore.reset()
  deviceStorage.remove('rerev_zq_bg')
})

async function removeBackground(props: Record<string, unknown>) {
  const { screen, page, tap, wait } = await mountScreen(BgPickerPanel, { props })
  await tap('移除背景')
  await wait(300)
  // emitted() has a key for an event only once it was fired.
  return { notice: page.find('[role="status"]').text(), isChanged: 'changed' in screen.emitted() }
}

const agent = { id: 'a1', name: '苏晚', setting: '爱听爵士', chatBackground: '/old.png' }

test.each([
  ['ok', { notice: '已移除背景', isChanged: true }],
  ['error', { notice: '移除背景失败', isChanged: false }],
])('a stub target changes one field of the stored agent (answer: %s)', async (status, outcome) => {
  const service = fakeService({ 'GET */list': { agents: [agent] }, 'POST */save': { status } })
  // The target lacks name and setting, so the saved body must take them from the listed agent.
  expect(await removeBackground({ target: { id: 'a1', chatBackground: '/old.png' } })).toEqual(outcome)
  expect(service.bodies('POST */save')).toEqual([
    { agent: { ...agent, chatBackground: '' }, changed: ['chatBackground'] },
  ])
})

test('a group loses only its own entry, and the open chat hears of it', async () => {
  const onChange = vi.fn<() => void>()
  vi.stubGlobal('__zqBgChanged', onChange)
  deviceStorage.setJson('rerev_zq_bg', { global: '/all.png', per: { 7: '/own.png', 8: '/other.png' } })
  expect((await removeBackground({ scope: 'zq', target: { id: 7 } })).isChanged).toBe(true)
  // The number 7 matches the string key "7" in the JSON.
  expect(deviceStorage.json('rerev_zq_bg')).toEqual({ global: '/all.png', per: { 8: '/other.png' } })
  expect(onChange).toHaveBeenCalledOnce()
})
