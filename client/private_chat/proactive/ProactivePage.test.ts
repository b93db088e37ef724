/*
 * Drives the proactive page as a user would, against a fake service and a fake phone bridge.
 * `open` mounts the page with a given status; a test then changes the service's answers, taps
 * controls by their labels, and compares the switches, the toasts and the requests that were sent.
 * Most of the cases turn on answers that get lost, where the page must find out whether a change
 * went through before it shows a state.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { globalFetchPatch } from '../../shell/requests/fetchGuard.ts'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { daysLabel, lastChatText } from './labels.ts'
import ProactivePage from './ProactivePage.vue'

const agents = [
  { slug: 'zoririduv', name: '零雨', enabled: true },
  { slug: 'a1', name: '阿岚', enabled: false },
]

/**
 * The default has `a1` switched off and without tasks, so switching it on goes through the making
 * of a plan.
 */
async function open(status: object = { silent_night: true, agents }) {
  const bridge = {
    rescheduleProactive: vi.fn<() => void>(),
    openPermissionSettings: vi.fn<(type: string) => void>(),
    getPermissionStatus: () => '[]',
  }
  window.AndroidBridge = bridge
  // The bridge hangs on the shared `window`, so it is taken off again, or the next test would find
  // it there.
  onTestFinished(() => {
    window.AndroidBridge = undefined
  })
  const service = fakeService({
    'GET /api/proactive/status': status,
    'GET /api/proactive/*/a1': { tasks: [] },
    'POST /api/proactive/*': { ok: true },
  })
  const mounted = await mountScreen(ProactivePage)
  const isOn = (name: string) =>
    mounted.page.get(`[role="switch"][aria-label="${name}"]`).attributes('aria-checked')
  return { ...mounted, service, bridge, isOn }
}

test('switching a character on names its switch beside all others and makes a plan; a failed save is taken back', async () => {
  const { service, tap, toasts, bridge, isOn } = await open({
    silent_night: true,
    agents: [...agents, { slug: 'b2', name: '白夜', enabled: true }],
  })
  // The refusal makes `toggleAgentProactive` set the switch back, and it returns before the phone
  // is told to reschedule.
  service.answer({ 'POST /api/proactive/settings': refused(400, {}) })
  await tap('阿岚')
  expect([isOn('阿岚'), toasts()]).toEqual(['false', ['设置保存失败，请重试']])
  expect(bridge.rescheduleProactive).not.toHaveBeenCalled()

  service.answer({ 'POST /api/proactive/settings': { ok: true } })
  await tap('阿岚')
  // `agents` holds the state of the switches shown, `changed` only the tapped one. `zoririduv` is
  // on in the status but missing here, because hidden characters are filtered out at loading.
  expect(service.bodies('POST */settings').at(-1)).toEqual({
    global_enabled: true,
    silent_night: true,
    agents: { a1: true, b2: true },
    changed: { agents: { a1: true } },
  })
  // The schedule came back empty, so `ensurePlan` asked for a plan; with tasks in it the toast
  // would say that the plan is ready.
  expect(toasts()).toContain('今日计划已生成')
  expect(bridge.rescheduleProactive).toHaveBeenCalledOnce()
})

test('a switch stays on when only the answer got lost, since it is paid by the day', async () => {
  const { service, tap, wait, isOn, toasts } = await open()
  service.answer({
    'POST /api/proactive/settings': () => {
      // The service has taken the change although the sender sees a failure; the look at the
      // status afterwards finds the character on.
      service.answer({ 'GET /api/proactive/status': { agents: [{ ...agents[1], enabled: true }] } })
      return offline()
    },
  })
  await tap('阿岚')
  await wait(4000)
  expect([isOn('阿岚'), toasts()]).toEqual(['true', ['今日计划已生成']])
})

test('a switch whose answer got lost is not called off while nobody can look, since it may cost credits', async () => {
  const { service, tap, wait, page, isOn } = await open()
  const [, lan] = agents
  service.answer({ 'POST /api/proactive/settings': offline, 'GET /api/proactive/status': offline })
  await tap('阿岚')
  await wait(9000)
  // The failed look at the status sets `isLoaded` to false, so the switch is gone instead of
  // showing a guess.
  expect(page.find('[aria-label="阿岚"]').exists()).toBe(false)
  service.answer({ 'GET /api/proactive/status': { agents: [{ ...lan, enabled: true }] } })
  await tap('重试')
  expect(isOn('阿岚')).toBe('true')
})

test('switching off anew after a lost answer is no repeat: another device may have switched it on meanwhile', async () => {
  const { service, tap, wait } = await open({ agents: [{ ...agents[1], enabled: true }] })
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  service.answer({ 'POST /api/proactive/settings': offline })
  // The status still says on, so this "off" is taken back and the second tap sends the same change
  // again.
  await tap('阿岚')
  await wait(9000)
  await tap('阿岚')
  await wait(9000)
  const keys = service.sent('POST */settings').map(({ headers }) => headers.get('Idempotency-Key'))
  // Two taps make six requests but only two keys: the repeats of one tap share a key, and a new
  // tap gets its own.
  expect([keys.length, new Set(keys).size]).toEqual([6, 2])
})

test('a switch tapped by mistake stays off, though its "on" gets through only at the second try', async () => {
  const { service, tap, wait, isOn } = await open()
  service.answer({
    'POST /api/proactive/settings': () => {
      // Only the first request is lost; the handler replaces itself, so the repeat gets through.
      service.answer({ 'POST /api/proactive/settings': { ok: true } })
      return offline()
    },
  })
  await tap('阿岚')
  await tap('阿岚')
  await wait(4000)
  // The lost first request is skipped. The "off" waits in the queue until the "on" is settled;
  // sent side by side, the repeated "on" could arrive last and win.
  const [, ...arrived] = service.bodies('POST */settings').map(({ changed }) => changed)
  expect([isOn('阿岚'), arrived]).toEqual(['false', [{ agents: { a1: true } }, { agents: { a1: false } }]])
})

test('after a failed load nothing can be saved over the settings until a reload', async () => {
  const { service, tap, isOn } = await open(refused(400, {}))
  for (const name of ['总开关', '深夜静默']) await tap(name)
  expect(service.sent('POST */settings')).toEqual([])
  service.answer({ 'GET /api/proactive/status': { silent_night: true, agents } })
  await tap('重试')
  // The switch starts as false before loading, so true can only come from the reloaded status.
  expect(isOn('深夜静默')).toBe('true')
})

test('a weekly task is sent with its days as tapped, and its panel polls until the character is off', async () => {
  const { service, page, tap, wait } = await open({ agents: [{ ...agents[1], enabled: true }] })
  await tap('周期任务')
  await tap('＋ 添加周期任务')
  // Tuesday is tapped twice and so drops out, which leaves 4, 0 and 2 in the order of the taps.
  // They are sent like that and sorted only for display.
  for (const day of ['周五', '周二', '周一', '周二', '周三']) await tap(day)
  await page.get('[type="time"]').setValue('09:30')
  await page.get('textarea').setValue(' ')
  const task = { days: [4, 0, 2], time: '09:30', content: ' ' }
  service.answer({ 'GET */recurring/a1': { tasks: [{ ...task, id: 1, today_sent: { '2026-01-05': 1 } }] } })
  await tap('确定')
  expect(service.bodies('POST */task')).toEqual([{ ...task, reason: '周期消息' }])
  expect(page.text()).toMatch(/周一、周三、周五\s*今日已发/)

  service.answer({ 'GET */recurring/a1': refused(500, {}) })
  await wait(30_000)
  // One request came from opening the panel, one from adding the task and one from the poll after
  // 30 seconds.
  expect(service.sent('GET */recurring/a1')).toHaveLength(3)
  // A failed poll shows the error but keeps the tasks that were loaded before.
  expect(page.text()).toMatch(/任务加载失败.*周一、周三、周五/)
  await tap('阿岚')
  await wait(60_000)
  // Switching the character off ends the poll: two more intervals pass and the count stays at 3.
  expect(service.sent('GET */recurring/a1')).toHaveLength(3)
})

test('a task for a character that another device has switched off says that it will not be sent', async () => {
  const { service, page, tap, toasts } = await open({ agents: [{ ...agents[1], enabled: true }] })
  // The task is accepted, and only `is_active` tells that the character is off; the page still
  // shows it as on.
  service.answer({ 'POST */schedule/a1/task': { ok: true, is_active: false } })
  await tap('定时任务')
  await tap('＋ 添加定时任务')
  await page.get('[type="time"]').setValue('07:00')
  await page.get('textarea').setValue('起床')
  await tap('确定')
  expect(toasts().at(-1)).toBe('自主发言现在关着，打开后才会发送')
})

test('a task whose answer got lost stands in the list, so that it is not sent unseen', async () => {
  const { service, page, tap, wait } = await open({ agents: [{ ...agents[1], enabled: true }] })
  await tap('定时任务')
  await tap('＋ 添加定时任务')
  await page.get('[type="time"]').setValue('09:30')
  await page.get('textarea').setValue('早安')
  // The task did arrive and only its answer is lost, so the list has to be fetched again to show
  // it.
  service.answer({
    'POST */schedule/a1/task': offline,
    'GET */schedule/a1': {
      tasks: [{ id: 1, time: '09:30', content: '早安', status: 'pending', user_added: true }],
    },
  })
  await tap('确定')
  await wait(4000)
  expect(page.find('.task').text()).toContain('早安')
})

test('a permission that the phone reports missing leads to its settings and the guide', async () => {
  const { page, tap, wait, bridge } = await open()
  expect(page.text()).not.toContain('后台权限')
  // The bridge is asked anew at each `reloadPermissions`, so swapping the function is enough to
  // change the phone's report.
  bridge.getPermissionStatus = () =>
    JSON.stringify([
      { type: 'battery', label: '电池优化', enabled: false },
      { type: 'notice', label: '通知', enabled: true },
    ])
  window.reloadPermissions?.()
  await wait()
  // Only entries whose `enabled` is false are listed, so the granted one doesn't appear.
  expect(page.text()).not.toContain('通知')
  await tap('去开启')
  await tap('vivo / iQOO')
  expect(bridge.openPermissionSettings).toHaveBeenCalledWith('battery')
  expect(page.text()).toContain('允许后台高耗电')
})

test('days and times are told in words', () => {
  // 10 has no name and is shown as the number, after the sort has put 2 before it.
  expect([[], [6, 5, 4, 3, 2, 1, 0], [10, 2]].map(daysLabel)).toEqual(['无', '每天', '周三、10'])
  // Both units are rounded down: 1.9 hours become 1, and 49 hours become 2 days.
  expect([null, 0.5, 1.9, 49].map(lastChatText)).toEqual(['还没聊过', '刚聊过', '1 小时前聊过', '2 天前聊过'])
})
