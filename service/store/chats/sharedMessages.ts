import { type CopiedMessage, ID_DIGEST, idFromTime } from '../../../contract/chat/privateChat.ts'
import { isChatFile } from '../archive/tableRules.ts'
import { files } from '../files.ts'
import type { Store } from '../store.ts'
import { extrasOf, messages, moreOf, type StoredMessage } from './messages.ts'

const PAGE = 200

/** What a device has to tell of its list. */
export interface DeviceNews {
  messages: CopiedMessage[]
  removed: number[]
  /** The chat was emptied: everything up to this place goes, also what the device hadn't seen. */
  cleared?: number
  /** With what was removed goes the reply to it that is held back, though the device can't name that. */
  removesReply?: boolean
}

/** How `is_draft` marks what waits for the version of a device that wouldn't recognise it, and is shown to none. */
const HELD_BACK = 2

/**
 * A private chat, which lives on each of the user's devices and here, where they meet. A message is known everywhere by
 * its place, the `at` of its row: whatever unites two copies of a chat has to go by it. The places of removed messages
 * are kept, so that a device which still holds one can't bring it back.
 */
export function sharedMessages(store: Store) {
  const { db } = store
  const history = store.use(messages)
  store.use(files) // Deletes from the disk after each commit
  const list = db.prepare(`
    select at, role, content, more, is_draft from chat_message
    where character_id = ? and at >= ? and not is_aside and is_draft <= ? order by at limit ${PAGE}`)
  const sumBefore = db.prepare(`
    select total(at % ${ID_DIGEST}) as sum from chat_message
    where character_id = ? and at < ? and not is_aside and is_draft < ${HELD_BACK}`)
  const holdBack = db.prepare(`
    update chat_message set is_draft = ${HELD_BACK} where character_id = ? and at = ?`)
  /** From the last message before the first place on. */
  const heldBack = db.prepare(`
    select at from chat_message
    where character_id = ?1 and at <= ?3 and not is_aside and is_draft = ${HELD_BACK}
      and at > (select coalesce(max(at), 0) from chat_message
        where character_id = ?1 and at < ?2 and not is_aside and is_draft < ${HELD_BACK})
      and at not in (select at from chat_turn where character_id = ?1 and answer is null)`)
  const placeOf = db.prepare(`
    select at from chat_message where character_id = ?1 and at between ?2 and ?3 and role = ?4 and not is_aside
    union select at from removed_message where character_id = ?1 and at between ?2 and ?3
    order by at limit 1`)
  const placesIn = db.prepare(
    'select at from chat_message where character_id = ? and at between ? and ? and not is_aside',
  )
  const add = db.prepare(
    'insert into chat_message (character_id, at, role, content, more) values (?, ?, ?, ?, ?)',
  )
  const placesUpTo = db.prepare(
    `select at from chat_message where character_id = ? and at <= ? order by at limit ${PAGE}`,
  )
  const removePicture = db.prepare(`
    delete from file
    where account_id = (select account_id from character where id = ?) and id = ? and ${isChatFile}`)
  const blankSent = db.prepare(`
    update planned_message set content = '' where character_id = ? and status = 'sent' and sent_at * 1000 <= ?`)
  const findRemoved = db.prepare('select 1 from removed_message where character_id = ? and at = ?')
  const noteRemoved = db.prepare('insert or ignore into removed_message values (?, ?)')

  const markSeen = db.prepare('update chat_message set is_draft = 0 where character_id = ? and at = ?')

  /** A restore may have brought the message back. */
  const isRemoved = (character: number, id: number) =>
    findRemoved.get(character, id) !== undefined && !history.find(character, id)

  function remove(character: number, id: number) {
    noteRemoved.run(character, id)
    history.remove(character, id)
  }

  /** For a message of a cleared chat. One that is taken back leaves its pictures, which may be sent again. */
  function removeWithPictures(character: number, id: number) {
    const message = history.find(character, id)
    for (const address of (message && extrasOf(message).images) ?? [])
      removePicture.run(character, /^\/api\/image\/uploaded\/([\w-]+)/.exec(address)?.[1] ?? '')
    remove(character, id)
  }

  /** False when the message was removed by another device. */
  function keep(character: number, { id, role, content, images, replyTo }: CopiedMessage): boolean {
    const there = history.find(character, id)
    const pictures = images?.length ? images : undefined
    if (isRemoved(character, id)) return false
    if (!there) add.run(character, id, role, content, moreOf({ images: pictures, replyTo }))
    else if (there.content !== content || extrasOf(there).images?.join() !== pictures?.join())
      history.rewrite(character, id, content, { ...extrasOf(there), images: pictures })
    if (there?.is_draft) markSeen.run(character, id)
    return true
  }

  /**
   * Puts the device's bubbles of a reply in the place of the service's own, unless another device has got these meanwhile:
   * then they stand, and the device's are refused.
   */
  function exchange(character: number, bubbles: CopiedMessage[], own: number[]) {
    const isSeen = (id: number) => {
      const row = history.find(character, id)
      return row ? !row.is_draft : isRemoved(character, id)
    }
    const isRepeated = bubbles.some(({ id }) => history.find(character, id))
    if (!isRepeated && own.some(isSeen)) return bubbles
    for (const id of own) remove(character, id) // A backup may hold them
    return bubbles.filter((bubble) => !keep(character, bubble))
  }

  return {
    isRemoved,
    /** For good: neither another device nor a restore brings the message back. */
    remove,
    /**
     * For a device that knows messages by their time only: it has a version of its own of what is said to it, under other
     * times, and hands that over when it opens the chat again.
     */
    holdBack(character: number, places: number[]) {
      for (const at of places) holdBack.run(character, at)
    },
    /** The place of a message that such a device means; `previous` is that of the message before it in the list. */
    placeOf(character: number, { role, ts }: Pick<CopiedMessage, 'role' | 'ts'>, previous?: number): number {
      const free = idFromTime(ts, previous)
      const there = placeOf.get(character, free, ts * 1000 + 999, role) as { at: number } | undefined
      return there?.at ?? free
    },
    /** The places of the messages of one millisecond. */
    placesAt(character: number, ts: number): number[] {
      const rows = placesIn.all(character, ts * 1000, ts * 1000 + 999) as { at: number }[]
      return rows.length ? rows.map(({ at }) => at) : [ts * 1000]
    },

    /** Oldest first. A device that has `nothing` also gets what is held back: the one that said it may be lost. */
    *pages(character: number, from = 0, hasNothing = false): Generator<CopiedMessage[]> {
      for (let next = from; ; ) {
        const mostHidden = hasNothing ? HELD_BACK : HELD_BACK - 1
        const rows = list.all(character, next, mostHidden) as unknown as StoredMessage[]
        const last = rows.at(-1)
        if (!last) return
        next = last.at + 1
        for (const { at, is_draft } of rows) if (is_draft === 1) markSeen.run(character, at)
        yield rows.map((row) => ({
          id: row.at,
          role: row.role,
          content: row.content,
          ts: Math.floor(row.at / 1000),
          images: extrasOf(row).images,
          replyTo: extrasOf(row).replyTo,
        }))
      }
    },

    /** Equal on both sides when they have the same messages before a place. */
    sumBefore: (character: number, id: number) => (sumBefore.get(character, id) as { sum: number }).sum,

    /** Takes a device's news, and gives the places of the messages that it must drop. Yields after each transaction. */
    *take(character: number, news: DeviceNews): Generator<void, number[]> {
      const refused: number[] = []
      const replies = new Map<string, CopiedMessage[]>()
      for (const message of news.messages) {
        const own = message.instead?.join()
        if (own) replies.set(own, [...(replies.get(own) ?? []), message])
      }
      // Before the removals, which may name the same rows
      for (const bubbles of replies.values())
        yield store.transaction(() => {
          const gone = exchange(character, bubbles, bubbles[0]?.instead ?? [])
          refused.push(...gone.map(({ id }) => id))
        })

      const others = news.messages.filter(({ instead }) => !instead?.length)
      for (let from = 0; from < others.length; from += PAGE)
        yield store.transaction(() => {
          for (const message of others.slice(from, from + PAGE))
            if (!keep(character, message)) refused.push(message.id)
        })

      // The device has told its own version of what lies between its messages
      const told = new Set(news.messages.map(({ id }) => id))
      const places = [...told, ...(news.removesReply ? news.removed : [])].sort((one, other) => one - other)
      const last = news.removesReply ? Number.MAX_SAFE_INTEGER : places.at(-1)
      yield store.transaction(() => {
        for (const { at } of heldBack.all(character, places[0] ?? 0, last ?? 0) as { at: number }[])
          if (!told.has(at)) history.remove(character, at) // Not for good: another device's words may be among them
      })

      for (let from = 0; from < news.removed.length; from += PAGE)
        yield store.transaction(() => {
          for (const id of news.removed.slice(from, from + PAGE)) remove(character, id)
        })
      for (let rows = nextCleared(); rows.length; rows = nextCleared())
        yield store.transaction(() => {
          for (const { at } of rows) removeWithPictures(character, at)
        })
      // What the character sent by itself stood in the chat, too
      if (news.cleared) blankSent.run(character, news.cleared)
      return refused

      function nextCleared() {
        return (news.cleared ? placesUpTo.all(character, news.cleared) : []) as { at: number }[]
      }
    },
  }
}
