import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { isDiskFull, logFailure } from '../wrongSetting.ts'

/** A refusal in all reply forms at once, so that every caller reads it, whichever of the flags it looks at. */
export const refusalBody = (error: string) => ({ success: false, ok: false, status: 'error', error }) as const

/** Puts an unexpected failure on the console and gives what the user is told: no details, except that the disk is full. */
export function reportFailure(failure: unknown): string {
  logFailure('A request failed:', failure)
  return isDiskFull(failure) ? '服务所在的磁盘已满，请清理空间后再试' : '服务出错了，请稍后再试'
}

/** Thrown anywhere below a route, it ends the request with this status and `refusalBody(error)`. */
export class Refusal extends HTTPException {
  constructor(status: ContentfulStatusCode, error: string) {
    super(status, { message: error })
  }

  override getResponse() {
    return Response.json(refusalBody(this.message), { status: this.status })
  }
}
