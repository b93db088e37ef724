/*
 * Keeps messages to customer service together with their answers, and hands screenshots to the
 * shared file store under a purpose built from the message's id. A row starts without a reply;
 * answering it sets the reply and makes it unseen, and it counts as such until the account's
 * replies are marked seen.
 */
import { files, type NewFile } from '../files.ts'
import type { Store } from '../store.ts'

export interface StoredFeedback {
  id: number
  account_id: number
  type: string
  content: string
  contact: string
  reply: string | null
  created_at: number
}

type NewFeedback = Pick<StoredFeedback, 'type' | 'content' | 'contact'> & {
  screenshot?: Pick<NewFile, 'type' | 'bytes'>
}

const purposeOf = (id: number) => `feedback-${id}`

/** What users write to customer service, and its answers. */
export function feedback(store: Store) {
  const { db } = store
  const stored = store.use(files)
  const add = db.prepare(
    'insert into feedback (account_id, type, content, contact, created_at) values (?, ?, ?, ?, ?) returning id',
  )
  const ofAccount = db.prepare('select * from feedback where account_id = ? order by id desc limit 100')
  // The first parameter is a flag: 1 lets every row through, 0 leaves just those without a reply.
  const ofAll = db.prepare('select * from feedback where ? or reply is null order by id')
  // Answering again replaces the former reply and makes it unseen once more.
  const answer = db.prepare('update feedback set reply = ?, is_reply_seen = 0 where id = ?')
  // Shared by the count and the update, so that marking covers the same rows that were counted.
  const unseen = 'account_id = ? and reply is not null and not is_reply_seen'
  const countUnseen = db.prepare(`select count(*) as count from feedback where ${unseen}`)
  const markSeen = db.prepare(`update feedback set is_reply_seen = 1 where ${unseen}`)

  return {
    add: (account: number, { type, content, contact, screenshot }: NewFeedback, now: number) =>
      store.transaction(() => {
        // The row must come first, because the screenshot's purpose contains its id: row 7 gives
        // "feedback-7".
        const { id } = add.get(account, type, content, contact, now) as { id: number }
        if (screenshot) stored.add(account, { ...screenshot, purpose: purposeOf(id) }, now)
      }),
    /** Newest first. */
    of: (account: number) => ofAccount.all(account) as unknown as StoredFeedback[],
    /** For the operator, oldest first. */
    ofAllAccounts: (withAnswered: boolean) => ofAll.all(Number(withAnswered)) as unknown as StoredFeedback[],
    screenshotPath({ id, account_id }: StoredFeedback) {
      const [file] = stored.list(account_id, purposeOf(id))
      return file && stored.pathOf(account_id, file.id)
    },
    /** False when there is no such feedback. */
    answer: (id: number, reply: string) => answer.run(reply, id).changes === 1,
    countUnseen: (account: number) => (countUnseen.get(account) as { count: number }).count,
    markSeen: (account: number) => void markSeen.run(account),
  }
}
