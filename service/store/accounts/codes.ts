import { createHmac, randomInt, timingSafeEqual } from 'node:crypto'
import { DAY_MS, MINUTE_MS } from '../../time.ts'
import { secrets } from '../secrets.ts'
import type { Store } from '../store.ts'

const life = 5 * MINUTE_MS
const pause = MINUTE_MS
const mostADay = 10
const mostWrongTries = 5

type CodeState = 'fresh' | 'checked' | 'spent'

interface Row {
  id: number
  digest: string
  wrong_tries: number
  state: CodeState
}

/** Codes sent to a phone number or an e-mail address; only the newest of each counts, for five minutes. */
export function codes(store: Store) {
  const { db } = store
  const key = store.use(secrets).of('codes')
  const digest = (target: string, code: string) =>
    createHmac('sha256', key).update(`${target} ${code}`).digest('hex')

  const clear = db.prepare('delete from code where sent_at not between ? and ?')
  const sent = db.prepare('select count(*) as count, max(sent_at) as last from code where target = ?')
  const add = db.prepare('insert into code (target, digest, sent_at) values (?, ?, ?)')
  const newest = db.prepare('select * from code where target = ? and sent_at > ? order by id desc limit 1')
  const setState = db.prepare('update code set state = ? where id = ?')
  const countWrong = db.prepare('update code set wrong_tries = wrong_tries + 1 where id = ?')

  return {
    /** A new code for this target; undefined while the last one is too young, or after too many in a day. */
    make(target: string, now: number) {
      // Codes dated in the future come from a clock that was set back
      clear.run(now - DAY_MS, now)
      const { count, last } = sent.get(target) as { count: number; last: number | null }
      if (count >= mostADay || (last !== null && now - last < pause)) return undefined
      const code = String(randomInt(1_000_000)).padStart(6, '0')
      add.run(target, digest(target, code), now)
      return code
    },
    /**
     * True for the right code in one of the accepted states, which then moves on to `next`. The same code comes twice
     * when a registration first checks the number and then registers it.
     */
    take(target: string, code: string, now: number, accepted: readonly CodeState[], next: CodeState) {
      const row = newest.get(target, now - life) as Row | undefined
      if (!row || row.wrong_tries >= mostWrongTries || !accepted.includes(row.state)) return false
      if (!timingSafeEqual(Buffer.from(row.digest), Buffer.from(digest(target, code)))) {
        countWrong.run(row.id)
        return false
      }
      setState.run(next, row.id)
      return true
    },
  }
}
