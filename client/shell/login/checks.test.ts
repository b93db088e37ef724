/*
 * Pins the words shown for faulty entries, the points of passwordStrength and the reading of
 * carrier answers. The tables call pure functions, so the rows need no setup and don't depend on
 * one another.
 */
import { expect, test } from 'vitest'
import { carrierAnswer } from './carrierAnswer.ts'
import { checkEmail, checkFirstPassword, checkPassword, checkPhone, passwordStrength } from './checks.ts'

// Rows show which rule speaks first: '2' is also too short, but the wrong first digit is named.
// The long address has 128 + 5 = 133 characters and a valid form, so it fails by length alone.
test.each([
  [checkPhone, '', '请输入手机号'],
  [checkPhone, '138a', '手机号只能包含数字'],
  [checkPhone, '2', '手机号必须以1开头'],
  [checkPhone, '12345678901', '手机号第二位必须是3-9'],
  [checkPhone, '138', '手机号必须是11位'],
  [checkPhone, '13800000000', ''],
  [checkEmail, 'a@b', '邮箱格式不正确'],
  [checkEmail, 'a.b+c@mail.b-c.cn', ''],
  [checkEmail, `${'a'.repeat(128)}@b.cn`, '邮箱过长'],
  [checkPassword, 'abc12', '密码至少6个字符'],
  [checkPassword, 'abcdef', '密码需要至少一个数字'],
  [checkPassword, '123456', '密码需要至少一个字母'],
  [checkPassword, 'abCD1!', ''],
  [checkFirstPassword, 'abCD1!', '密码需 6-16 位，且同时包含字母和数字'],
  [checkFirstPassword, 'abCD12', ''],
])('%o says to "%s": %s', (check, entry, text) => {
  expect(check(entry)).toBe(text)
})

test('a password gains strength by length and variety', () => {
  // 'abCD1!' gets 2 points for mixed case and a symbol; 10 characters add a third and 13 a fourth.
  expect(['abc123', 'abCD1!', 'abcDEF123!', 'abcDEF123!xyz'].map(passwordStrength)).toMatchObject([
    { points: 0, name: '' },
    { points: 2, name: '中' },
    { points: 3, name: '强' },
    { points: 4, name: '极强' },
  ])
})

const unlucky = '登录失败，请稍后重试或使用验证码登录'
const slow = '运营商确认较慢，请稍后重试'

// The space before '{' is trimmed first, so that message still counts as JSON.
test.each([
  [
    { code: '0', token: 't' },
    { kind: 'token', token: 't' },
  ],
  ['{"code":0,"token":"t"}', { kind: 'token', token: 't' }],
  [{ code: '-5' }, { kind: 'noCellular' }],
  ['no JSON', { kind: 'failed', text: '结果解析失败' }],
  [{ code: '0' }, { kind: 'failed', text: '一键登录未成功（请确认已插入手机卡并开启流量）' }],
  [
    { code: '1', msg: '用户取消' },
    { kind: 'failed', text: '用户取消' },
  ],
  [
    { code: '1', msg: ' {"resultCode":"600015"}' },
    { kind: 'failed', text: slow },
  ],
  [
    { code: '1', msg: '{"error":"请求超时"}' },
    { kind: 'failed', text: slow },
  ],
  [
    { code: '1', msg: '{"code":"600011"}' },
    { kind: 'failed', text: unlucky },
  ],
  [
    { code: '1', msg: '{broken' },
    { kind: 'failed', text: unlucky },
  ],
])('the carrier says %o', (answer, understood) => {
  expect(carrierAnswer(answer)).toEqual(understood)
})
