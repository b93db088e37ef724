/*
 * Checks the memory page and its client against a fake service whose answers can be swapped in the
 * middle of a test. Most cases mount the page, act through its buttons, and then compare the
 * requests sent, the toasts or the text shown. Swapping an answer between two steps stands for
 * another device's write, or for a request that was stored although its answer got lost. The first
 * test calls the date helpers directly, and the last one calls the client without a page.
 */
import { expect, test, vi } from 'vitest'
import { question } from '../../shell/notices/notices.ts'
import { globalFetchPatch } from '../../shell/requests/fetchGuard.ts'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import MemoryPage from './MemoryPage.vue'
import { memoryClient } from './memoryClient.ts'
import { dateText, groupMemoriesByDay } from './memoryEntries.ts'

// The two times on 2026-03-05 share the key made of their first ten characters and so form one
// group of 2. The entry without a date gets an empty key, which sorts last and is labelled with a
// dash.
test('days are chained latest first, with the year only when it is another', () => {
  const dates = [undefined, '2025-03-05', '2026-03-05 10:00', '2026-03-05 09:00']
  const days = groupMemoriesByDay(
    dates.map((date) => ({ id: '', content: '', date })),
    2026,
  )
  expect(days.map(({ label, items }) => `${label} ${items.length}`)).toEqual(['03-05 2', '25-03-05 1', '— 1'])
  expect(['2026-03-05 10:00', '2025-03-05'].map((date) => dateText(date, 2026))).toEqual([
    '3月5日',
    '2025年3月5日',
  ])
})

test('levels are shown only once they were read, and a failed change is taken back', async () => {
  // Gives the name for plaza_7: the part after the prefix, 7, is looked up among the ids in the
  // device's plaza records.
  localStorage.setItem('plaza_list', JSON.stringify({ items: [{ id: 7, name: '广场上的林夏' }] }))
  const service = fakeService({
    'GET /api/user-memories': { items: [] },
    'GET /api/user-memories/access': offline,
    'PUT /api/user-memories/access': refused(500, {}),
    'GET /api/agent-memories/summary': { roles: [{ slug: 'zoririduv' }, { slug: 'plaza_7' }] },
  })
  const { page, tap, wait, toasts } = await mountScreen(MemoryPage)
  await wait(300)
  await tap('权限')
  expect(page.findAll('[role=radio]')).toHaveLength(0)

  // Two slugs are listed, yet one checked level is expected below.
  service.answer({ 'GET /api/user-memories/access': { access: { plaza_7: 'none' } } })
  await tap('重试')
  await tap('只读')
  await wait(200)
  // The tap set the level to read at first, and the refused PUT brought back none, the level the
  // service had given.
  expect(page.findAll('[aria-checked=true]').map((level) => level.text())).toEqual(['不可见'])
  expect(page.text()).toContain('广场上的林夏')
  expect(toasts()).toEqual(['请求失败（500）'])
})

test('an entry keeps what another device has written into it since it was read', async () => {
  const listed = (content: string) => ({ items: [{ id: 'n1', content, source_type: 'manual' }] })
  const service = fakeService({
    'GET /api/user-memories': listed('怕黑\n喜欢茶'),
    'GET /api/agent-memories/summary': { roles: [] },
    'PATCH /api/user-memories/n1': { success: true },
  })
  const { page, tap, wait } = await mountScreen(MemoryPage)
  await wait(300)
  await page.get('.memory-card').trigger('click')
  await tap('编辑')
  // Swapped after the editor was opened, so the page still holds two lines while the service has
  // three.
  service.answer({ 'GET /api/user-memories': listed('怕黑\n喜欢茶\n对花生过敏') })
  await page.get('textarea').setValue('怕黑\n喜欢绿茶')
  await tap('保存')
  await wait(300)
  // The second line comes from the user and the third from the other device. Sending the textarea
  // as it stands would have dropped the third.
  expect(service.bodies('PATCH */n1')).toMatchObject([{ content: '怕黑\n喜欢绿茶\n对花生过敏' }])
})

test('what was corrected after a save without an answer replaces what that save has stored', async () => {
  const listed = (content: string) => ({ items: [{ id: 'n1', content, source_type: 'manual' }] })
  const service = fakeService({
    'GET /api/user-memories': listed('怕黑'),
    'GET /api/agent-memories/summary': { roles: [] },
    'PATCH /api/user-memories/n1': () => Promise.reject(new TypeError('Failed to fetch')),
  })
  const { page, tap, wait } = await mountScreen(MemoryPage)
  await wait(300)
  await page.get('.memory-card').trigger('click')
  await tap('编辑')
  await page.get('textarea').setValue('怕猫')
  await tap('保存')
  await wait(20_000)
  // From here on the service shows the first text as stored, as if that save had arrived and just
  // its answer was lost.
  service.answer({
    'GET /api/user-memories': listed('怕猫'),
    'PATCH /api/user-memories/n1': { success: true },
  })
  await page.get('textarea').setValue('怕狗')
  await tap('保存')
  await wait(300)
  // The stored text is the user's own earlier attempt, so it must be replaced and not merged in as
  // another device's line. The last PATCH is read because the first save sent its own.
  expect(service.bodies('PATCH */n1').at(-1)).toMatchObject({ content: '怕狗' })
})

test('an entry that another device has changed is shown before it can be deleted', async () => {
  const listed = (content: string) => ({ items: [{ id: 'n1', content, source_type: 'manual' }] })
  const service = fakeService({
    'GET /api/user-memories': listed('怕黑'),
    'GET /api/agent-memories/summary': { roles: [] },
    'DELETE /api/user-memories/n1': { success: true },
  })
  const { page, tap, wait } = await mountScreen(MemoryPage)
  await wait(300)
  await page.get('.memory-card').trigger('click')
  service.answer({ 'GET /api/user-memories': listed('怕黑\n对花生过敏') })
  // The confirm question opens on the tap and has to be answered before anything can be sent.
  const remove = async () => {
    await tap('删除')
    question.answer(true)
    await wait(300)
  }
  await remove()
  // The first attempt finds the stored text changed, so it puts that text on screen and sends
  // nothing. The second finds shown and stored text equal and goes through.
  expect(service.sent('DELETE */n1')).toHaveLength(0)
  expect(page.get('.content').text()).toContain('对花生过敏')
  await remove()
  expect(service.sent('DELETE */n1')).toHaveLength(1)
})

test('a new entry and a level whose answers were lost are told as kept once the service shows them', async () => {
  const service = fakeService({
    'GET /api/user-memories': { items: [{ id: 'n1', content: '怕黑', source_type: 'manual' }] },
    'POST /api/user-memories': offline,
    'GET /api/user-memories/access': { access: { 林夏: 'none' } },
    'PUT /api/user-memories/access': offline,
    'GET /api/agent-memories/summary': { roles: [{ slug: '林夏' }] },
  })
  const { page, tap, wait, toasts } = await mountScreen(MemoryPage)
  await wait(300)
  await tap('添加关于我的记忆')
  await page.get('textarea').setValue('怕黑')
  await tap('保存')
  await wait(300)
  await tap('权限')
  // Swapped after the page has read none. Had it read the new level at once, the tap would match
  // the current level and send nothing.
  service.answer({ 'GET /api/user-memories/access': { access: { 林夏: 'read' } } })
  await tap('只读')
  await wait(300)
  // Both writes fail offline, but the follow-up reads find the text in the list and the level in
  // the map, so they are told as successes.
  expect(toasts()).toEqual(['已添加', '已保存'])
  expect(page.findAll('[aria-checked=true]').map((level) => level.text())).toEqual(['只读'])
})

test('what characters may know is set anew after a lost answer, since another device may have allowed it again', async () => {
  const service = fakeService({ '*': offline })
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  const settings = [
    () => memoryClient.setAccess('林夏', 'none'),
    () => memoryClient.setAutomatic(false),
    () => memoryClient.change('1', '喜欢雨天'),
  ]
  for (const set of settings) for (const _try of [1, 2]) await set().catch(() => {})
  const keys = service.sent('*').map(({ headers }) => headers.get('Idempotency-Key'))
  // Three settings tried twice make six requests, and six distinct keys show that no retry reuses
  // one. A service that honours such keys takes a repeated one as the same request, and the
  // setting would not be applied anew.
  expect([keys.length, new Set(keys).size]).toEqual([6, 6])
})
