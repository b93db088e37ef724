import { inviteRewards, newcomerGift } from '../../../contract/money/credits.ts'
import { localDay } from '../localTime.ts'
import type { Store } from '../store.ts'

type Currency = 'credits' | 'stars'

export const starterGift = { note: '新用户礼包', credits: 500, stars: 300 }
export const INVITEE_NOTE = '受邀注册奖励'
export const NEWCOMER_NOTE = '新人福利'

/** The most that one person gets of these, on however many devices. */
const lifetimeLimits: Record<Currency, Record<string, number>> = {
  credits: {
    [starterGift.note]: starterGift.credits,
    [INVITEE_NOTE]: inviteRewards.invitee,
    [NEWCOMER_NOTE]: newcomerGift.credits * newcomerGift.claims,
  },
  stars: { [starterGift.note]: starterGift.stars },
}

/** Tracks free income. A new data folder grants it again, so a restore must know how much of it there was. */
export function gifts({ db }: Store) {
  const add = db.prepare(
    `insert into gift values (?, ?, ?, ?, ?) on conflict do update set amount = amount + excluded.amount`,
  )
  const bySubject = db.prepare(
    'select subject, total(amount) as sum from gift where account_id = ? and currency = ? group by subject',
  )
  const welcomed = db.prepare('select 1 from gift where account_id = ? and subject = ?')
  return {
    /** False for somebody who had an account before. */
    isNewcomer: (account: number) => welcomed.get(account, starterGift.note) !== undefined,
    /** Numbers in a note, such as the length of a streak, differ between devices and don't make it another gift. */
    add: (account: number, currency: Currency, amount: number, note: string, now: number) =>
      void add.run(account, currency, note.replace(/\d+/g, ''), localDay(now), amount),
    total: (account: number, currency: Currency) =>
      (bySubject.all(account, currency) as { subject: string; sum: number }[]).reduce(
        (total, { subject, sum }) => total + Math.min(sum, lifetimeLimits[currency][subject] ?? sum),
        0,
      ),
  }
}
