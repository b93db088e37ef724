import type { Store } from '../store.ts'

interface IntroResult {
  score: number
  skipped: boolean
}

/** How the first meeting with each character went. */
export function intros({ db }: Store) {
  const read = db.prepare('select score, skipped from intro where character_id = ?')
  const write = db.prepare(`
    insert into intro (character_id, score, skipped, played_at) values (?1, ?2, ?3, ?4)
    on conflict do update set score = ?2, skipped = ?3, played_at = ?4 where not ?3`)

  return {
    of(character: number): IntroResult | undefined {
      const row = read.get(character) as { score: number; skipped: number } | undefined
      return row && { score: row.score, skipped: row.skipped === 1 }
    },
    /** The scene can be replayed; skipping a replay keeps the earlier result. */
    record(character: number, { score, skipped }: IntroResult, at: number) {
      write.run(character, score, skipped ? 1 : 0, at)
    },
  }
}
