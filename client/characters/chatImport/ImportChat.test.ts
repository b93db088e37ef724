import { expect, test, vi } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import ImportChat from './ImportChat.vue'

test.each([
  ['still there', [{ id: '1', title: '很累的一天' }], '删除失败'],
  ['gone all the same', [], '已删除'],
])('an archive whose deletion got no answer and that is %s is told so', async (_what, items, told) => {
  vi.stubGlobal('confirm', () => true)
  const service = fakeService({
    'GET */list': { items: [{ id: '1', title: '很累的一天' }] },
    'DELETE */detail': offline,
  })
  const { page, tap, wait, toasts } = await mountScreen(ImportChat)
  await wait(300)
  service.answer({ 'GET */list': { items } })
  await tap('删除')
  await wait(4000)
  expect(toasts()).toEqual([told])
  expect(page.text().includes('很累的一天')).toBe(items.length > 0)
})
