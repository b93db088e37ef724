import { setImmediate as nextTurn } from 'node:timers/promises'
import { MUSIC_TURN_PREFIX } from '../../../contract/chat/privateChat.ts'
import { chatPlaceOf, contextTierOf } from '../../money/chatTurn.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { extrasOf, messages, type StoredMessage } from '../../store/chats/messages.ts'
import type { Turn } from '../../store/chats/turns.ts'
import { interventionFor } from '../../writer/safety.ts'
import type { Line, Scene } from '../../writer/scene.ts'
import { searchWords } from '../../writer/searchWords.ts'
import { describePictures } from '../image/describePictures.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { books } from '../memories/books.ts'
import { memoryText } from '../memories/memoryText.ts'
import { promptSections } from '../promptSections.ts'
import { isForbidden } from '../safety/forbidden.ts'
import { isOwnSticker } from '../stickers/ownStickers.ts'
import { todayOf } from './today.ts'

/** How many messages the built-in writer looks back, so that it doesn't repeat itself. */
const LOOK_BACK = 300

function lineOf(row: StoredMessage): Line {
  const { images, stickers, seen, replyTo } = extrasOf(row)
  const line = { role: row.role, content: row.content, at: Math.floor(row.at / 1000) }
  return {
    ...line,
    images: stickers ? images?.filter((image) => !isOwnSticker(image)) : images,
    stickers,
    seen,
    quoted: replyTo?.content,
  }
}

/** It stays in the lists that clients keep, but never reaches a model. Somebody in distress is always heard. */
const earnedBan = ({ role, content }: Line) =>
  role === 'user' && isForbidden(content) && !interventionFor(content)

/** The talk beside a song is shown there, and not in the agent's private chat. */
export const isAside = ({ kind }: StoredCharacter, id: string) =>
  kind === 'agent' && id.startsWith(MUSIC_TURN_PREFIX)

/** What a character knows and sees when it speaks: the conversation, the user and its own day. */
export function characterView(service: Service) {
  const { store, now } = service
  const history = store.use(messages)
  const people = store.use(accounts)
  const life = lifeKeeper(service)

  function sceneOf(character: StoredCharacter, said: Line[], found?: Line[]): Scene {
    const lines = said.filter((line) => !earnedBan(line))
    const moment = now()
    const told = books(service).factsFor(character)
    const living = life.open(character.account, character.key)
    return {
      character: { ...character, memory: memoryText(service).textFor(character) },
      userName:
        told.find(({ kind }) => kind === 'name')?.value || people.byId(character.account)?.nickname || '',
      lines,
      facts: told,
      found,
      mood: living?.life.mood.level ?? 0.6,
      today: living && !living.row.is_paused ? todayOf(living.life, moment) : undefined,
      sections: promptSections(service, { account: character.account, characterKey: character.key, lines }),
      rounds: contextTierOf(service, character.account, chatPlaceOf(character)).rounds,
      now: moment,
      random: seededRandom(`${character.id}/${lines.at(-1)?.at ?? moment}`),
    }
  }

  /** The conversation that the character sees for this turn; later user messages are left to their own turns. */
  function linesFor(character: StoredCharacter, turn: Turn): Line[] {
    const aside = Number(isAside(character, turn.client_msg_id))
    const rows = history.latest(character.id, LOOK_BACK).filter(({ is_aside }) => is_aside === aside)
    const others = rows.filter(({ at, role }) => at < turn.at || (role === 'assistant' && at !== turn.at))
    const mine = history.find(character.id, turn.at)
    return [...others, ...(mine ? [mine] : [])].map(lineOf)
  }

  /** Each search may read the whole conversation, so other requests are answered in between. */
  async function lookUp(character: StoredCharacter, turn: Turn, text: string): Promise<Line[]> {
    for (const words of searchWords(text)) {
      const rows = history.search(character.id, words, 8).filter(({ at }) => at < turn.at)
      if (rows.length) return rows.map(lineOf)
      await nextTurn()
    }
    return []
  }

  /** The pictures of the user's message in words, stored with it so that later turns still know them. */
  async function seenIn(character: StoredCharacter, turn: Turn, { images = [] }: Line) {
    const seen = await describePictures(service, character.account, images)
    const row = seen && history.find(character.id, turn.at)
    if (row) history.rewrite(character.id, row.at, row.content, { ...extrasOf(row), seen })
    return seen
  }

  return {
    sceneOf,
    linesFor,
    lookUp,
    seenIn,
    linesOf: (character: StoredCharacter) => history.latest(character.id, LOOK_BACK).map(lineOf),
  }
}
