/*
 * Checks the rules of the moments screen as plain functions, without mounting a page. Every label
 * is measured against one fixed moment, so the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest'
import { type MomentPost, momentPostOf, momentsVisibleDays } from '../../../contract/characters/moments.ts'
import { likersLine, visitorFace } from './faces.ts'
import { normalised, withLocalComment } from './posts.ts'
import { dayLabel, postTimeLabel, visitTimeLabel } from './times.ts'

/**
 * A Friday, 9 January 2026 at 08:00 local time; months count from 0.
 */
const now = new Date(2026, 0, 9, 8).getTime()
const post = (fields: object) => momentPostOf({ id: '1', ...fields }) as MomentPost

// Each row gives the labels of a post, a visit and a day group. The first time lies 30 seconds
// ahead and still reads as just now. 2 January 07:00 is 7 days and 1 hour old: too old for a visit
// counted in days, but 7 calendar days back still gets its weekday.
test.each([
  ['2026-01-09 08:00:30', '刚刚', '刚刚', '今天'],
  ['2026-01-08 09:00:00', '23 小时前', '23 小时前', '昨天'],
  ['2026-01-08 02:00:00', '昨天', '1 天前', '昨天'],
  ['2026-01-02 07:00:00', '2026-01-02', '2026-01-02', '周五'],
  ['2026-01-01 23:00:00', '2026-01-01', '2026-01-01', '2026-01-01'],
  ['some other time', 'some other', 'some other', 'some other'],
  ['', '', '', '更早'],
])('the labels of "%s"', (ts, ...labels) => {
  expect([postTimeLabel, visitTimeLabel, dayLabel].map((label) => label(ts, now))).toEqual(labels)
})

test('each window begins exactly at its affinity', () => {
  // The lower bounds belong to the wider window: 19.9 gives 3 days and 20 gives 7. Text and
  // negative numbers get the shortest one.
  expect([19.9, 20, 49.9, 50, 100, 'abc', -5].map(momentsVisibleDays)).toEqual([3, 7, 7, 30, 0, 3, 3])
})

test.each([
  ['user', ['agent:zoririduv', 'agent:a', 'user']],
  ['b', ['agent:a', 'user']],
  ['zoririduv', ['user']],
])('the likes under a post of %s', (author, kept) => {
  // The user's like isn't in the list that is passed in; `liked_by_me` adds it at the end.
  expect(
    normalised(post({ author, likes: ['agent:zoririduv', 'agent:a'], liked_by_me: true })).likes,
  ).toEqual(kept)
})

test('an answer to a reply goes under the comment that holds it', () => {
  const answered = withLocalComment(
    post({ comments: [{ id: 'a' }, { id: 'b', replies: [{ id: 'c' }] }] }),
    '好',
    'c',
  )
  // "c" is a reply inside "b", so "b" ends up with two replies and no third level arises.
  expect(answered.comments.map(({ replies }) => replies.length)).toEqual([0, 2])
})

test('more than three likers are counted', () => {
  expect(likersLine(['agent:a', 'b', 'c', 'd'], [{ agent_id: 'a', name: '小雨' }])).toBe('小雨、b、c 等 4 人')
})

test.each([
  ['', [], '/api/moments/avatar/a'],
  ['/api/skills/a/avatar', [], '/api/moments/avatar/a'],
  ['', [{ agent_id: 'a', emoji: '🌾' }], ''],
])('the picture of a visitor with the avatar "%s" among %j', (avatar, agents, picture) => {
  expect(visitorFace({ who: 'a', name: '', avatar, ts: '' }, agents).picture).toBe(picture)
})
