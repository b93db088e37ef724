/*
 * Checks the pet's rules as plain functions: a test hands in a pet, a time and, where chance
 * matters, a random source, and compares what comes back. The core returns changes without
 * applying them, so tests of a sequence merge each change into the next pet themselves. The tables
 * of cases pin down on which side of a limit the limit itself falls.
 */
import { expect, test } from 'vitest'
import {
  affinityName,
  feedPet,
  noticeUser,
  petFrom,
  revivePet,
  rewindPet,
  type StoredPet,
  satietyGrade,
  settleHunger,
  welcomeLine,
} from './petCore.ts'

const NOW = Date.UTC(2026, 0, 31, 12)
const DAY = 86_400_000
/**
 * Starts from what petFrom makes of a missing record, so a test names only the values that matter
 * to it.
 */
const pet = (values: Partial<StoredPet> = {}): StoredPet => ({ ...petFrom(undefined, NOW), ...values })
const remembering = (values: Partial<StoredPet['memory']>) => ({ ...pet().memory, ...values })
/**
 * 0 passes the chance checks of the core (below 0.35 or 0.3), and 0.99 fails them.
 */
const first = () => 0
const unlikely = () => 0.99

test('a stored pet wakes switched off, with what can be used of its record', () => {
  // An unknown kind and a scale that isn't a number fall back to defaults, while an x of 0 must
  // survive as a real value.
  const stored = {
    enabled: true,
    petId: 'dragon',
    x: 0,
    scale: 'big',
    satiety: 41.5,
    memory: { loginCount: 3 },
  }
  expect(petFrom(stored, NOW)).toMatchObject({
    enabled: false,
    petId: 'mo',
    x: 0,
    scale: 1,
    satiety: 41.5,
    lastCheckTime: NOW,
    memory: { loginCount: 3, chatTargets: {}, lastNotify: {} },
  })
})

// The pet loses 20 points a day for at most 3 days, so five days cost 60. A minute is worth about
// 0.014, which rounds to nothing and leaves lastCheckTime alone. Two days cost 40, more than the
// 30 that are left.
test.each([
  ['three of five days', 100, 5 * DAY, { lastCheckTime: NOW, satiety: 40 }],
  ['a tenth', 100, 0.005 * DAY, { lastCheckTime: NOW, satiety: 99.9 }],
  ['nothing in a minute, which then goes on counting', 100, 60_000, undefined],
  ['nothing when the clock was set back', 100, -DAY, undefined],
  [
    'its life',
    30,
    2 * DAY,
    { lastCheckTime: NOW, alive: false, satiety: 0, affinitySnapshot: 42, affinity: 0 },
  ],
])('hunger takes %s', (_what, satiety, passed, expected) => {
  expect(settleHunger(pet({ satiety, affinity: 42, lastCheckTime: NOW - passed }), NOW, true)).toEqual(
    expected,
  )
})

test('an open pet page, which settles every minute, makes it no hungrier than a closed one', () => {
  let watched = pet({ satiety: 100, lastCheckTime: NOW })
  // Each change goes into the next round, so rounding errors would add up over the day's 1440
  // minutes if the core didn't carry them over.
  for (let now = NOW; now <= NOW + DAY; now += 60_000)
    watched = { ...watched, ...settleHunger(watched, now, true) }
  expect(watched.satiety).toBeCloseTo(80, 0)
})

test('a pet stays full while feeding is locked', () => {
  // One millisecond is enough, because some time has to have passed before anything is settled.
  const hungry = pet({ satiety: 40, lastCheckTime: NOW - 1 })
  expect(settleHunger(hungry, NOW, false)).toEqual({ lastCheckTime: NOW, satiety: 100 })
})

test('after death comes revival, then one rewind; a second one takes nothing away', () => {
  const dead = pet({ alive: false, satiety: 0, affinitySnapshot: 42 })
  expect(rewindPet(dead).result.ok).toBe(false)
  const revived = { ...dead, ...revivePet(dead).change }
  expect(revived).toMatchObject({ alive: true, satiety: 50, affinity: 0 })
  const { result, change } = rewindPet(revived)
  expect(result).toEqual({ ok: true, msg: '时间回溯成功！好感度恢复到 42' })
  // The first rewind set the snapshot to 0, which is what refuses the second.
  expect(rewindPet({ ...revived, ...change })).toEqual({ result: { ok: false, msg: expect.any(String) } })
})

// Exactly 80 still eats. The grade in the message is the one after the meal: 5 + 5 reaches 10,
// where the second grade begins.
test.each([
  [80, true, { ok: true, msg: '❤️ 好感度 +5（伙伴）' }],
  [80.1, true, { ok: false, msg: '吃不下了，再吃要撑坏啦~', refuse: true }],
  [80, false, { ok: false, msg: '解锁低级桌宠后可喂食', locked: true }],
])('feeding at satiety %s (open: %s)', (satiety, isOpen, expected) => {
  expect(feedPet(pet({ satiety, affinity: 5 }), 5, isOpen).result).toEqual(expected)
})

test.each([
  [0, '已离开', 'dead'],
  [14.9, '濒死', 'critical'],
  [15, '虚弱', 'weak'],
  [35, '很饿', 'hungry'],
  [65, '有点饿', 'good'],
  [80, '饱了', 'good'],
  [80.1, '饱饱的', 'good'],
])('satiety %s reads %s', (satiety, name, key) => {
  expect(satietyGrade({ alive: true, satiety })).toMatchObject({ name, status: { key } })
})

test('affinity grades begin at their own number', () => {
  expect([9, 10, 99, 100].map(affinityName)).toEqual(['初识', '伙伴', '心有灵犀', '永恒之契'])
})

test('a remark names the place, or "那儿" without one', () => {
  const devoted = pet({ affinity: 100 })
  // "$&" has a special meaning in a replacement string, so this shows that the place is inserted
  // literally.
  const line = (arg: string) => noticeUser(devoted, 'route', arg, { now: NOW, random: first })?.line
  expect(line('$& 相册')).toBe('我猜你会去 $& 相册，被我猜中了吧~')
  expect(line('')).toBe('我猜你会去 那儿，被我猜中了吧~')
})

test('a second chat within half a minute goes unnoticed, a later one is counted', () => {
  const moment = { now: NOW, random: unlikely }
  // Every plain object inherits a "constructor", so a careless lookup would find a function
  // instead of no count.
  const memory = noticeUser(pet(), 'chat', 'constructor', moment)?.memory
  expect(memory).toMatchObject({ totalChats: 1, chatTargets: { constructor: 1 }, lastNotify: { chat: NOW } })
  const later = (ms: number) => noticeUser(pet({ memory }), 'chat', '', { ...moment, now: NOW + ms })
  expect(later(10_000)).toBeUndefined()
  // Exactly 30 seconds is late enough, and a chat without a partner's name is counted under
  // "agent".
  expect(later(30_000)?.memory).toMatchObject({ totalChats: 2, chatTargets: { constructor: 1, agent: 1 } })
})

test('a close pet is jealous of the one you chat with most', () => {
  // This chat lifts the first partner from 2 to 3, level with the other; on a tie the earlier
  // entry is named. An affinity of 30 is the least at which the pet is jealous.
  const memory = remembering({ totalChats: 5, chatTargets: { 林夏: 2, 阿远: 3 } })
  const reaction = noticeUser(pet({ affinity: 30, memory }), 'chat', '林夏', { now: NOW, random: first })
  expect(reaction?.line).toBe('你总找「林夏」聊天，都聊了 3 次了…我会吃醋的~')
})

test.each([
  [1, unlikely, '初次见面！我以后会一直陪着你的~'],
  [2, unlikely, '好久不见~'],
  [7, first, '这是你第 7 次来找我了，我都记着呢~'],
])('after %s logins the greeting fits', (loginCount, random, expected) => {
  expect(welcomeLine(pet({ memory: remembering({ loginCount }) }), '墨', random)).toBe(expected)
})
