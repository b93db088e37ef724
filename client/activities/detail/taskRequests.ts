/*
 * Carries a task's proof to the server: uploadScreenshot asks for an upload address, puts the
 * picture there and returns its object key, which the caller then sends along through participate.
 * They report trouble differently. The upload logs it and returns an empty string, while
 * participate lets a failed send reject, so that the caller can find out whether it arrived.
 */
import { type Fields, numberOf, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import type { TaskSubmission } from '../../../contract/play/activities.ts'
import { fromDataUrl } from '../../kit/pictures.ts'
import { send } from '../../shell/requests/send.ts'
import { activityPath, cloud, replyOf } from '../requests.ts'

const SCREENSHOT_TYPE = 'image/jpeg'

/**
 * A response without a Content-Type gives undefined and so counts as not JSON.
 */
const isJson = (response: Response) => response.headers.get('Content-Type')?.includes('application/json')

export function submissionOf(value: unknown): TaskSubmission {
  const { platform, status, reward, reject_reason } = recordOf(value)
  return {
    platform: textOf(platform),
    status: textOf(status),
    reward: numberOf(reward),
    reject_reason: textOf(reject_reason),
  }
}

/** The object key of the uploaded picture; empty when any step failed. */
export async function uploadScreenshot(activityId: string, dataUrl: string): Promise<string> {
  try {
    const request = { activity_id: activityId, filename: 'submit.jpg', content_type: SCREENSHOT_TYPE }
    const response = await send(['makes', 'POST', cloud('/api/activities/upload-url'), request], {
      silent: false,
    })
    // A body that isn't JSON becomes an empty record, which then fails the address check below.
    const reply = isJson(response) ? await replyOf(response) : {}
    const address = optionalText(reply.upload_url) ?? optionalText(reply.url)
    if (!address || !(reply.status === 'ok' || reply.success))
      throw new Error(textOf(reply.error, 'No upload address'))
    // The address is signed for this type, whatever the picture really is
    const put = await fetch(address, {
      method: 'PUT',
      headers: { 'Content-Type': SCREENSHOT_TYPE },
      body: await fromDataUrl(dataUrl)?.arrayBuffer(),
    })
    // fetch also resolves for HTTP error statuses, so a refused upload has to be turned into a
    // failure here.
    if (!put.ok) throw new Error(`HTTP ${put.status}`)
    return textOf(reply.object_key)
  } catch (failure) {
    console.warn('上传截图失败:', failure)
    return ''
  }
}

/**
 * Sent once, without retries: after a failure the caller compares the day's count of submissions
 * before it treats this one as lost.
 */
export async function participate(activityId: string, submission: object): Promise<Fields> {
  const response = await send(['makes', 'POST', activityPath(activityId, '/participate'), submission], {
    retries: 0,
    silent: false,
  })
  // An answer that isn't JSON, such as an HTML error page, is reported as an ordinary refusal with
  // its HTTP status.
  return isJson(response)
    ? replyOf(response)
    : { success: false, error: `服务器异常（HTTP ${response.status}）` }
}
