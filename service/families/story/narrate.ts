import * as v from 'valibot'
import { jsonIn } from '../../engines/checkedJson.ts'
import { engines, ModelFailure, type ModelMessage } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import { writeFromOutline } from './outlineWriter.ts'
import { Outcome, Passage, type Turn } from './turn.ts'

/** The outermost `{…}` of a text that arrives in pieces, each as soon as it closes. Fences and commas between them are skipped. */
async function* objectsIn(pieces: AsyncIterable<string>): AsyncGenerator {
  let text = ''
  let depth = 0
  let isQuoted = false
  let isEscaped = false
  for await (const piece of pieces) {
    for (const char of piece) {
      if (depth === 0 && char !== '{') continue
      text += char
      if (isEscaped) isEscaped = false
      else if (isQuoted && char === '\\') isEscaped = true
      else if (char === '"') isQuoted = !isQuoted
      else if (!isQuoted && char === '{') depth++
      else if (!isQuoted && char === '}' && --depth === 0) {
        yield jsonIn(text)
        text = ''
      }
    }
  }
}

/**
 * Has the turn written and tells each passage as it arrives. A malformed answer is asked for once more; what the
 * player has read by then stays, and the model goes on from there.
 */
export async function narrate(
  service: Service,
  account: number,
  turn: Turn,
  prompt: ModelMessage[],
  signal: AbortSignal,
): Promise<Outcome> {
  const told: Passage[] = []

  async function attempt(messages: ModelMessage[]) {
    const pieces = engines(service).stream({
      account,
      purpose: 'story-turn',
      messages,
      signal,
      fallback: () => writeFromOutline(turn),
    })
    let outcome: Outcome | undefined
    for await (const found of objectsIn(pieces)) {
      if (outcome) continue
      const { success, output } = v.safeParse(v.union([Passage, Outcome]), found)
      if (!success) return
      if (output.type === 'outcome') outcome = output
      else if (!told.some(({ text }) => text === output.text)) {
        told.push(output)
        turn.tell(output)
      }
    }
    return told.length > 0 ? outcome : undefined
  }

  const secondPrompt = (): ModelMessage[] => [
    ...prompt,
    { role: 'assistant', content: told.map((passage) => JSON.stringify(passage)).join('\n') || '……' },
    {
      role: 'user',
      content: '回答的格式不对。不要重复上面已有的内容，按要求每行一个 JSON 接着写完，最后一行是 outcome。',
    },
  ]
  const outcome = (await attempt(prompt)) ?? (await attempt(secondPrompt()))
  if (!outcome) throw new ModelFailure('这一轮没写成，积分已退回，再试一次')
  return outcome
}
