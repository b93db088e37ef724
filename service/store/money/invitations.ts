/*
 * Gives each account one invite code, finds the account behind a code, and keeps the list of those
 * who were invited. A code is stored when it is first asked for, so `ownerOf` knows it only after
 * `codeOf` has run for that account.
 */
import type { Store } from '../store.ts'
import { typedCode } from './typedCodes.ts'

interface Invitation {
  /** Masked, as "138****0000". */
  invitee: string
  created_at: number
}

export function invitations({ db }: Store) {
  const codeOf = db.prepare('select code from invite_code where account_id = ?')
  const ownerOf = db.prepare('select account_id from invite_code where code = ?')
  const addCode = db.prepare(
    'insert into invite_code (account_id, code) values (?, ?) on conflict do nothing',
  )
  const add = db.prepare('insert into invitation (account_id, invitee, created_at) values (?, ?, ?)')
  const list = db.prepare('select invitee, created_at from invitation where account_id = ? order by id desc')

  return {
    /** Made at the first call. */
    codeOf(account: number): string {
      // An insert that meets a conflict does nothing, so the next pass reads again and, if there
      // is still no row, tries a new random code.
      for (;;) {
        const row = codeOf.get(account) as { code: string } | undefined
        if (row) return row.code
        addCode.run(account, typedCode(6))
      }
    },
    ownerOf: (code: string) => (ownerOf.get(code) as { account_id: number } | undefined)?.account_id,
    add: (inviter: number, invitee: string, now: number) => void add.run(inviter, invitee, now),
    /** Newest first. */
    list: (inviter: number) => list.all(inviter) as unknown as Invitation[],
  }
}
