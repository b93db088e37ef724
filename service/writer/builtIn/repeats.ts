import { filledLines } from '../../text.ts'
import type { Scene } from '../scene.ts'
import { saidBefore } from './phrases/common.ts'

const TRIES = 5

/** The bubbles of the last reply; in a group, those of everybody who replied. */
function lastReplyOf({ lines }: Scene): Set<string> {
  const end = lines.findLastIndex(({ role }) => role === 'assistant') + 1
  const start = lines.slice(0, end).findLastIndex(({ role }) => role === 'user') + 1
  return new Set(lines.slice(start, end).flatMap(({ content }) => filledLines(content)))
}

/** A text that shares no bubble with the last reply. A question with only one answer gets it with a word before it. */
export function withoutRepeat(scene: Scene, write: () => string): string {
  const last = lastReplyOf(scene)
  let bubbles: string[] = []
  for (let tries = 0; tries < TRIES; tries++) {
    bubbles = filledLines(write())
    if (!bubbles.some((bubble) => last.has(bubble))) return bubbles.join('\n')
  }
  // The longest bubble carries the answer; other repeated ones can go
  const [main] = bubbles.toSorted((one, other) => other.length - one.length)
  const again = saidBefore.map((lead) => lead + main).find((line) => !last.has(line)) ?? main ?? []
  return bubbles.flatMap((bubble) => (last.has(bubble) ? (bubble === main ? again : []) : bubble)).join('\n')
}
