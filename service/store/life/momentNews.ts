import type { Store } from '../store.ts'

/** Whether there is something in the moments feed that the user hasn't seen. */
export function momentNews({ db }: Store) {
  const note = db.prepare(
    `insert into moment_news (account_id, at) values (?, ?)
    on conflict (account_id) do update set at = max(at, excluded.at)`,
  )
  const read = db.prepare('select 1 from moment_news where account_id = ? and at > ?')
  return {
    /** Somebody other than the user posted, liked or commented. */
    note: (account: number, at: number) => void note.run(account, at),
    isSince: (account: number, since: number) => read.get(account, since) !== undefined,
  }
}
