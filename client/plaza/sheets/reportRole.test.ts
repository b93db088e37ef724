/*
 * Runs one report against each combination of answers from the two channels and checks the result,
 * the single toast and what the plaza was sent.
 */
import { expect, test } from 'vitest'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { testRole } from '../testRole.ts'
import { reportRole } from './reportRole.ts'

const taken = { success: true }
const broken = () => refused(400, { error: '坏了' })
/**
 * The status is 400, not 401, so only the wording of the message can reveal the expired login.
 */
const loggedOut = () => refused(400, { message: 'Invalid Token' })

test.each([
  [taken, broken, true, '已提交到反馈后台，我们会尽快处理'],
  [broken, taken, true, '已提交举报，管理员会尽快处理'],
  [broken, broken, false, '坏了'],
  [loggedOut, broken, false, '登录状态已过期，请重新登录后再举报'],
])('a report counts when either channel takes it: %#', async (feedback, plaza, isSent, toast) => {
  const service = fakeService({ 'POST /api/feedback': feedback, 'POST */plaza/report/one': plaza })
  const { toasts } = await mountComposable(() => undefined)
  expect([await reportRole(testRole('one'), '其他', ''), toasts()]).toEqual([isSent, [toast]])
  // The plaza is told in every case, even when support took the report first. Empty details become
  // 用户举报.
  expect(service.bodies('POST */plaza/report/one')).toEqual([{ reason: '【其他】用户举报' }])
})
