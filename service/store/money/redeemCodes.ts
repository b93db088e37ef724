import { sha256Hex } from '../../digest.ts'
import type { Store } from '../store.ts'
import { typedCode } from './typedCodes.ts'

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
      add.run(sha256Hex(code), credits)
      return code
    },
    exists: (code: string) => find.get(sha256Hex(code)) !== undefined,
    /** Marks the code as used and gives what it is worth; undefined when it was used before. */
    spend: (code: string, now: number) =>
      (spend.get(now, sha256Hex(code)) as { credits: number } | undefined)?.credits,
  }
}
