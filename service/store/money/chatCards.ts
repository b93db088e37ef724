import type { Store } from '../store.ts'

export interface StoredCard {
  id: number
  source: string
  /** What it was given for. After a restore, cards that two devices gave for the same occasion count once. */
  occasion: string
  /** How its length is shown; both kinds run by the clock from their activation. */
  unit: 'hours' | 'days'
  length_ms: number
  /** The kinds of chat that are free, joined by commas. */
  scopes: string
  /** The end of the shelf life; never before the end of a started card. */
  expires_at: number
  started_at: number | null
  is_end_told: number
}

export function chatCards({ db }: Store) {
  const add = db.prepare(
    `insert into chat_card (account_id, source, unit, length_ms, scopes, expires_at, occasion)
     values (:account, :source, :unit, :length_ms, :scopes, :expires_at, :occasion)`,
  )
  const all = db.prepare(
    'select * from chat_card where account_id = ? and not is_merged order by expires_at, id',
  )
  const running = db.prepare(
    `select * from chat_card where account_id = ?1 and not is_merged and expires_at > ?2 and started_at + length_ms > ?2
     order by started_at + length_ms desc`,
  )
  const start = db.prepare(
    'update chat_card set started_at = ?1, length_ms = ?2, expires_at = max(expires_at, ?1 + ?2) where id = ?3',
  )
  const markMerged = db.prepare('update chat_card set is_merged = 1 where id = ?')
  const markEnded = db.prepare(
    `update chat_card set is_end_told = 1
     where account_id = ? and not is_merged and not is_end_told and started_at + length_ms <= ? returning *`,
  )
  const cardsIn = (rows: unknown[]) => rows as StoredCard[]

  return {
    add: (account: number, card: Omit<StoredCard, 'id' | 'started_at' | 'is_end_told'>) =>
      void add.run({ account, ...card }),
    /** The one that expires first comes first. */
    all: (account: number) => cardsIn(all.all(account)),
    /** The one that runs longest comes first. */
    running: (account: number, now: number) => cardsIn(running.all(account, now)),
    start: (id: number, startedAt: number, lengthMs: number) => void start.run(startedAt, lengthMs, id),
    /** For a card whose time has gone into another one. */
    markMerged: (id: number) => void markMerged.run(id),
    /** The cards that have run out since this was last asked. */
    takeEnded: (account: number, now: number) => cardsIn(markEnded.all(account, now)),
  }
}
