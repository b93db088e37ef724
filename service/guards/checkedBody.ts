import type { Context } from 'hono'
import * as v from 'valibot'

/** The JSON body as the schema describes it; undefined for anything else. */
export async function checkedBody<Schema extends v.GenericSchema>(c: Context, schema: Schema) {
  const checked = v.safeParse(schema, await c.req.json().catch(() => undefined))
  return checked.success ? checked.output : undefined
}

export const wrongBody = { success: false, error: '参数错误' }
