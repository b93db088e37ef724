/*
 * Sends a report about a reply or an appeal against a ban, and tells the user how it went. Both
 * functions catch a failed request themselves and word it through `textFor`, so the caller sees no
 * exception from it.
 */
import { recordOf } from '../../../../contract/fields.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { failureText, Refusal } from '../../../shell/requests/replies.ts'
import { checked } from '../../../shell/requests/requestTable.ts'

const safetyClient = {
  report: checked(recordOf, (content: string) => [
    'makes',
    'POST',
    '/api/safety/report',
    { content, reason: 'AI回复不当' },
  ]),
  appeal: checked(recordOf, () => ['sets', 'POST', '/api/safety/appeal']),
}

/**
 * A refusal shows its own message if it has one. Any other failure puts `refused` in front of the
 * cause.
 */
const textFor = (failure: unknown, refused: string) =>
  failure instanceof Refusal ? failure.message || refused : `${refused}：${failureText(failure, '网络错误')}`

/** Reports a character's reply. `tell` is for screens with a toast of their own. */
export async function reportMessage(
  text: string,
  tell: (text: string, kind: 'success' | 'error') => void = showToast,
) {
  // An empty text ends here, with neither a request nor a notice.
  if (!text) return
  try {
    await safetyClient.report(text)
    tell('已提交举报，我们会尽快处理', 'success')
  } catch (failure) {
    tell(textFor(failure, '举报失败'), 'error')
  }
}

/** True when the ban is lifted. */
export async function appealBan(): Promise<boolean> {
  try {
    await safetyClient.appeal()
    showToast('已解除封禁，感谢你的承诺，请遵守社区规则', 'success')
    return true
  } catch (failure) {
    showToast(textFor(failure, '申诉失败'), 'error')
    return false
  }
}
