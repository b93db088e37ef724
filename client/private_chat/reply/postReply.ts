import type { PrivateChatRequest } from '../../../contract/chat/privateChat.ts'
import { optionalText, recordOf } from '../../../contract/fields.ts'
import { sleep } from '../../kit/time.ts'
import { privateChatClient } from '../privateChatClient.ts'

const IDLE_MS = 90_000
const NETWORK_PAUSE_MS = 800
const BUSY_PAUSE_MS = 4000
const BUSY_RETRIES = 2

/** The abort handle of one request. It aborts by itself when no data has arrived for too long. */
export function watchedRequest() {
  const controller = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const abort = () => controller.abort()
  const disarm = () => clearTimeout(timer)
  const arm = () => {
    disarm()
    timer = setTimeout(abort, IDLE_MS)
  }
  arm()
  return { signal: controller.signal, abort, arm, disarm }
}

export type WatchedRequest = ReturnType<typeof watchedRequest>

/** Posts a send, again after one network failure and after two busy answers; `tell` gets the notices. */
export async function postReply(
  body: PrivateChatRequest,
  request: WatchedRequest,
  tell: (notice: string) => void,
) {
  let hasRetried = false
  let busyRetries = 0
  for (;;) {
    try {
      const response = await privateChatClient.reply(body, request.signal)
      tell('')
      if (response.status !== 429 || busyRetries++ >= BUSY_RETRIES) return response
      tell('网络繁忙，正在重试…')
      await sleep(BUSY_PAUSE_MS)
    } catch (failure) {
      if (request.signal.aborted || hasRetried) throw failure
      hasRetried = true
      tell('连接不稳定，正在重试…')
      request.arm()
      await sleep(NETWORK_PAUSE_MS)
    }
  }
}

export async function refusalText(response: Response): Promise<string> {
  const { status } = response
  const busy = status === 429 ? '网络繁忙，请稍后再试' : undefined
  try {
    return optionalText(recordOf(await response.json()).error) ?? busy ?? `HTTP ${status}`
  } catch {
    return busy ?? `请求失败 (${status})`
  }
}
