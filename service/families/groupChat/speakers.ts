// Who speaks in a group, and in which order.
import type { StoredCharacter } from '../../store/characters/characters.ts'
import type { History } from './requests.ts'

/** Every answer is paid for, so a large group doesn't answer as a whole. */
const MOST_AT_ONCE = 3
const MOST_WHEN_ALL_ARE_ASKED = 6

/** What a reply request is about. */
export interface Occasion {
  kind: 'message' | 'join' | 'redpacket' | 'present'
  /** The text in which a member's name means that member is addressed. */
  text: string
}

export function occasionOf(message: string, history: History): Occasion {
  if (/^新成员 .* 加入了群聊，大家欢迎$/.test(message)) return { kind: 'join', text: message }
  const card = history.at(-1)
  if (card?.type !== 'user' || !message.startsWith('是') || !message.includes('（你的群主）刚'))
    return { kind: 'message', text: message }
  return { kind: message.includes('刚发了一个群红包') ? 'redpacket' : 'present', text: card.text }
}

export const isNamedIn = (text: string, { name, agent }: StoredCharacter) =>
  [name, agent?.remark].some((called) => called && text.includes(called))

/** A random order in which the talkative tend to come first. */
export const byEagerness = (members: StoredCharacter[], random: () => number) =>
  members
    .map((member) => ({ member, eagerness: random() ** (1 / (member.talkativeness + 0.1)) }))
    .sort((a, b) => b.eagerness - a.eagerness)
    .map(({ member }) => member)

/** Who answers when nobody is mentioned: those who are named, then whoever feels like it, and always somebody. */
export function answerersOf(members: StoredCharacter[], { kind, text }: Occasion, random: () => number) {
  const ordered = byEagerness(members, random)
  const named = ordered.filter((member) => isNamedIn(text, member))
  const others = ordered.filter((member) => !named.includes(member))
  // A newcomer is welcomed before it speaks
  if (kind === 'join') return [...others.slice(0, MOST_AT_ONCE - 1), ...named.slice(0, 1)]
  if (kind !== 'message' || /大家|你们|各位|所有人/.test(text))
    return [...named, ...others].slice(0, MOST_WHEN_ALL_ARE_ASKED)
  const willing = others.filter(({ talkativeness }, place) =>
    named.length ? random() < talkativeness / 2 : place === 0 || random() < 0.2 + 0.7 * talkativeness,
  )
  return [...named, ...willing].slice(0, MOST_AT_ONCE)
}

/** One round among the members. Nobody answers themselves. */
export function roundOf(members: StoredCharacter[], lastSpeaker: number, random: () => number) {
  if (members.length < 2) return []
  const ordered = byEagerness(members, random)
  const isLast = ({ id }: StoredCharacter) => id === lastSpeaker
  return [...ordered.filter((member) => !isLast(member)), ...ordered.filter(isLast)].slice(0, MOST_AT_ONCE)
}
