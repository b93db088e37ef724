/*
 * Feeds small sources to `roleRows` and checks the order, avatars, times, group tiles and search
 * of the rows that come back. `rowsOf` fills the sources a test leaves out with empty ones.
 */
import { expect, test } from 'vitest'
import type { FriendRecord } from '../recent/records.ts'
import { type RoleSources, roleRows, shownRows } from './roleRows.ts'

const friend = (slug: string, more: Partial<FriendRecord> = {}): FriendRecord => ({
  slug,
  name: slug,
  avatar: '',
  last_msg: '',
  updated_at: 0,
  unread: 0,
  unread_count: 0,
  ...more,
})

const rowsOf = (sources: Partial<RoleSources>) =>
  roleRows({ friends: [], times: new Map(), agents: [], groups: [], starred: new Set(), ...sources })

test('starred ones come first, then the latest, then the name', () => {
  const rows = rowsOf({
    friends: [friend('周'), friend('安'), friend('new', { updated_at: 2e12 }), friend('old')],
    times: new Map([['old', 1e12]]),
    starred: new Set(['rerev:周']),
  })
  // The star puts 周 first although it has no time. 'old' gets 1e12 from `times`, and 安 has no time
  // at all.
  expect(rows.map(({ id }) => id)).toEqual(['周', 'new', 'old', '安'])
})

test.each([
  ['', ''],
  ['__img__', '/api/skills/%E6%9E%97%2F/avatar'],
  ['🦊', ''],
  ['/api/files/1.png', '/api/files/1.png'],
  ['/etc/1.png', ''],
])('the avatar "%s" is drawn from "%s"', (avatar, expected) => {
  expect(rowsOf({ friends: [friend('林/', { avatar })] })[0]?.avatarUrl).toBe(expected)
})

test('a time is shown only when the last message is known', () => {
  // `times` is empty, so the row shows no time but is still sorted by `updated_at`.
  const [row] = rowsOf({ friends: [friend('a', { last_msg: '在吗', updated_at: 1.7e12 })] })
  expect(row).toMatchObject({ timeText: '', sortTime: 1.7e12 })
})

test('a group shows the avatars of its first four members', () => {
  const group = { id: 'g', name: '', memberIds: ['2', 'gone', '1'], messages: [], createdAt: 0 }
  const [row] = rowsOf({
    groups: [{ ...group, unread: 0, unread_count: 0 }],
    agents: [
      { id: '1', name: '江野', _rerev: true },
      { id: '2', name: '白鹭', emoji: '🕊', avatarImage: '/b.png', _rerev: true },
    ],
  })
  const nobody = { url: '', text: '' }
  // Tiles follow `memberIds`, not the order of the agents: 'gone' matches no agent and the fourth
  // place has no id, so both stay empty.
  expect(row).toMatchObject({
    name: '群聊',
    groupTiles: [{ url: '/b.png', text: '🕊' }, nobody, { url: '', text: '江' }, nobody],
  })
})

test('a search looks into names and messages of the chosen kind', () => {
  const rows = rowsOf({
    friends: [friend('a', { name: 'Luna' }), friend('b', { last_msg: '去看 LUNA 吗' })],
    agents: [{ id: 'c', name: 'luna' }],
  })
  expect(shownRows(rows, 'all', ' luna ')).toHaveLength(3)
  // Both have time 0, so the name decides: 'b' stands before 'Luna'.
  expect(shownRows(rows, 'friend', 'luna').map(({ id }) => id)).toEqual(['b', 'a'])
  // An empty search matches every text, so only the kind filters here, and there are no groups.
  expect(shownRows(rows, 'group', '')).toEqual([])
})
