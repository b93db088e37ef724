// The activity centre's requests: reads are retried without a toast; writes get one attempt and report their failure.
import { type Fields, optionalText, recordOf } from '../../contract/fields.ts'
import { failedLoads } from '../kit/failedLoads.ts'
import { cloudServiceBase } from '../shell/config.ts'
import { showToast } from '../shell/notices/notices.ts'
import { failureText } from '../shell/requests/replies.ts'
import { at } from '../shell/requests/requestTable.ts'
import { ask, send } from '../shell/requests/send.ts'
import { isCloudService } from '../shell/requests/serviceAddress.ts'
import type { Effect } from '../shell/requests/writeKeys.ts'

export const cloud = (path: string) => cloudServiceBase + path
/** The address of an activity, or of something below it such as "/lottery-config". */
export const activityPath = (id: string, rest = '') => cloud(at`/api/activities/${id}` + rest)

/** The reply's fields; undefined, and a line on the console, when the request failed. */
export async function read(address: string, failureNote: string): Promise<Fields | undefined> {
  const screen = location.hash
  let isAnswered = false
  try {
    const response = await send(['GET', address])
    const reply = await replyOf(response)
    isAnswered = response.status < 500
    return reply
  } catch (failure) {
    console.warn(failureNote, failure)
  } finally {
    if (isCloudService(address) && location.hash === screen)
      noteCloudRead(new URL(address, location.href).pathname, isAnswered)
  }
}

/** The shell's notice of failed reads watches only the local service; this screen depends on the cloud as much. */
function noteCloudRead(path: string, isAnswered: boolean) {
  if (isAnswered) failedLoads.delete(path)
  else failedLoads.add(path)
}

/** Like `read`, and undefined too when the reply lacks `success`. */
export async function readSuccess(address: string, failureNote: string) {
  const reply = await read(address, failureNote)
  return reply?.success ? reply : undefined
}

export const replyOf = async (response: Response) => recordOf(await response.json())

const once = { retries: 0, silent: false }

/** A write's reply, whatever it says; rejects when none came. */
export const post = (effect: Effect, address: string, body?: object, headers?: Record<string, string>) =>
  ask([effect, 'POST', address, body, headers], once).then(recordOf)

export const toastRefusal = (reply: Fields, failed: string) =>
  showToast(optionalText(reply.error) ?? failed, 'error')
export const toastFailure = (failure: unknown, failed: string) =>
  showToast(`${failed}: ${failureText(failure, '网络错误')}`, 'error')

/** The reply of a write that was done. Otherwise undefined, after a toast that begins with or falls back to `failed`. */
export async function accepted(sent: Promise<Fields>, failed: string, flag = 'success') {
  try {
    const reply = await sent
    if (reply[flag]) return reply
    toastRefusal(reply, failed)
  } catch (failure) {
    toastFailure(failure, failed)
  }
}
