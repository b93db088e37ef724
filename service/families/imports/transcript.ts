// The one text form in which every kind of file goes to the client and comes back for analysis.
import { FILE_SEPARATOR } from '../../../contract/characters/imports.ts'
import { localTime } from '../../store/localTime.ts'
import { breathe, linesOf } from './breathe.ts'
import { type Message, momentOf, SELF } from './readers/conversation.ts'

/** Of a longer file the end is taken, so that the texts of nine files still fit into one request. */
export const LONGEST_TRANSCRIPT = 600_000
const LONGEST_MESSAGE = 4000

/** One line for each message: "[2024-03-05 21:30] 林夏：在吗". */
export async function transcriptOf(messages: Message[]): Promise<string> {
  const lines: string[] = []
  let length = 0
  for (const { speaker, content, at } of messages.toReversed()) {
    const words = content.slice(0, LONGEST_MESSAGE).replace(/\s+/g, ' ')
    const line = `${at ? `[${localTime(at).slice(0, 16)}] ` : ''}${speaker}：${words}`
    length += line.length + 1
    if (length > LONGEST_TRANSCRIPT) break
    lines.push(line)
    await breathe()
  }
  return lines.reverse().join('\n')
}

export interface Said {
  /** Who says it: the person who becomes the character, or the user. */
  isTheirs: boolean
  content: string
  at?: number
}

/** The character is the speaker with the given name, else the most active speaker other than the user. */
function sidesOf(messages: Message[], name: string) {
  const counts = new Map<string, number>()
  for (const { speaker } of messages) counts.set(speaker, (counts.get(speaker) ?? 0) + 1)
  const others = [...counts]
    .filter(([speaker]) => speaker && speaker !== SELF)
    .sort((one, other) => other[1] - one[1])
    .map(([speaker]) => speaker)
  const isAlike = (speaker: string) => speaker.includes(name) || name.includes(speaker)
  const them = others.find((speaker) => speaker === name) ?? others.find(isAlike) ?? others[0]
  return { them, user: counts.has(SELF) ? SELF : others.find((speaker) => speaker !== them) }
}

/** What the two said and as whom, plus the lines without a speaker. Their names may differ from file to file. */
export async function readTranscript(text: string, name: string) {
  const said: Said[] = []
  const prose: string[] = []
  const theirNames = new Set<string>()
  const userNames = new Set<string>()
  for (const file of text.split(FILE_SEPARATOR)) {
    const messages: Message[] = []
    for (const line of linesOf(file)) {
      const [, time, speaker, content] = /^(?:\[([\d :-]{16})\] )?([^：，。]{1,40})：(.+)/.exec(line) ?? []
      if (speaker && content) messages.push({ speaker, content, at: momentOf(time) })
      else if (line) prose.push(line)
      await breathe()
    }
    const { them, user } = sidesOf(messages, name)
    if (them) theirNames.add(them)
    if (user) userNames.add(user)
    for (const { speaker, content, at } of messages) {
      if (speaker === them || speaker === user) said.push({ isTheirs: speaker === them, content, at })
    }
  }
  return { said, prose, theirNames: [...theirNames], userNames: [...userNames] }
}

/** At most `most` of the items, evenly spread from the first to the last. */
export function spread<T>(items: T[], most: number): T[] {
  if (items.length <= most) return items
  return Array.from(
    { length: most },
    (_, index) => items[Math.round((index * (items.length - 1)) / (most - 1))] as T,
  )
}
