import type { UsageStatsRow } from '../../../contract/account/usageStats.ts'
import type { Store } from '../store.ts'

type Counts = Omit<UsageStatsRow, 'slug' | 'name'>

export function messageCounts({ db }: Store) {
  const count = db.prepare(`
    select total(at >= ?2) as total, total(at >= ?2 and role = 'user') as user, count(*) as "all",
      total(role = 'user') as user_all
    from chat_message where character_id = ?1 and not is_seeded`)
  const markSeeded = db.prepare('update chat_message set is_seeded = 1 where character_id = ?')

  return {
    /** The messages of a conversation since `midnight` and of all time. */
    of: (character: number, midnight: number) => count.get(character, midnight * 1000) as unknown as Counts,
    /** Marks the messages so far as sample data, which isn't counted. */
    markSeeded: (character: number) => void markSeeded.run(character),
  }
}
