/*
 * Shows an account its recent failures as JSON and its model calls as plain text, one line for
 * each call.
 */
import { Hono } from 'hono'
import { loggedIn } from '../guards/authentication.ts'
import { clamp } from '../numbers.ts'
import type { Service } from '../service.ts'
import { type ModelCall, diagnostics as records } from '../store/diagnostics.ts'

const callAsText = (call: ModelCall) => {
  const tokens = `${call.input_tokens} (${call.cached_tokens} cached) + ${call.output_tokens} tokens`
  // A failed call shows its error in place of the token counts.
  const result = call.error ? `failed: ${call.error}` : tokens
  return `${new Date(call.at).toISOString()} ${call.purpose} ${call.model} ${call.milliseconds} ms ${result}`
}

export function diagnostics({ store }: Service) {
  const { failures, modelCalls } = store.use(records)
  return new Hono<{ Variables: { account: number } }>()
    .use('*', loggedIn)
    .get('/errors', (c) =>
      c.json({
        errors: failures(c.get('account'), 50).map(({ at, ...failure }) => ({
          ts: new Date(at).toISOString(),
          ...failure,
        })),
      }),
    )
    .get('/llm-metrics', (c) => {
      // A missing, unreadable or zero `last` becomes 20; the rest is rounded down and kept within
      // 1 to 200, so 7.9 gives 7, -3 gives 1 and 5000 gives 200.
      const last = clamp(Math.floor(Number(c.req.query('last'))) || 20, 1, 200)
      return c.json({ text: modelCalls(c.get('account'), last).map(callAsText).join('\n') })
    })
}
