import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** A refusal in all reply forms at once, so that every caller reads it, whichever of the flags it looks at. */
export const refusalBody = (error: string) => ({ success: false, ok: false, status: 'error', error }) as const

/** Thrown anywhere below a route, it ends the request with this status and `refusalBody(error)`. */
export class Refusal extends HTTPException {
  constructor(status: ContentfulStatusCode, error: string) {
    super(status, { message: error })
  }

  override getResponse() {
    return Response.json(refusalBody(this.message), { status: this.status })
  }
}
