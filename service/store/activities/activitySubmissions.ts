/*
 * Takes a task's submission from upload to decision. A screenshot's upload is opened under a key
 * with an expiry, looked up by that key, filled once the file has arrived and finally closed,
 * which hands it back. The submission itself is a separate row that waits as pending until it is
 * approved or rejected.
 */
import type { TaskSubmission } from '../../../contract/play/activities.ts'
import type { Store } from '../store.ts'

interface NewSubmission {
  account_id: number
  activity_id: string
  text: string
  screenshot: string
  platform: string
  link: string
  metric_value: number
  day: string
}

export type StoredSubmission = NewSubmission & TaskSubmission & { id: number }

interface Upload {
  account_id: number
  /** The file, once it has arrived. */
  screenshot: string | null
}

/** What users hand in for a task, and the uploads of their screenshots. */
export function activitySubmissions({ db }: Store) {
  // Returns the whole row, so the caller also gets the id and the columns that the table fills in
  // itself.
  const add = db.prepare(
    `insert into activity_submission (account_id, activity_id, text, screenshot, platform, link, metric_value, day)
     values (:account_id, :activity_id, :text, :screenshot, :platform, :link, :metric_value, :day) returning *`,
  )
  const own = db.prepare(
    'select * from activity_submission where account_id = ? and activity_id = ? order by id desc',
  )
  const pending = db.prepare("select * from activity_submission where status = 'pending' order by id")
  // The status is tested in the update itself, so a second decision changes no row and a reward
  // can't be set twice.
  const decide = db.prepare(
    "update activity_submission set status = ?, reward = ?, reject_reason = ? where id = ? and status = 'pending'",
  )
  const openUpload = db.prepare(
    'insert into activity_upload (account_id, object_key, expires_at) values (?, ?, ?)',
  )
  // An upload is no longer found from the very moment it expires.
  const upload = db.prepare('select * from activity_upload where object_key = ? and expires_at > ?')
  const fillUpload = db.prepare('update activity_upload set screenshot = ? where object_key = ?')
  // Reads and deletes in one step, so the same upload can't be collected again. Its screenshot is
  // null when no file has arrived.
  const closeUpload = db.prepare('delete from activity_upload where account_id = ? returning *')

  return {
    add: (submission: NewSubmission) => add.get({ ...submission }) as unknown as StoredSubmission,
    /** The newest first. */
    of: (account: number, activity: string) => own.all(account, activity) as unknown as StoredSubmission[],
    pending: () => pending.all() as unknown as StoredSubmission[],
    /** Both are false when the submission was decided before. */
    approve: (id: number, reward: number) => decide.run('approved', reward, '', id).changes === 1,
    // Rejecting stores a reward of 0 and the reason; approving stores an empty reason.
    reject: (id: number, reason: string) => decide.run('rejected', 0, reason, id).changes === 1,
    openUpload: (account: number, key: string, expiresAt: number) =>
      void openUpload.run(account, key, expiresAt),
    upload: (key: string, now: number) => upload.get(key, now) as Upload | undefined,
    fillUpload: (key: string, screenshot: string) => void fillUpload.run(screenshot, key),
    closeUpload: (account: number) => closeUpload.get(account) as Upload | undefined,
  }
}
