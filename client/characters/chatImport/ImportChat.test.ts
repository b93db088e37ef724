/*
 * Mounts the import screen against a fake service whose connection breaks, and checks which toast
 * the user gets. A lost answer to a deletion must be settled by reading the list again, and a lost
 * answer to an import must not sound like a final failure.
 */
import { expect, test, vi } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import ImportChat from './ImportChat.vue'

test.each([
  ['still there', [{ id: '1', title: '很累的一天' }], '删除失败'],
  ['gone all the same', [], '已删除'],
])('an archive whose deletion got no answer and that is %s is told so', async (_what, items, told) => {
  // The deletion asks through window.confirm first and would stop there without a yes.
  vi.stubGlobal('confirm', () => true)
  const service = fakeService({
    'GET */list': { items: [{ id: '1', title: '很累的一天' }] },
    'DELETE */detail': offline,
  })
  const { page, tap, wait, toasts } = await mountScreen(ImportChat)
  await wait(300)
  // Changed after the first load, so only the check that follows the failed deletion sees this
  // list.
  service.answer({ 'GET */list': { items } })
  await tap('删除')
  await wait(4000)
  expect(toasts()).toEqual([told])
  expect(page.text().includes('很累的一天')).toBe(items.length > 0)
})

test('an import whose connection breaks is waited for, and one without a result says that the next tap repeats nothing', async () => {
  let isBroken = true
  const service = fakeService({
    'GET */list': { items: [] },
    'POST */parse': { job_id: 'j', conversations: [{ idx: 0, title: '很累的一天', message_count: 2 }] },
    'POST */commit': offline,
  })
  const { page, tap, wait, toasts } = await mountScreen(ImportChat)
  await tap('直接粘贴')
  await page.get('textarea').setValue('我：今天好累\nAI：怎么了')
  await tap('开始解析')
  await wait(3000)
  await tap('存为档案')
  await wait(4000)
  expect(toasts().at(-1)).toContain('不会重复导入')
  // The first call breaks off and the next one gets a result, so a single tap has to end in
  // success.
  service.answer({
    'POST */commit': () => {
      if (!isBroken) return { imported: 1 }
      isBroken = false
      return offline()
    },
  })
  await tap('存为档案')
  await wait(2000)
  expect(toasts().at(-1)).toContain('新增 1 段档案')
})
