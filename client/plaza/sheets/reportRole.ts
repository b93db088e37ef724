/*
 * Sends a report about a role through two independent channels, customer service first and then
 * the plaza, and shows one toast for the outcome. A failure in either channel is turned into a
 * value instead of an exception, so the first cannot keep the second from being tried.
 */
import type { FeedbackSubmission } from '../../../contract/account/feedback.ts'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { sendFeedback } from '../../profile/support/feedbackClient.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { plazaAuthorLabel } from '../data/authors.ts'

export const reportReasons = ['色情低俗', '暴力血腥', '广告引流', '侵权抄袭', '违法违规', '其他']

/** Answers why it failed; empty when it was sent. */
async function tellSupport(content: string): Promise<string> {
  const submission: FeedbackSubmission = { content, type: '举报反馈', contact: '', image: '' }
  try {
    const { isAccepted, reply } = await sendFeedback(submission)
    if (isAccepted) return ''
    const message = textOf(reply.message) || textOf(reply.error)
    // The service may report an expired login under another status, so the text is searched too.
    // The s flag lets 登录 and 过期 stand on different lines, at most 200 characters apart.
    const isLoggedOut = reply._status === 401 || /invalid token|未登录|登录.{0,200}过期/is.test(message)
    return isLoggedOut ? '登录状态已过期，请重新登录后再举报' : message || '提交失败，请稍后再试'
  } catch (failure) {
    return failureText(failure, '反馈提交失败')
  }
}

/** Tells customer service and the plaza. True when at least one of them has it. */
export async function reportRole(role: PlazaRole, reason: string, details: string): Promise<boolean> {
  if (!reason) {
    showToast('请先选择举报原因', 'error')
    return false
  }
  // Empty details leave an empty entry here, which the filter below drops so that no blank line is
  // sent.
  const lines = [
    '【举报反馈】',
    `角色：${role.name || '未命名角色'}`,
    `角色ID：${role.id}`,
    `作者：${plazaAuthorLabel(role)}`,
    `举报原因：${reason}`,
    details && `补充说明：${details}`,
    '来源：vu广场 / 角色详情',
  ]
  const feedbackFailure = await tellSupport(lines.filter(Boolean).join('\n'))
  // A failed request becomes undefined, and recordOf makes it a record whose fields can be read
  // below.
  const reply = recordOf(
    await apiClient.plazaReport(role.id, `【${reason}】${details || '用户举报'}`).catch(() => undefined),
  )
  const isSent = !feedbackFailure || reply.status === 'ok' || reply.success === true
  // When both fail, the reason from customer service is shown; the plaza's own is dropped.
  if (!isSent) showToast(feedbackFailure, 'error')
  else
    showToast(
      feedbackFailure ? '已提交举报，管理员会尽快处理' : '已提交到反馈后台，我们会尽快处理',
      'success',
    )
  return isSent
}
