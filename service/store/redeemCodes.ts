import { createHash } from 'node:crypto'
import type { Store } from './store.ts'
import { typedCode } from './typedCodes.ts'

const digestOf = (code: string) => createHash('sha256').update(code).digest('hex')

export function redeemCodes({ db }: Store) {
  const add = db.prepare('insert into redeem_code (digest, credits) values (?, ?)')
  const find = db.prepare('select 1 from redeem_code where digest = ?')
  const spend = db.prepare(
    'update redeem_code set used_at = ? where digest = ? and used_at is null returning credits',
  )

  return {
    /** A new code; it can't be read from the store again. */
    make(credits: number) {
      const code = typedCode(12)
      add.run(digestOf(code), credits)
      return code
    },
    exists: (code: string) => find.get(digestOf(code)) !== undefined,
    /** Marks the code as used and gives what it is worth; undefined when it was used before. */
    spend: (code: string, now: number) =>
      (spend.get(now, digestOf(code)) as { credits: number } | undefined)?.credits,
  }
}
