import { createHmac } from 'node:crypto'
import { secrets } from '../secrets.ts'
import type { Store } from '../store.ts'
import type { NewAccount } from './accounts.ts'

interface Claims {
  columns: string[]
  /** Which of them still count on the day `?2`. */
  lasting: string
  /** What the other columns hold in the next account. */
  blank?: Record<string, string>
}

/** What may be claimed only once, for ever or on one day, by table. */
const claimTables: Record<string, Claims> = {
  newcomer_claim: { columns: ['day'], lasting: 'true' },
  checkin: { columns: ['day', 'streak', 'reward', 'is_repair'], lasting: 'day >= ?2' },
  activity_claim: { columns: ['subject', 'day', 'count'], lasting: 'day >= ?2' },
  activity_submission: {
    columns: ['activity_id', 'day', 'status', 'reward'],
    lasting: "day >= ?2 and status != 'pending'",
    blank: { text: "''", screenshot: "''", platform: "''", link: "''", metric_value: '0' },
  },
}

/** The numbers and addresses that have had an account, so that deleting it and registering again earns nothing. */
export function knownContacts(store: Store) {
  const { db } = store
  const add = db.prepare('insert into known_contact values (?) on conflict do nothing')
  const tables = Object.entries(claimTables).map(([name, { columns, lasting, blank = {} }]) => ({
    keep: db.prepare(
      `insert or ignore into former_claim
       select ?3, '${name}', json_array(${columns.join()}) from ${name} where account_id = ?1 and ${lasting}`,
    ),
    giveBack: db.prepare(
      `insert or ignore into ${name} (${['account_id', ...columns, ...Object.keys(blank)].join()})
       select ${['?1', ...columns.map((_, place) => `claim ->> ${place}`), ...Object.values(blank)].join()} from former_claim
       where digest = ?2 and source = '${name}'`,
    ),
  }))

  function digestsOf({ phone, email }: NewAccount) {
    const key = store.use(secrets).of('known contacts')
    return [phone ?? [], email ?? []]
      .flat()
      .map((contact) => createHmac('sha256', key).update(contact).digest('base64url'))
  }

  return {
    /** For an account that has just been opened. False when its number or address had one before, whose claims it gets. */
    meet(account: number, contacts: NewAccount) {
      const known = digestsOf(contacts).filter((digest) => add.run(digest).changes === 0)
      for (const digest of known) for (const { giveBack } of tables) giveBack.run(account, digest)
      return known.length === 0
    },
    /** For an account that is about to be deleted. */
    remember(account: number, contacts: NewAccount, today: string) {
      for (const digest of digestsOf(contacts)) {
        add.run(digest)
        for (const { keep } of tables) keep.run(account, today, digest)
      }
    },
  }
}
