import type { SkillSendReply } from '../../../contract/chat.ts'
import { ModelFailure } from '../../engines/engines.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts.ts'
import { characterPictures } from '../../store/characterPictures.ts'
import { credits } from '../../store/credits.ts'
import { facts } from '../../store/facts.ts'
import { extrasOf, type MessageExtras, messages, type StoredMessage } from '../../store/messages.ts'
import { type StoredSkill, skills } from '../../store/skills.ts'
import { stampOf } from '../../store/stamps.ts'
import type { Store } from '../../store/store.ts'
import { type Turn, turns } from '../../store/turns.ts'
import { bubblesOf, spoken } from '../../writer/bubbles.ts'
import { factsIn } from '../../writer/facts.ts'
import { interventionFor } from '../../writer/safety.ts'
import type { Line, Scene } from '../../writer/scene.ts'
import { searchWords } from '../../writer/searchWords.ts'
import { replyWriter } from '../../writer/writer.ts'
import { pictureEngine } from '../image/pictureEngine.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { promptSections } from '../promptSections.ts'
import { characterOf } from '../skills/skillRecord.ts'
import { todayOf } from './today.ts'

/** What a turn costs at the basic memory tier. */
const PRICE = 2
/** So many messages back the built-in writer looks, so that it doesn't repeat itself. */
const LOOK_BACK = 300
const KEPT_TURNS_MS = 24 * 3600_000

export interface UserTurn {
  id: string
  text: string
  search: boolean
  extras: MessageExtras
}

export type Accepted = { done: true } | { done: false; need: number; credits: number }

interface Writing {
  /** What the character has written so far. */
  text: string
  replies: Map<string, Promise<SkillSendReply>>
  last: Promise<unknown>
}

/** Replies being written, by character: they outlive the requests that asked for them. */
const writingNow = (_store: Store) => new Map<number, Writing>()

const lineOf = (row: StoredMessage): Line => ({
  role: row.role,
  content: row.content,
  at: Math.floor(row.at / 1000),
  images: extrasOf(row).images,
})

export function conversations(service: Service) {
  const { store, now } = service
  const records = store.use(skills)
  const history = store.use(messages)
  const sent = store.use(turns)
  const known = store.use(facts)
  const money = store.use(credits)
  const people = store.use(accounts)
  const open = store.use(writingNow)
  const writer = replyWriter(service)
  const life = lifeKeeper(service)
  const pictures = store.use(characterPictures)
  const engine = pictureEngine(service)

  function sceneOf(skill: StoredSkill, lines: Line[], found?: Line[]): Scene {
    const moment = now()
    const told = known.of(skill.id)
    const living = life.open(skill.account_id, skill.slug)
    return {
      character: characterOf(skill),
      userName:
        told.find(({ kind }) => kind === 'name')?.value || people.byId(skill.account_id)?.nickname || '',
      lines,
      facts: told,
      found,
      mood: living?.life.mood.level ?? 0.6,
      today: living && !living.row.is_paused ? todayOf(living.life, moment) : undefined,
      sections: promptSections(service, { account: skill.account_id, characterKey: skill.slug, lines }),
      now: moment,
      random: seededRandom(`${skill.id}/${lines.at(-1)?.at ?? moment}`),
    }
  }

  /** The conversation as the character sees it when it answers this turn: later words of the user come in their own turn. */
  function linesFor(skill: StoredSkill, turn: Turn): Line[] {
    const rows = history.latest(skill.id, LOOK_BACK)
    const others = rows.filter(({ at, role }) => at < turn.at || (role === 'assistant' && at !== turn.at))
    const mine = history.find(skill.id, turn.at)
    return [...others, ...(mine ? [mine] : [])].map(lineOf)
  }

  function lookUp(skill: StoredSkill, turn: Turn, text: string): Line[] {
    for (const words of searchWords(text)) {
      const rows = history.search(skill.id, words, 8).filter(({ at }) => at < turn.at)
      if (rows.length) return rows.map(lineOf)
    }
    return []
  }

  /** The first picture of the user's message, in words. */
  async function seenIn(skill: StoredSkill, { images = [] }: Line): Promise<string | undefined> {
    const id = images.map((address) => /^\/api\/image\/uploaded\/([\w-]+)\./.exec(address)?.[1]).find(Boolean)
    const picture = id ? pictures.find(skill.account_id, id, 'uploaded') : undefined
    return picture && engine.describe(skill.account_id, picture.bytes)
  }

  function remember(skill: number, at: number, text: string) {
    for (const fact of factsIn(text, now())) known.add(skill, { ...fact, at })
  }

  /** Keeps the reply, if the turn still stands: the user may have cleared the conversation meanwhile. */
  function settle(skill: StoredSkill, turn: Turn, text: string, bubbles: string[]): SkillSendReply {
    return store.transaction(() => {
      if (!sent.find(skill.id, turn.client_msg_id)) return { reply: '' }
      const said = history.find(skill.id, turn.at)
      const at = bubbles.map((bubble) => history.add(skill.id, 'assistant', bubble, {}, now())).at(-1)
      if (said) remember(skill.id, turn.at, said.content)
      records.touch(skill.id, now())
      life.chatted(skill.account_id, skill.slug)
      const intervention = interventionFor(text)
      const reply: SkillSendReply = {
        reply: bubbles.join('\n'),
        assistant_ts: at === undefined ? undefined : stampOf(at),
        big_event: life.pendingEvent(skill.account_id, skill.slug) ?? undefined,
        ...(intervention && {
          type: 'safety_intervention',
          safety: { ...intervention, ai_reply: bubbles.join('').slice(0, 120) },
        }),
      }
      sent.answer(skill.id, turn.client_msg_id, JSON.stringify(reply))
      sent.forgetBefore(skill.id, (now() - KEPT_TURNS_MS) * 1000)
      return reply
    })
  }

  /** The user gets the credits back, and the message to send it again; `isAwaited`: somebody is there to take it. */
  function takeBack(skill: StoredSkill, turn: Turn, isAwaited = true) {
    store.transaction(() => {
      if (!sent.find(skill.id, turn.client_msg_id)) return
      sent.remove(skill.id, turn.client_msg_id)
      if (isAwaited) history.remove(skill.id, turn.at)
      if (turn.price > 0) money.give(skill.account_id, turn.price, '主聊退回')
    })
  }

  async function write(
    skillId: number,
    id: string,
    writing: Writing,
    isAwaited: boolean,
  ): Promise<SkillSendReply> {
    const skill = records.byId(skillId)
    const turn = sent.find(skillId, id)
    if (!skill || !turn) return { reply: '' }
    if (turn.answer !== null) return JSON.parse(turn.answer) as SkillSendReply
    const lines = linesFor(skill, turn)
    const said = lines.at(-1)
    const text = said?.content ?? ''
    try {
      if (said) said.seen = await seenIn(skill, said)
      const found = turn.search ? lookUp(skill, turn, text) : undefined
      let reply = ''
      for await (const piece of writer.reply(skill.account_id, sceneOf(skill, lines, found))) {
        reply += piece
        writing.text = spoken(reply)
      }
      const bubbles = bubblesOf(reply, writer.isUnsplit(skill.account_id, skill.slug))
      if (bubbles.length === 0) throw new ModelFailure('模型没有给出回答，请重试')
      return settle(skill, turn, text, bubbles)
    } catch (failure) {
      takeBack(skill, turn, isAwaited)
      throw failure
    } finally {
      writing.text = ''
    }
  }

  /** One reply after another for each character, each written once however many ask for it. */
  function answer(skill: number, id: string, isAwaited = true): Promise<SkillSendReply> {
    const writing = open.get(skill) ?? { text: '', replies: new Map(), last: Promise.resolve() }
    open.set(skill, writing)
    const begun = writing.replies.get(id)
    if (begun) return begun
    const reply = writing.last.then(() => write(skill, id, writing, isAwaited))
    writing.replies.set(id, reply)
    writing.last = reply
      // Whoever asked hears of the failure; the next reply comes all the same
      .catch(() => {})
      .then(() => {
        writing.replies.delete(id)
        if (writing.replies.size === 0) open.delete(skill)
      })
    return reply
  }

  const linesOf = (skill: StoredSkill) => history.latest(skill.id, LOOK_BACK).map(lineOf)

  return {
    sceneOf,
    linesOf,
    remember,
    suggestions: (skill: StoredSkill) => writer.suggestions(sceneOf(skill, linesOf(skill))),
    /** Writes the user's message and takes its price, both or neither; a turn that is known already is left as it is. */
    accept: (skill: StoredSkill, { id, text, search, extras }: UserTurn): Accepted =>
      store.transaction(() => {
        if (sent.find(skill.id, id)) return { done: true }
        // Nobody in need is turned away for want of credits
        const price = interventionFor(text) ? 0 : PRICE
        if (price > 0 && !money.charge(skill.account_id, price, '主聊')) {
          return { done: false, need: price, credits: money.balance(skill.account_id) }
        }
        const at = history.add(skill.id, 'user', text, extras, now())
        sent.add(skill.id, { client_msg_id: id, at, price, search: search ? 1 : 0 })
        return { done: true }
      }),
    answer,
    /** Nobody waits for an answer to words that are taken away, and nobody pays for one. */
    withdraw(skill: StoredSkill, at?: number) {
      for (const turn of sent.open(skill.id)) if (at === undefined || turn.at === at) takeBack(skill, turn)
    },
    /** What is written so far of the replies that the character owes; undefined when it owes none. */
    pending(skill: number): string | undefined {
      const owed = sent.open(skill)
      // A service that was stopped while it wrote goes on where someone looks
      for (const { client_msg_id } of owed) answer(skill, client_msg_id, false).catch(() => {})
      return owed.length ? open.get(skill)?.text || '…' : undefined
    },
  }
}
