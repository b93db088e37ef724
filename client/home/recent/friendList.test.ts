/*
 * Feeds the loader several shapes of answer: entries without a slug are dropped, an unknown shape
 * gives an empty list and a refusal gives undefined.
 */
import { afterEach, expect, test } from 'vitest'
import { fakeService } from '../../testing/fakeService.ts'
import { loadFriends } from './friendList.ts'

afterEach(() => {
  // The loaded list is kept on the window, which outlives a single test.
  delete window.__rerevHomeSkillsCache
})

const list = [{ slug: 'a', name: '阿远' }, { name: '没有标识' }]

test.each([
  ['a list', list, ['a']],
  ['a list under data', { status: 'success', data: list }, ['a']],
  ['a list under another name', { skills: list }, []],
  ['a refusal', { error: '服务出错了', data: [] }, undefined],
])('%s is read', async (_form, answer, expected) => {
  fakeService({ '*': () => answer })
  const friends = await loadFriends()
  expect(friends?.map(({ slug }) => slug)).toEqual(expected)
})
