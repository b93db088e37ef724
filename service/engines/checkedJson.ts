import * as v from 'valibot'
import { type Fields, fieldsOf, optionalNumber, textOf } from '../../contract/fields.ts'
import { withOwnPictures } from './ownPictures.ts'

/** Models wrap their JSON in code fences and sentences, which may hold brackets of their own. */
function* candidatesIn(text: string) {
  const fenced = text.split('```')[1]
  for (const part of fenced ? [fenced, text] : [text]) {
    const spans = ['{}', '[]']
      .map((pair) => ({ from: part.indexOf(pair.charAt(0)), to: part.lastIndexOf(pair.charAt(1)) }))
      .filter(({ from, to }) => from >= 0 && to > from)
      .sort((one, other) => one.from - other.from)
    for (const { from, to } of spans) yield part.slice(from, to + 1)
  }
}

/** Mends the two usual slips: a bare line break or tab inside a string, and a comma before a closing bracket. */
const withoutSlips = (json: string) =>
  json.replace(/"(?:[^"\\]|\\.)*"?|,(?=\s*[}\]])/gs, (token) =>
    token === ',' ? '' : token.replace(/[\n\r\t]/g, (sign) => JSON.stringify(sign).slice(1, -1)),
  )

/**
 * Escapes can hide a picture from the filter that the whole answer went through. Bold is for chats: a diary, a game or a
 * form would show its asterisks.
 */
const checkedValue = (_name: string, value: unknown) =>
  typeof value === 'string' ? withOwnPictures(value).replace(/\*\*([^*\n]+)\*\*/g, '$1') : value

/** The first JSON object or list in a model's answer; undefined when there is none. */
export function jsonIn(text: string): unknown {
  for (const candidate of candidatesIn(text)) {
    try {
      return JSON.parse(withoutSlips(candidate), checkedValue)
    } catch {
      // The next candidate may be the JSON
    }
  }
}

/** Models like to answer with a list or with headings where one text is asked for. */
function asText(value: unknown): string {
  if (Array.isArray(value)) return value.map(asText).join('\n')
  const fields = fieldsOf(value)
  if (!fields) return typeof value === 'number' ? String(value) : textOf(value)
  return Object.entries(fields)
    .map(([heading, text]) => `${heading}：${asText(text)}`)
    .join('\n')
}

/** Coerces a value of the wrong type when the model's intent is clear; otherwise returns it unchanged. */
function meantBy({ type, input }: v.GenericIssue): unknown {
  if (input === null || input === undefined) return undefined
  if (type === 'string') return typeof input === 'object' ? asText(input) : input
  if (typeof input !== 'string') return input
  const word = input.trim().toLowerCase()
  if (type === 'number') return optionalNumber(word) ?? input
  if (type === 'boolean') return word === 'true' || (word === 'false' ? false : input)
  return type === 'picklist' ? word : input
}

/** The validated value of an answer, or the error to send back to the model. */
export function checkedJson<T>(
  schema: v.GenericSchema<unknown, T>,
  text: string,
): { value: T } | { problem: string } {
  const found = jsonIn(text)
  if (found === undefined) return { problem: '它不是完整的 JSON' }
  for (const issue of v.safeParse(schema, found).issues ?? []) {
    const place = issue.path?.at(-1)
    if (issue.kind === 'schema' && place?.origin === 'value')
      (place.input as Fields)[String(place.key)] = meantBy(issue)
  }
  const result = v.safeParse(schema, found, { abortEarly: true })
  if (result.success) return { value: result.output }
  const [issue] = result.issues
  return { problem: `${v.getDotPath(issue) ?? '整体'}：${issue.message.slice(0, 200)}` }
}
