/*
 * Runs the group store against the browser's storage: each test puts a list under the groups key,
 * lets `loadGroups` or `addGroup` take it over, saves, and compares the result. The store's state
 * lives in its module and outlasts a test, so a new list is noticed only because its text differs
 * from the last one seen.
 */
import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { toasts } from '../../shell/notices/notices.ts'
import { pageNotice } from '../pageNotice.ts'
import { addGroup, loadGroups, saveGroups } from './groupStore.ts'

const KEY = 'wx_zq_groups'
const said = (text: string, more = {}) => ({ type: 'user', text, timestamp: 1, ...more })

test('what can be read is read, a half-written reply is finished, and the damaged text is put aside', () => {
  const messages = [{ type: 'thinking' }, null, { type: 'agent', text: '半句', _streaming: true }]
  // The bare 7 is no group, so the list that is read is shorter than the stored one, and that
  // makes the store put the raw text aside.
  const text = JSON.stringify([7, { id: 'g1', memberIds: [7, '7'], messages, pinned: true }])
  localStorage.setItem(KEY, text)
  addGroup('新的')
  saveGroups()
  expect(deviceStorage.json(KEY)).toMatchObject([
    { id: 'g1', memberIds: ['7'], messages: [{ text: '半句' }], pinned: true },
    { id: expect.stringMatching(/^g\d{13}_\w{1,5}$/), name: '新的' },
  ])
  expect(localStorage.getItem(KEY)).not.toContain('_streaming')
  expect(localStorage.getItem('rerev_damaged_groups')).toBe(text)
})

test.each([
  [undefined, '已保留最近 500 条聊天记录，更早的已被清理'],
  [true, ''],
])('a group keeps its last 500 messages and says so once', (_truncatedWarned, notice) => {
  pageNotice.value = ''
  // The texts run from '0' to '519', so the last 500 begin at '20'.
  const messages = Array.from({ length: 520 }, (_, place) => said(String(place)))
  deviceStorage.setJson(KEY, [{ id: 'g1', messages, _truncatedWarned }])
  const [group] = loadGroups()
  saveGroups()
  expect([group?.messages.length, group?.messages[0]?.text, group?._truncatedWarned]).toEqual([
    500,
    '20',
    true,
  ])
  expect(pageNotice.value).toBe(notice)
})

test('when storage is full the oldest pictures are dropped, unless that would not help', () => {
  const pictured = (timestamp: number) =>
    said('', { timestamp, images: [`data:image/jpeg,${'a'.repeat(1000)}`] })
  deviceStorage.setJson(KEY, [
    { id: 'g1', messages: [pictured(2)] },
    { id: 'g2', messages: [pictured(1)] },
  ])
  const counts = () => loadGroups().map(({ messages }) => messages[0]?.images?.length)
  let room = 10
  // `saveGroups` writes what is in memory and doesn't read first.
  loadGroups()
  vi.spyOn(deviceStorage, 'setText').mockImplementation((_, text) => text.length < room)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  toasts.value = []

  expect([saveGroups(), saveGroups(), counts()]).toEqual([false, false, [1, 1]])
  expect(toasts.value).toHaveLength(1)
  // One picture takes a little over 1000 characters: two are too long, one fits. The message with
  // timestamp 1 loses its picture first, although its group comes second.
  room = 1500
  // Held from before the save: the mocked write stores nothing, so a later load would find a
  // foreign text and bring both pictures back.
  const [first, second] = loadGroups()
  expect(saveGroups()).toBe(true)
  expect([first?.messages[0]?.images?.length, second?.messages[0]?.images?.length]).toEqual([1, 0])
})
