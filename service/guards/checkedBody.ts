import type { Context } from 'hono'
import * as v from 'valibot'
import { clamp } from '../numbers.ts'
import { Refusal } from './refusal.ts'
import { type JsonParser, jsonLimits, readForm, readJson, UploadedFile } from './requestBody.ts'

const wrongInput = '参数错误'

interface Checking {
  /** The text of the refusal, where "参数错误" would say too little. */
  error?: string
}

interface BodyChecking extends Checking {
  /** For a body that carries pictures, audio or a history: up to 20 MB instead of 256 kB. */
  large?: boolean
  /** For a record that may hold a picture or two: up to 6 MB. */
  medium?: boolean
  /** For a body of so many values that parsing it in one step would hold up other requests. */
  parse?: JsonParser
}

/** `input` as the schema describes it; anything else is refused with status 400. */
export function checked<Schema extends v.GenericSchema>(
  schema: Schema,
  input: unknown,
  { error = wrongInput }: Checking = {},
): v.InferOutput<Schema> {
  // Collecting an issue for each item of a huge wrong list would exhaust the memory.
  const result = v.safeParse(schema, input, { abortEarly: true })
  if (!result.success) throw new Refusal(400, error)
  return result.output
}

/** The JSON body as the schema describes it. Refuses anything else with 400, and a body over the limit with 413. */
export async function checkedBody<Schema extends v.GenericSchema>(
  c: Context,
  schema: Schema,
  options: BodyChecking = {},
): Promise<v.InferOutput<Schema>> {
  const { large, medium, parse } = options
  const size = large ? 'large' : medium ? 'medium' : 'small'
  return checked(schema, await readJson(c, jsonLimits[size], parse), options)
}

/** The query parameters, all of them texts, as the schema describes them. Refuses anything else with 400. */
export const checkedQuery = <Schema extends v.GenericSchema>(
  c: Context,
  schema: Schema,
  options?: Checking,
) => checked(schema, c.req.query(), options)

/** A multipart form as the schema describes it: `formFile` for a file, `fileList` for several, texts for the rest. */
export async function checkedForm<Schema extends v.GenericSchema>(
  c: Context,
  schema: Schema,
  options?: Checking,
): Promise<v.InferOutput<Schema>> {
  return checked(schema, await readForm(c), options)
}

export const formFile = v.instance(UploadedFile)

/** The files of a form field that may be sent more than once. */
export const fileList = v.pipe(
  v.union([formFile, v.array(formFile)]),
  v.transform((files) => [files].flat()),
)

/** A whole number in a query or form, brought into `min`..`max`; `fallback` when it is missing or empty. */
export const wholeNumber = (fallback: number, min: number, max: number) =>
  v.pipe(
    v.optional(v.string(), ''),
    v.regex(/^(-?\d{1,15})?$/),
    v.transform((text) => (text ? clamp(Number(text), min, max) : fallback)),
  )
