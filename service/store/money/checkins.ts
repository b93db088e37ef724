import type { Store } from '../store.ts'

interface Checkin {
  /** The local date, as "2026-03-07". */
  day: string
  /** The length of the streak with this day. */
  streak: number
  reward: number
  is_repair: number
}

/** The days on which an account checked in, and those on which it claimed the newcomer gift. */
export function checkins({ db }: Store) {
  const select = 'select day, streak, reward, is_repair from checkin where account_id = ?'
  const latest = db.prepare(`${select} and day <= ? order by day desc limit 1`)
  const all = db.prepare(`${select} order by day`)
  const add = db.prepare(
    'insert into checkin (account_id, day, streak, reward, is_repair) values (?, ?, ?, ?, ?)',
  )
  const joinStreaks = db.prepare(`
    with days as (select day, julianday(day) - row_number() over (order by day) as run from checkin where account_id = ?1),
      streaks as (select day, row_number() over (partition by run order by day) as length from days)
    update checkin set streak = length from streaks where account_id = ?1 and checkin.day = streaks.day and streak < length`)
  const giftDays = db.prepare('select day from newcomer_claim where account_id = ?')
  const addGiftDay = db.prepare('insert into newcomer_claim (account_id, day) values (?, ?)')

  return {
    /** Days after `today` come from a clock that was set wrong; they count once their date has come. */
    latest: (account: number, today: string) => latest.get(account, today) as Checkin | undefined,
    /** Oldest first. */
    all: (account: number) => all.all(account) as unknown as Checkin[],
    add: (account: number, { day, streak, reward, is_repair }: Checkin) =>
      void add.run(account, day, streak, reward, is_repair),
    /** After a restore: a streak that began on one device goes on with the days of the other. */
    joinStreaks: (account: number) => void joinStreaks.run(account),
    giftDays: (account: number) => giftDays.all(account).map((row) => (row as { day: string }).day),
    addGiftDay: (account: number, day: string) => void addGiftDay.run(account, day),
  }
}
