/*
 * Keeps a channel for an account and kind, with its settings, message counters and a short log of
 * events. A channel counts as bound while it has an address: the lookups by account and by
 * character pass over the others, so clearing the address unbinds it without losing the row.
 * Settings go through `change`, whereas the counters are only raised by one or reset together with
 * the log.
 */
import type { ChannelKind, WechatChannelEvent } from '../../../contract/account/channels.ts'
import type { Store } from '../store.ts'

/**
 * How many events `note` leaves in each channel's log.
 */
const KEPT_EVENTS = 20

export interface Channel {
  id: number
  account_id: number
  kind: ChannelKind
  character_id: number | null
  address: string | null
  /** The login that bound it; null when that has run out, or wasn't kept. */
  login_id: string | null
  peer: string
  is_lapsed: number
  is_paused: number
  splits: number | null
  speaks: number | null
  received: number
  sent: number
  exchanged_at: number
  forwarded_at: number
  last_error: string
}

export type NewChannelEvent = Pick<WechatChannelEvent, 'kind' | 'ok'> &
  Partial<Pick<WechatChannelEvent, 'reason' | 'who' | 'detail'>>

/**
 * Each name becomes part of an SQL statement below. `received` and `sent` are left out because
 * they are changed by increments.
 */
const changeable = [
  'character_id',
  'address',
  'login_id',
  'peer',
  'is_lapsed',
  'is_paused',
  'splits',
  'speaks',
  'exchanged_at',
  'forwarded_at',
  'last_error',
] as const

export function channels(store: Store) {
  const { db } = store
  const find = db.prepare('select * from channel where account_id = ? and kind = ?')
  const create = db.prepare('insert into channel (account_id, kind) values (?, ?) returning *')
  const at = db.prepare('select * from channel where address = ?')
  const ofAccount = db.prepare('select * from channel where account_id = ? and address is not null')
  const ofCharacter = db.prepare('select * from channel where character_id = ? and address is not null')
  // One statement per column, prepared up front, so that `change` can set any subset without
  // building SQL.
  const setters = changeable.map(
    (column) => [column, db.prepare(`update channel set ${column} = ? where id = ?`)] as const,
  )
  const count = db.prepare('update channel set received = received + ?, sent = sent + ? where id = ?')
  const resetCounts = db.prepare('update channel set received = 0, sent = 0, exchanged_at = 0 where id = ?')
  const addEvent = db.prepare(`
    insert into channel_event (channel_id, kind, is_ok, reason, who, detail, at) values (?, ?, ?, ?, ?, ?, ?)`)
  // A limit of -1 means no limit in SQLite, so everything after the newest rows that the offset
  // skips is deleted. With an offset of 20, the oldest of 21 events goes; with 0, all go.
  const trimEvents = db.prepare(`
    delete from channel_event where id in
      (select id from channel_event where channel_id = ? order by id desc limit -1 offset ?)`)
  // `at` is in milliseconds and `ts` in whole seconds.
  const events = db.prepare(`
    select kind, is_ok as ok, reason, who, detail, at / 1000 as ts
    from channel_event where channel_id = ? order by id desc`)

  return {
    /** Made on first use. */
    of: (account: number, kind: ChannelKind) =>
      (find.get(account, kind) ?? create.get(account, kind)) as unknown as Channel,
    boundAt: (address: string) => at.get(address) as Channel | undefined,
    boundBy: (account: number) => ofAccount.all(account) as unknown as Channel[],
    boundTo: (character: number) => ofCharacter.all(character) as unknown as Channel[],
    change: (id: number, fields: Partial<Pick<Channel, (typeof changeable)[number]>>) =>
      store.transaction(() => {
        for (const [column, setter] of setters) {
          const value = fields[column]
          // Null is a value to write, as when an address is cleared; only undefined leaves a
          // column alone.
          if (value !== undefined) setter.run(value, id)
        }
      }),
    countReceived: (id: number) => void count.run(1, 0, id),
    countSent: (id: number) => void count.run(0, 1, id),
    note: (id: number, { kind, ok, reason = '', who = '', detail = '' }: NewChannelEvent, now: number) =>
      store.transaction(() => {
        addEvent.run(id, kind, Number(ok), reason, who, detail, now)
        // Trimmed after the insert, so that the new event counts among those kept.
        trimEvents.run(id, KEPT_EVENTS)
      }),
    /** Newest first. */
    events: (id: number) =>
      (events.all(id) as unknown as WechatChannelEvent[]).map((event) => ({
        ...event,
        ok: Boolean(event.ok),
      })),
    clearHistory: (id: number) =>
      store.transaction(() => {
        resetCounts.run(id)
        trimEvents.run(id, 0)
      }),
  }
}
