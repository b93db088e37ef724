import type { Line, Scene } from '../scene.ts'
import { riddles } from './games.ts'
import { heavy, lifting, type Reading, readingsOf, topics } from './readings.ts'
import type { Talker } from './whoTalks.ts'

/** Where the conversation stands when the user's last message arrives. */
export interface Standing {
  /** The last message of the user. */
  text: string
  /** What the character said before it, as one text. */
  lastReply: string
  /** What the user has been talking about in the messages before this one. */
  topic?: Reading
  /** What heavy thing the user has spoken of in one of the messages before this one. */
  burden?: Reading
  /** A question of the character that this message may answer. */
  question?: string[]
  /** The story that the character told last, within its last few replies. */
  story?: { nextPart?: string; isRecent: boolean }
  riddle?: { answer: string; accepted: RegExp; guesses: number }
}

/** The conversation as turns: what one side said until the other spoke. */
function turnsOf(lines: Line[]): { role: Line['role']; text: string }[] {
  const turns: { role: Line['role']; text: string }[] = []
  for (const { role, content } of lines) {
    const last = turns.at(-1)
    if (last?.role === role) last.text += `\n${content}`
    else turns.push({ role, text: content })
  }
  return turns
}

const plain = (part: string) => part.replaceAll('|', '\n')

function openStory(replies: string[], stories: string[][]): Standing['story'] {
  const recent = replies.slice(-5)
  for (const [age, reply] of recent.toReversed().entries()) {
    for (const parts of stories) {
      const told = parts.findLastIndex((part) => reply.includes(plain(part)))
      if (told >= 0) return { nextPart: parts[told + 1], isRecent: age === 0 }
    }
  }
}

function openRiddle(turns: ReturnType<typeof turnsOf>): Standing['riddle'] {
  const recent = turns.slice(-8)
  const asked = recent.findLastIndex(
    ({ role, text }) => role === 'assistant' && riddles.some(([question]) => text.includes(question)),
  )
  const [, answer, accepted] = riddles.find(([question]) => recent[asked]?.text.includes(question)) ?? []
  if (!answer || !accepted) return
  const since = recent.slice(asked + 1)
  if (since.some(({ role, text }) => role === 'assistant' && text.includes(answer))) return
  return { answer, accepted, guesses: since.filter(({ role }) => role === 'user').length }
}

/** The last heavy thing in the user's messages, unless something has lifted it since. Worries pass sooner than grief. */
function burdenIn(messages: Reading[][]): Reading | undefined {
  const last = messages.findLastIndex((readings) => readings.some((reading) => heavy.has(reading)))
  const burden = messages[last]?.find((reading) => heavy.has(reading))
  const since = messages.slice(last + 1)
  const hasPassed =
    since.flat().some((reading) => lifting.has(reading)) || (burden === 'anxious' && since.length > 0)
  return hasPassed ? undefined : burden
}

export function standingOf({ lines }: Scene, { manner, life }: Talker): Standing {
  const turns = turnsOf(lines)
  const text = (lines.at(-1)?.content ?? '').replaceAll('\n===\n', '\n')
  const replies = turns.filter(({ role }) => role === 'assistant')
  const lastReply = replies.at(-1)?.text ?? ''
  const recent = turns.filter(({ role }) => role === 'user').slice(-4, -1)
  return {
    text,
    lastReply,
    topic: recent
      .slice(-2)
      // "He plays well" is still about him
      .filter(({ text }) => !/^[他她]/.test(text))
      .flatMap(({ text }) => readingsOf(text).map(({ reading }) => reading))
      .findLast((reading) => topics.has(reading)),
    burden: burdenIn(recent.map(({ text }) => readingsOf(text).map(({ reading }) => reading))),
    question: manner.questions.find(([ask = '']) => lastReply.endsWith(plain(ask))),
    riddle: openRiddle(turns),
    story: openStory(
      replies.map(({ text }) => text),
      life?.stories ?? [],
    ),
  }
}
