import type { Context } from 'hono'
import * as v from 'valibot'

/** No record nests so far; one of thousands of levels can be read, but never written down again. */
const DEEPEST = 50

const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((part) => isDeeper(part, levels - 1)))

/** The JSON body as the schema describes it; undefined for anything else. */
export async function checkedBody<Schema extends v.GenericSchema>(c: Context, schema: Schema) {
  const body: unknown = await c.req.json().catch(() => undefined)
  const checked = v.safeParse(schema, body)
  return checked.success && !isDeeper(body, DEEPEST) ? checked.output : undefined
}

export const wrongBody = { success: false, error: '参数错误' }
