import { ModelFailure } from './failure.ts'
import type { Habits } from './habits.ts'

const THINK = '<think>'
const THINK_END = '</think>'

const otherNames = /<(\/?)(?:thinking|thought|reasoning)>/gi
const tagBegun = /<\/?[a-z]{0,9}$/i

/** Models name the tag around their thoughts differently: here it is `<think>` for all. */
async function* withOneName(pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let held = ''
  for await (const piece of pieces) {
    const text = (held + piece).replace(otherNames, '<$1think>')
    held = tagBegun.exec(text)?.[0] ?? ''
    yield text.slice(0, text.length - held.length)
  }
  yield held
}

/** A text without its reasoning. Some models close the tag that they never opened: then all before it goes. */
export const withoutThoughts = (text: string) =>
  text
    .replace(/<think>[\s\S]*?(<\/think>|$)/g, '')
    .replace(/^[\s\S]*<\/think>/, '')
    .trim()

/**
 * The same for a stream, which also loses its leading white space. Until the closing tag comes, reasoning without an
 * opening one looks like an answer. So a model's first answer, and each of a model that reasons like this, is held
 * back until that tag or the end.
 */
export async function* withoutReasoning(
  pieces: AsyncIterable<string>,
  habits: Habits,
): AsyncGenerator<string> {
  /** The pieces that may belong to the answer. */
  let held: string[] = []
  let start = ''
  /** As much of the end as a tag that is split over pieces needs. */
  let recent = ''
  let isClosed = false
  let hasBegun = false
  for await (const piece of withOneName(pieces)) {
    const fresh = held.length || hasBegun ? piece : piece.trimStart()
    if (!fresh) continue
    start = (start + fresh).slice(0, THINK.length)
    recent = recent.slice(1 - THINK_END.length) + fresh
    const isClosing = !isClosed && recent.includes(THINK_END)
    if (isClosing) {
      isClosed = true
      habits.thinksUntagged = start !== THINK
    }
    if (hasBegun) {
      yield fresh
      continue
    }
    held.push(fresh)
    if (isClosing)
      held = [recent.slice(recent.indexOf(THINK_END) + THINK_END.length).trimStart()].filter(Boolean)
    const mayBeReasoning = !isClosed && (habits.thinksUntagged !== false || THINK.startsWith(start))
    if (held.length === 0 || mayBeReasoning) continue
    hasBegun = true
    yield* held
  }
  if (hasBegun) return
  if (held.length === 0 || (!isClosed && start === THINK)) throw new ModelFailure('模型没有给出回答，请重试')
  habits.thinksUntagged ??= false
  yield* held
}
