/*
 * Holds the talk of one request and decides what a member is told to do with it. `openRoom` turns
 * the request's history into lines, which grow as members speak, and `sceneOf` shows a member the
 * talk so far. The writing options pair an instruction with a fallback that makes a line from the
 * scene, where ready phrases avoid what was said lately.
 */
import { pick } from '../../random.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { followUp } from '../../writer/builtIn/builtIn.ts'
import type { Line, Scene } from '../../writer/scene.ts'
import type { WritingOptions } from '../../writer/writer.ts'
import { conversations } from '../chat/conversations.ts'
import { phrases } from './phrases.ts'
import type { History } from './requests.ts'
import { isNamedIn, type Occasion } from './speakers.ts'

/** More than the largest context tier shows a model. */
const LOOK_BACK = 300

/** The members that this account holds, and the talk so far, for the length of one request. */
export function openRoom(service: Service, account: number, cards: { id: string }[], history: History) {
  const records = service.store.use(characters)
  const conversation = conversations(service)
  // Repeated ids collapse and ids that the account doesn't hold drop out, while the order stays:
  // `a`, `gone`, `a` gives one member.
  const members = [...new Set(cards.map(({ id }) => id))].flatMap(
    (id) => records.findCharacter(account, id) ?? [],
  )

  function lineOf({ type, text, name, agentId, quoted }: History[number]): Line {
    const at = service.now()
    // Requests carry no pictures: a user's message without text was one
    if (type === 'user')
      return { role: 'user', content: text, at, quoted, images: text ? undefined : ['picture'] }
    // A member's stored name wins over the one in the request, which serves for speakers who are
    // no longer members.
    const speaker = type === 'system' ? '群通知' : (members.find(({ key }) => key === agentId)?.name ?? name)
    return { role: 'assistant', content: text, at, speaker: speaker || '某人' }
  }
  // Cut before the filter, so thinking lines use up places among the 300.
  const lines = history
    .slice(-LOOK_BACK)
    .filter(({ type }) => type !== 'thinking')
    .map(lineOf)

  return {
    members,
    add: (item: Partial<History[number]> & { type: string; text: string }) =>
      void lines.push(lineOf({ name: '', agentId: '', ...item })),
    // The scene gets a copy of the list, so a later `add` doesn't lengthen a scene that is already
    // in use.
    sceneOf: (character: StoredCharacter): Scene => ({
      ...conversation.sceneOf(character, [...lines]),
      group: {
        name: members.map(({ name }) => name).join('、'),
        members: members
          .filter(({ id }) => id !== character.id)
          .map(({ name, occupation }) => ({ name, about: occupation })),
      },
    }),
  }
}

/** A phrase that nobody in the group has used lately, as long as there is one. */
function phrase(kind: keyof typeof phrases, name: string, { lines, random }: Scene) {
  // A function as the replacement keeps a `$` in a name from being read as a replacement pattern.
  const all = phrases[kind].map((text) => text.replace('{x}', () => name))
  const recent = lines.slice(-40)
  const fresh = all.filter((text) => !recent.some(({ content }) => content.includes(text)))
  return pick(fresh.length ? fresh : all, random)
}

function banter(scene: Scene) {
  const { character, group, lines, random } = scene
  // A user's line has no speaker, so nobody is found and `followUp` takes over.
  const other = group?.members.find(({ name }) => name === lines.at(-1)?.speaker)
  if (other && random() < 0.6) return phrase('banter', other.name, scene)
  // Leaves out what other members said, so that the follow-up builds on the user's lines and the
  // member's own.
  return followUp({ ...scene, lines: lines.filter(({ speaker }) => !speaker || speaker === character.name) })
}

/**
 * Also serves as a mark: replies compare this very object to tell talk among members from direct
 * answers.
 */
export const amongMembers: WritingOptions = {
  instruction: '接着群里其他成员刚才的话说一两句：可以附和、追问或打趣，不要重复别人说过的话。',
  fallback: banter,
}

export const unasked: WritingOptions = {
  instruction: '群里安静了一会儿。你主动说一两句：接着刚才的话，或者起一个新话题。不要催人回复。',
  fallback: banter,
}

/** How a member is to answer; `message` is the request's, which for a card is the instruction itself. */
export function directionFor(
  { kind, text }: Occasion,
  message: string,
  speaker: StoredCharacter,
  members: StoredCharacter[],
): WritingOptions {
  if (kind === 'message') return {}
  const isMeant = isNamedIn(text, speaker)
  const meant = isMeant ? speaker.name : (members.find((member) => isNamedIn(text, member))?.name ?? '这位')
  const saying = (what: keyof typeof phrases) => (scene: Scene) => phrase(what, meant, scene)
  if (kind === 'redpacket') return { instruction: message, fallback: saying('redpacket') }
  // After a transfer to 白露 her fallback is a thank-you, while the others' is envy that names her.
  if (kind === 'present') return { instruction: message, fallback: saying(isMeant ? 'thanks' : 'envy') }
  return isMeant
    ? { instruction: '你刚加入这个群，用一两句话和大家打招呼。', fallback: saying('introduction') }
    : { instruction: `${meant}刚加入这个群，用一两句话欢迎一下。`, fallback: saying('welcome') }
}
