/*
 * Feeds loosely typed records to skillOf and listedSkillsOf and pins down which defaults they fill
 * in and which input they reject.
 */
import { expect, test } from 'vitest'
import { listedSkillsOf, skillOf } from './skill.ts'

test('an imported character gets defaults and keeps its unknown fields', () => {
  expect(
    skillOf({ name: '', age: '24', profile: { tags: ['a'] }, image_sharing: 'loud', voice: {} }, 'a'),
  ).toEqual({
    slug: 'a',
    name: 'a',
    gender: '',
    age: 24,
    avatar: '',
    profile: { occupation: '', tags: ['a'] },
    impression: '',
    style_tags: '',
    boundaries: '',
    image_sharing: 'passive',
  })
  // The error member rejects the record even though its slug is usable.
  expect(skillOf({ slug: 'a', error: '没有这个角色' })).toBeUndefined()
  expect(skillOf({ name: '无名' })).toBeUndefined()
})

// In the bare list, null and the record with only a name drop out, and an unread_count of -1 is
// raised to 0.
test.each([
  [[{ slug: 'a' }, 'b', null, { name: 'nobody' }]],
  [{ data: [{ slug: 'a' }, 'b'] }],
  [{ skills: [{ slug: 'a' }, 'b'] }],
  [{ items: [{ slug: 'a', unread_count: -1 }, 'b'] }],
])('the list in %j has two characters', (answer) => {
  expect(listedSkillsOf(answer).map(({ slug, unread }) => [slug, unread])).toEqual([
    ['a', 0],
    ['b', 0],
  ])
})

test.each([null, 'x', { error: 'no' }, { skills: {} }])('%j holds no characters', (answer) => {
  expect(listedSkillsOf(answer)).toEqual([])
})
