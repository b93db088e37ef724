import { sha256Hex } from '../../digest.ts'
import type { Store } from '../store.ts'
import { digestOf } from './memoryBooks.ts'
import { memoryGists } from './memoryGists.ts'

/** So much of the shorter of two texts must stand in the other for both to say the same. */
const LIKE = 0.5
/** A model finds other words for what was forgotten, and what the user says anew is kept all the same. */
const LIKE_FORGOTTEN = 0.4
const MOST_TRACES = 400
/** Words that stand in most memories. */
const common =
  /[^\p{L}\p{N}]|[你我他她它您们的了吗呢吧啊呀嘛哦是在有和就都也很会对个只把被一爱]|不?喜欢|讨厌|最近|今天|用户|对方/gu

const digits = '〇一二三四五六七八九'

/** 十二月五日 as 12月5日: users and models write dates either way. */
const withFigures = (text: string) =>
  text.replace(
    /([一二三四五六七八九]?)(十?)([一二三四五六七八九]?)/g,
    (_, tens: string, ten: string, ones: string) => {
      const last = ones && digits.indexOf(ones)
      return ten ? `${tens ? digits.indexOf(tens) : 1}${last || 0}` : `${tens && digits.indexOf(tens)}${last}`
    },
  )

function pairsOf(text: string): string[] {
  const letters = Array.from(text.toLowerCase().replace(common, ''))
  return letters.length === 1
    ? letters
    : letters.slice(1).map((letter, index) => (letters[index] ?? '') + letter)
}

/** The pairs of characters that tell what a text is about. */
export const pairsIn = (text: string) => new Set([...pairsOf(text), ...pairsOf(withFigures(text))])

/** How many pairs two texts share. */
export const sharedBy = (one: Set<string>, other: Set<string>) =>
  [...one].filter((pair) => other.has(pair)).length

const areAlike = (one: Set<string>, other: Set<string>, share = LIKE) =>
  one.size > 0 && other.size > 0 && sharedBy(one, other) >= share * Math.min(one.size, other.size)

/** Whether two texts are about the same matter, as far as their words tell. */
export const saySame = (one: string, other: string) => areAlike(pairsIn(one), pairsIn(other))

/** What a user has deleted or taken back, so that no model writes it down again. */
export function forgottenMemories(store: Store) {
  const { db } = store
  const all = db.prepare('select traces, forgotten_at from forgotten_memory where account_id = ?')
  const add = db.prepare('insert or replace into forgotten_memory values (?, ?, ?)')

  const tracesOf = (account: number, text: string) =>
    new Set(
      [...pairsIn(text)].slice(0, MOST_TRACES).map((pair) => sha256Hex(`${account}/${pair}`).slice(0, 8)),
    )

  /** Gives for a text when its matter was last forgotten; undefined when it never was. `except` are times to pass over. */
  function reader(account: number, except = new Set<number>()) {
    const known = all
      .all(account)
      .map(({ traces, forgotten_at }) => ({
        traces: new Set(String(traces).split(' ')),
        at: Number(forgotten_at),
      }))
      .filter(({ at }) => !except.has(at))
    return (text: string) => {
      const traces = tracesOf(account, text)
      const moments = known.filter((one) => areAlike(traces, one.traces, LIKE_FORGOTTEN)).map(({ at }) => at)
      return moments.length ? Math.max(...moments) : undefined
    }
  }

  return {
    add(account: number, text: string, now: number) {
      const traces = tracesOf(account, text)
      store.use(memoryGists).dropWith(account, digestOf(text))
      if (traces.size) add.run(account, [...traces].join(' '), now)
    },
    reader,
    /** Whether a message that was sent at `sentAt` was taken back while it was answered. */
    isTakenBack: (account: number, text: string, sentAt: number) =>
      (reader(account)(text) ?? Number.NEGATIVE_INFINITY) >= sentAt,
  }
}
