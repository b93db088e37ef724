/*
 * Opens the life panel against a fake service and checks what it shows, where it leads without a
 * life, and how it closes. openPanel waits ten seconds after opening, so the tests look at the
 * panel once loading has had time to end.
 */
import { expect, test, vi } from 'vitest'
import { tabStorage } from '../../kit/storage.ts'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import LifePanel from './LifePanel.vue'

const LIFE = 'GET /api/agent/life/lin'

async function openPanel(routes: Parameters<typeof fakeService>[0]) {
  fakeService(routes)
  const mounted = await mountScreen(LifePanel, { props: { slug: 'lin', name: '林' } })
  const panel = mounted.screen.vm as unknown as InstanceType<typeof LifePanel>
  // Not awaited, because with a held answer the opening stays pending until the test gives that
  // answer.
  void panel.open()
  await mounted.wait(10_000)
  return { ...mounted, panel }
}

test("it goes by the world's date and the life's own affinity when nothing else loads", async () => {
  const life = {
    _world_time: { date_display: '2024-05-03 周五' },
    _affinity: { value: 60 },
    events: [
      { date: '2024-05-03 08:00', title: '今天的' },
      { date: '2024-05-02', title: '昨天的' },
      { title: '随时的' },
    ],
    log: { today: [{ time: '07:00', content: '今天没去跑步' }] },
    schedule: {
      weekday: [
        { time: '21:45', activity: '看书' },
        { time: '22:00', activity: '睡觉' },
      ],
    },
  }
  // An affinity of 60 gives 60 / 20 = 3 percent. The undated event counts as today's, and the 没 in
  // the log entry marks the run as not done.
  const { page } = await openPanel({ [LIFE]: { success: true, life } })
  for (const text of ['今天的', '随时的', '✕ 今天没去跑步', '看书', '3%亲密度', '陌生'])
    expect(page.text()).toContain(text)
  expect(page.text()).not.toContain('昨天的')
})

test('without a life it leads to the life page of this character', async () => {
  const { tap, router } = await openPanel({})
  await tap('去开启')
  expect(router.currentRoute.value.path).toBe('/life')
  // The route is a bare /life, so the character travels in the tab's storage.
  expect(tabStorage.json('life_agent')).toEqual({ id: 'lin', agent_id: 'lin', name: '林' })
})

test('closed while it loads, it stays closed', async () => {
  const late = heldAnswer()
  const { page, panel, wait } = await openPanel({ [LIFE]: late.answer })
  panel.close()
  // The answer is a valid life, so only the cancelled load keeps the sheet from appearing.
  late.give({ success: true, life: {} })
  await wait(1000)
  expect(page.find('[role="dialog"]').exists()).toBe(false)
})

// A lost connection and an error status must end alike: a panel left open would have nothing to
// show.
test.each([
  ['no connection', offline],
  ['an error status', refused(500, {})],
])('a load that fails with %s is told and closes it', async (_, answer) => {
  const alert = vi.fn<(text: string) => void>()
  vi.stubGlobal('alert', alert)
  const { page } = await openPanel({ [LIFE]: answer })
  expect(alert).toHaveBeenCalledWith('生活数据加载失败，请重试')
  expect(page.find('[role="dialog"]').exists()).toBe(false)
})
