/*
 * Gathers the message counts of an account's skill characters and adds them up, together with what
 * the account has spent since midnight. The totals come from the same rows that are listed, so
 * they agree with the list.
 */
import { sumOfRows, type UsageStats } from '../../../contract/account/usageStats.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { messageCounts } from '../../store/chats/messageCounts.ts'
import { credits } from '../../store/money/credits.ts'
import { dayStart } from '../../time.ts'

/** Skill characters only: the client keeps the private chats with agents, and adds those itself. */
export function usageStats({ store, now }: Service, account: number): UsageStats {
  const midnight = dayStart(now())
  const rows = store
    .use(characters)
    .list(account)
    .filter(({ kind }) => kind === 'skill')
    .map(({ id, key, name }) => ({ slug: key, name, ...store.use(messageCounts).of(id, midnight) }))
  // toSorted leaves `rows` as it is and puts the character with the most messages first.
  return {
    per_skill: rows.toSorted((one, other) => other.all - one.all),
    total_msgs: sumOfRows(rows, 'total'),
    total_all: sumOfRows(rows, 'all'),
    user_all: sumOfRows(rows, 'user_all'),
    total_skills: rows.length,
    today_credits: store.use(credits).spentSince(account, midnight),
  }
}
