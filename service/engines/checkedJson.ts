import * as v from 'valibot'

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

/** The first JSON object or list in a model's answer; undefined when there is none. */
export function jsonIn(text: string): unknown {
  for (const candidate of candidatesIn(text)) {
    try {
      return JSON.parse(candidate)
    } catch {
      // The next candidate may be the JSON
    }
  }
}

/** The checked value of an answer, or what to tell the model about it. */
export function checkedJson<T>(
  schema: v.GenericSchema<unknown, T>,
  text: string,
): { value: T } | { problem: string } {
  const found = jsonIn(text)
  if (found === undefined) return { problem: '它不是完整的 JSON' }
  const result = v.safeParse(schema, found, { abortEarly: true })
  if (result.success) return { value: result.output }
  const [issue] = result.issues
  return { problem: `${v.getDotPath(issue) ?? '整体'}：${issue.message.slice(0, 200)}` }
}
