import { bulkWork } from '../../bulkWork.ts'
import { ModelFailure } from '../../engines/engines.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { entryOfLine, memoryBooks } from '../../store/chats/memoryBooks.ts'
import { messages } from '../../store/chats/messages.ts'
import { MEMORY_JOB, TURNS_PER_CALL, type UnreadTurns, unreadTurns } from '../../store/chats/unreadTurns.ts'
import { DAY_MS, MINUTE_MS } from '../../time.ts'
import { factWords } from '../../writer/factWords.ts'
import { books } from './books.ts'
import { digests } from './digest.ts'
import { memoryText } from './memoryText.ts'
import { toldMemories } from './toldMemories.ts'

const CHECK_MS = 5000
/** After so long without a word the last turns are read, even if they are few: late enough to catch them together. */
const QUIET_MS = 40_000
/** Whoever only says hello hasn't told anything yet. */
const news = /我|.{12}/
/** The model is paid for each try. */
const LONGEST_WAIT_MS = DAY_MS
/** After so many failures in a row a part of the chat is given up, if the model goes on answering the chat itself. */
const MOST_TRIES = 5
/** The turns are read before the first of them leaves the prompt, which holds ten rounds at least. */
const MOST_UNREAD = 9
const MOST_MESSAGES = 300
const LONGEST_NOTE = 160
/** A gist has at most this share of the memories that it stands for. */
const SHORTER = 0.8

/** A memory that names the character is between the two, and no other character's business. */
const isBetweenThem = (memory: string) => /我/.test(memory.replace(/“[^”]*”|「[^」]*」/g, ''))

const plain = (line: string) => entryOfLine(line).replace(/[。！.!]$/, '')

/** Reads the chats in the background and keeps what the user has told, while the automatic memory is on. */
export function keepMemories(service: Service) {
  const { store, now } = service
  const unread = store.use(unreadTurns)
  const kept = store.use(memoryBooks)
  const known = store.use(facts)
  const history = store.use(messages)
  const records = store.use(characters)
  const digest = digests(service)
  const text = memoryText(service)
  const book = books(service)

  const holdNews = ({ character_id, since }: UnreadTurns) =>
    history
      .after(character_id, since - 1, MOST_MESSAGES)
      .some(({ role, content }) => role === 'user' && news.test(content))

  const isTooLong = ({ character_id }: UnreadTurns) => {
    const character = records.byId(character_id)
    return character !== undefined && text.isTooLong(character)
  }

  /** Whether another call will be allowed by the time that the turns have to be read. */
  const canWait = ({ count, allowance }: UnreadTurns) => count + 2 * TURNS_PER_CALL - allowance <= MOST_UNREAD

  function isDue(turns: UnreadTurns) {
    const { account_id, count, allowance, last_at, failures, retry_at } = turns
    if (!digest.isPossible(account_id)) return false
    if (failures) return now() >= retry_at
    if (allowance < TURNS_PER_CALL) return false
    // Reading later leaves room for a call that merges
    if (isTooLong(turns)) return canWait(turns) || count >= MOST_UNREAD
    return count >= TURNS_PER_CALL || (Math.abs(now() - last_at) >= QUIET_MS && holdNews(turns))
  }

  /** Everything that the character may know by now, without bullets. */
  const remembered = (character: StoredCharacter) => [
    ...book
      .factsFor(character)
      .map(({ kind, value }) => factWords[kind](value))
      .reverse(),
    ...text.wholeText(character).split('\n').map(plain),
  ]

  async function read(character: StoredCharacter, turns: UnreadTurns, signal: AbortSignal) {
    const rows = digest.readable(
      character.account,
      history.after(character.id, turns.since - 1, MOST_MESSAGES),
    )
    const end = (rows.at(-1)?.at ?? turns.since) + 1
    const found = await digest.ofTalk(character.account, rows, remembered(character), signal)
    await store.use(bulkWork).ended(character.account)

    store.transaction(() => {
      const present = new Set(
        history.after(character.id, turns.since - 1, MOST_MESSAGES).map(({ content }) => content),
      )
      // A message that was taken back or changed meanwhile may have told some of it: the rest is read again later
      if (rows.some(({ role, content }) => role === 'user' && !present.has(content)))
        return unread.fail(character.id, now() + MINUTE_MS)
      if (!unread.read(turns, end)) return
      unread.ask(character.id)
      const old = new Set(remembered(records.byId(character.id) ?? character))
      for (const { content, at } of toldMemories(service, character, found, rows)) {
        const value = content.slice(0, LONGEST_NOTE)
        if (!old.has(plain(value)))
          known.add(character.id, { kind: 'note', value, at, due: null }, isBetweenThem(value))
      }
    })
  }

  /** Puts the older part of a memory that outgrows the prompt into fewer words. */
  async function merge(character: StoredCharacter, signal: AbortSignal) {
    const { text: long, keep } = text.toMerge(character, digest.roomOf(character.account))
    const lines = (await digest.merged(character.account, long, signal)).map((line) => `- ${line}`).join('\n')
    await store.use(bulkWork).ended(character.account)
    // A model that only repeats them is asked again after the next turns
    if (lines && lines.length < long.length * SHORTER && records.byId(character.id)) keep(lines)
    unread.ask(character.id)
  }

  /** Some providers refuse a whole request for one message in it, which mustn't keep later turns from being read. */
  function giveUpFirst(turns: UnreadTurns) {
    const rows = history.after(turns.character_id, turns.since - 1, MOST_MESSAGES)
    const next = rows.filter(({ role }) => role === 'user')[TURNS_PER_CALL]
    if (next) unread.read(turns, next.at)
  }

  async function work(turns: UnreadTurns, signal: AbortSignal) {
    const character = records.byId(turns.character_id)
    if (!character || !kept.isAutomatic(character.account)) return unread.drop(turns.character_id)
    try {
      const isMerging = canWait(turns) && text.isTooLong(character)
      await (isMerging ? merge(character, signal) : read(character, turns, signal))
    } catch (failure) {
      if (signal.aborted) return
      unread.fail(character.id, now() + Math.min(MINUTE_MS * 2 ** turns.failures, LONGEST_WAIT_MS))
      if (turns.failures >= MOST_TRIES && turns.count >= 2 * TURNS_PER_CALL) giveUpFirst(turns)
      // The diagnostics list the model's own failures already
      if (!(failure instanceof ModelFailure)) throw failure
    }
  }

  scheduler(service).everyInQueues(MEMORY_JOB, CHECK_MS, {
    due: () => unread.all().filter(isDue),
    queueOf: ({ account_id }) => account_id,
    work,
  })
}
