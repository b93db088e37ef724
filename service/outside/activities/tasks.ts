/*
 * Takes submissions for task activities, with an optional screenshot, and pays those that need no
 * review. A screenshot goes through three calls: `/upload-url` opens an upload and returns its
 * key, a PUT to that address stores the picture, and `/participate` sends the key as `image`. The
 * upload row links them and ends when it is used or replaced. `approveSubmission` stands apart
 * from the routes, so a submission can also be approved outside them.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import * as v from 'valibot'
import { dailyLimitOf } from '../../../contract/play/activities.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { Refusal } from '../../guards/refusal.ts'
import { readBytes } from '../../guards/requestBody.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { type ActivityOf, activities } from '../../store/activities/activities.ts'
import { activitySubmissions, type StoredSubmission } from '../../store/activities/activitySubmissions.ts'
import { files } from '../../store/files.ts'
import { credits } from '../../store/money/credits.ts'
import type { Store } from '../../store/store.ts'
import { type ActivityEnv, activityBooks } from './books.ts'

const UPLOAD_LIFE_MS = 15 * 60_000

/**
 * A missing field becomes an empty string, so the checks further on need only test for emptiness.
 */
const text = (longest: number) => v.optional(trimmedUpTo(longest), '')
const UploadRequest = v.object({ activity_id: v.string() })
/**
 * `image` is the `object_key` from `/upload-url`, not a picture or its address.
 */
const Submission = v.object({
  text: text(500),
  image: text(100),
  platform: text(40),
  link: text(2000),
  metric_value: v.optional(v.pipe(v.number(), v.finite(), v.minValue(0)), 0),
})

/** Call it within a transaction. Pays `reward`, by default that of the platform or the task; false when already decided. */
export function approveSubmission(store: Store, submission: StoredSubmission, now: number, reward?: number) {
  const task = store.use(activities).find(submission.activity_id)
  if (task?.type !== 'task') return false
  const platform = task.task_config.platforms?.find(({ key }) => key === submission.platform)
  // `??` keeps a `reward` of 0 as a decision to pay nothing. Without one, a platform that pays 30
  // wins over a task reward of 10.
  const amount = reward ?? platform?.reward ?? task.reward
  // `approve` must come before the credits: it fails for a submission that is already decided,
  // which keeps it from being paid twice.
  if (!store.use(activitySubmissions).approve(submission.id, amount)) return false
  store.use(credits).give(submission.account_id, amount, { category: 'other', note: task.title }, now)
  return true
}

function checkComplete(
  { task_config: { platforms } }: ActivityOf<'task'>,
  sent: v.InferOutput<typeof Submission>,
) {
  // Without platforms, either a text or a screenshot will do. With them, a listed platform, a link
  // and a screenshot are all required.
  if (!platforms) {
    if (!sent.text && !sent.image) throw new Refusal(400, '请填写说明或上传截图')
    return
  }
  if (!platforms.some(({ key }) => key === sent.platform)) throw new Refusal(400, '请选择发布平台')
  if (!sent.link) throw new Refusal(400, '请填写内容链接')
  if (!sent.image) throw new Refusal(400, '请上传截图')
}

/** Task activities. Screenshots are kept among the account's own files, where no other user can reach them. */
export function tasks(service: Service) {
  const { store } = service
  const books = activityBooks(service)
  const submissions = store.use(activitySubmissions)
  const pay = paidWork(service)
  const countToday = (own: StoredSubmission[]) => own.filter(({ day }) => day === books.today()).length

  function takeScreenshot(account: number, key: string) {
    const upload = submissions.upload(key, service.now())
    // Covers an unknown or expired key, a key of another account, and an upload that was opened
    // but never filled.
    if (upload?.account_id !== account || !upload.screenshot) throw new Refusal(400, '截图已失效，请重新上传')
    // Closing the upload uses up the key, so one screenshot can't back two submissions. It also
    // keeps the next `/upload-url` from deleting a file that now belongs to a submission.
    submissions.closeUpload(account)
    return upload.screenshot
  }

  return (
    new Hono<ActivityEnv>()
      .post('/upload-url', loggedIn, async (c) => {
        const account = c.get('account')
        books.running((await checkedBody(c, UploadRequest)).activity_id, 'task')
        const key = randomUUID()
        store.transaction(() => {
          // An account has one open upload at a time. If the previous one was filled but never
          // submitted, nothing refers to its file any more, so it is removed.
          const unused = submissions.closeUpload(account)?.screenshot
          if (unused) store.use(files).remove(account, unused)
          submissions.openUpload(account, key, service.now() + UPLOAD_LIFE_MS)
        })
        // Turns `…/upload-url` into `…/upload/<key>`, which is the PUT route below. Renaming
        // either path breaks this.
        return c.json({ success: true, upload_url: c.req.path.replace(/-url$/, `/${key}`), object_key: key })
      })
      // Like a signed object-storage address: the key allows a single upload
      .put('/upload/:key', async (c) => {
        const openUpload = () => {
          const upload = submissions.upload(c.req.param('key'), service.now())
          if (!upload || upload.screenshot) throw new Refusal(403, '上传地址已失效')
          return upload
        }
        // Refuses a dead key before the body is read. The check is repeated after the read,
        // because during the `await` the key may expire or another request may fill it.
        openUpload()
        const bytes = await readBytes(c)
        const upload = openUpload()
        // The type is taken from the bytes themselves. An absent body gives no kind either, and
        // gets the same refusal.
        const kind = bytes && pictureKind(bytes)
        if (!kind) throw new Refusal(400, '只能上传图片')
        // Adding the file and noting it on the upload belong together: a file without that note
        // would never be found for removal.
        store.transaction(() => {
          const file = { purpose: 'task-screenshot', type: kind.type, bytes }
          submissions.fillUpload(
            c.req.param('key'),
            store.use(files).add(upload.account_id, file, service.now()),
          )
        })
        return c.json({ success: true })
      })
      .get('/:id/my-submission', loggedIn, (c) => {
        // `find` rather than `running`, so that an account can still see the outcome of its
        // submissions after the task has ended.
        const own = submissions.of(c.get('account'), books.find(c.req.param('id'), 'task').id)
        return c.json({
          success: true,
          submissions: own.map(({ platform, status, reward, reject_reason }) => ({
            platform,
            status,
            reward,
            reject_reason,
          })),
          today_count: countToday(own),
        })
      })
      .post('/:id/participate', loggedIn, async (c) => {
        const sent = await checkedBody(c, Submission)
        const account = c.get('account')
        const task = books.running(c.req.param('id'), 'task')
        checkComplete(task, sent)
        return pay.once(c, () => {
          const limit = dailyLimitOf({ daily_limit: task.task_config.daily_limit ?? 0 })
          // Counted inside `pay.once`, next to the insert, and over all platforms together. With a
          // limit of 2, two submissions today refuse the third.
          if (countToday(submissions.of(account, task.id)) >= limit)
            throw new Refusal(409, '今天的提交次数已用完')
          // The key is split off because the stored row holds the screenshot it leads to. An empty
          // key skips the upload and is stored as it is.
          const { image, ...fields } = sent
          const submission = submissions.add({
            ...fields,
            account_id: account,
            activity_id: task.id,
            screenshot: image && takeScreenshot(account, image),
            day: books.today(),
          })
          // Without review, the submission is approved and paid in the same step that adds it;
          // otherwise it stays undecided and nothing is paid yet.
          if (!task.need_review) approveSubmission(store, submission, service.now())
          books.join(account, task.id)
          return { success: true }
        })
      })
  )
}
