/*
 * Checks the rules of the agent form as plain functions, without mounting anything.
 */
import { expect, test } from 'vitest'
import { closeTarget, fieldsFromPersona, formOf, problemOf, withTag } from './agentForm.ts'

// Each row fixes just the problem of the row before, so the order of the checks is tested too.
test.each([
  [{}, '请输入角色名称'],
  [{ name: '岚' }, '角色名称至少 2 个字符'],
  [{ name: '阿岚' }, '请选择性别'],
  [{ name: '阿岚', gender: 'other' }, '请输入身份角色'],
  [{ name: '阿岚', gender: 'other', identity: ' ' }, '请输入人物设定'],
  [{ name: '阿岚', gender: 'other', identity: ' ', setting: '守夜' }, undefined],
])('the first problem of %j is %s', (agent, problem) => {
  expect(problemOf(formOf(agent))).toBe(problem)
})

test('tags are trimmed, unique and at most eight', () => {
  // " 静 " is trimmed, its double and the empty text are dropped, and 1 to 7 fill the eight places,
  // so 8 is left out.
  expect([' 静 ', '静', '', ...'12345678'.split('')].reduce(withTag, [])).toEqual([
    '静',
    ...'1234567'.split(''),
  ])
})

test('a generated persona leaves alone what it has no value for', () => {
  // The empty identity is skipped, age is not a field taken from a persona, and tags count only as
  // an array.
  expect(fieldsFromPersona({ name: '阿岚', identity: '', age: '3', tags: '静' })).toEqual({ name: '阿岚' })
})

test.each([
  ['/moments', '/me', '/moments'],
  [['/proactive', '/me'], null, '/proactive'],
  ['/agent?tab=create', '/agent?tab=groupchat', '/agent?tab=groupchat'],
  ['https://a.cn', '/agent?tab=list&x=1', '/characters'],
  ['/agent', null, '/characters'],
  [undefined, '/agent?tab=create', '/'],
  [undefined, null, '/'],
])('with back %j after coming from %s the editor closes to %s', (back, enteredFrom, target) => {
  expect(closeTarget(back, enteredFrom)).toBe(target)
})
