/*
 * Serves a catalogue of characters that accounts publish for one another, as a set of HTTP routes
 * behind one login check. A handler checks its input, finds the role through the shared access
 * rules, and only then changes the store, the credits or the stored files. Publishing takes
 * several requests: the client asks for an upload address per file, and then posts the role's
 * texts, which starts the review. Refusals are thrown as errors with a status, except where the
 * client needs a price or a balance to go on, which is answered as JSON.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { type RoleFileName, roleFileTypes, roleFolder } from '../../../contract/characters/plaza.ts'
import type { PriceChange } from '../../../contract/money/moneyReplies.ts'
import { authorShare } from '../../../contract/money/prices.ts'
import { assertAdult } from '../../guards/adults.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery, wholeNumber } from '../../guards/checkedBody.ts'
import { rateLimit } from '../../guards/limits.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { withdrawals } from '../../store/archive/withdrawals.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { HOUR_MS } from '../../time.ts'
import { roleAccess } from './access.ts'
import { CreatorToken, LONGEST_GREETING, Publication, publishing, RoleId } from './publishing.ts'
import { reviewByWords } from './review.ts'
import { roleFiles } from './roleFiles.ts'

const UPLOADS_AN_HOUR = 120

/**
 * An absent word becomes an empty string, so the handlers test for emptiness alone.
 */
const Word = v.optional(v.pipe(v.string(), v.trim()), '')
const ListQuery = v.object({
  page: wholeNumber(1, 1, 100_000),
  page_size: wholeNumber(20, 1, 100),
  sort: Word,
  q: Word,
  creator_user_id: Word,
  creator: Word,
})
/**
 * The file name must be one of the contract's known names, because it becomes the last part of a
 * storage key.
 */
const UploadRequest = v.object({
  id: RoleId,
  filename: v.picklist(Object.keys(roleFileTypes) as RoleFileName[]),
  content_type: v.string(),
  creator_token: CreatorToken,
})
const Deletion = v.object({ creator_token: CreatorToken })
/** The price that the user has seen. */
const Download = v.optional(v.object({ price: v.optional(v.number()) }), {})
const Report = v.object({ reason: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(300)) })
const Greeting = v.object({
  id: RoleId,
  greeting: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(LONGEST_GREETING)),
})

/** The catalogue of published characters. */
export function plaza(service: Service) {
  const { store, now } = service
  const roles = store.use(plazaRoles)
  const access = roleAccess(service)
  const files = roleFiles(service)
  const publish = publishing(service)
  const pay = paidWork(service)
  const uploads = rateLimit(service, UPLOADS_AN_HOUR, HOUR_MS)
  // Clears up what no request will: uploads that were never published, and files whose role is
  // gone.
  scheduler(service).every('plaza files', HOUR_MS, async (moment) => files.sweep(moment))

  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  routes.get('/list', (c) => {
    const { page, page_size, sort, q, creator_user_id, creator } = checkedQuery(c, ListQuery)
    // Author ids are strings in the query and the catalogue, while the session holds a number.
    const own = String(c.get('account'))
    // A client that doesn't know its user id still gets its own works, and never a namesake's
    const author = creator_user_id || (sort === 'mine' ? own : '')
    // An unknown sort falls back to 'hot'. Unlisted works appear only when an account asks for its
    // own: if account 5 sends sort 'mine' with creator_user_id 7, author is '7' and withUnlisted
    // is false. Pages start at 1, so page 3 of 20 begins at offset 40.
    const items = roles.list({
      order: sort === 'new' || sort === 'mine' ? 'new' : 'hot',
      search: q,
      author,
      creatorName: creator,
      withUnlisted: sort === 'mine' && author === own,
      limit: page_size,
      offset: (page - 1) * page_size,
    })
    return c.json({ status: 'ok', items })
  })

  routes.post('/download/:id', async (c) => {
    const seen = await checkedBody(c, Download)
    const account = c.get('account')
    const role = access.visibleRole(c.req.param('id'), account)
    const { name, price } = role.listing
    // Comes before the price check, so an author or an earlier buyer is neither charged, asked to
    // confirm a new price, nor counted again.
    if (role.account === account || roles.hasDownloaded(account, role.id))
      return c.json({ success: true, already_owned: true, charged: 0, download_count: role.downloads })

    // Only a rise needs a new confirmation. Having seen 10 when the price is now 20 gives a 409
    // with the new price; having seen 20 when it is now 10 goes through at 10. A client that names
    // no price is charged the current one.
    if (seen.price !== undefined && price > seen.price) {
      const error = `作者把价格改成了 ${price} 积分，请重新确认`
      return c.json({ success: false, error, price } satisfies PriceChange, 409)
    }
    const label = { category: 'other', role: name } as const
    const whenShort = ({ error, credits }: { error: string; credits: number }) =>
      c.json({ success: false, error, need_credits: price, credits }, 402)
    return pay.purchase(c, { ...label, price, note: '下载广场角色', whenShort }, () => {
      roles.addDownload(account, role.id)
      // A free role earns nothing, and a role without an account has nobody to pay.
      if (price > 0 && role.account !== null)
        pay.give(role.account, authorShare(price), { ...label, note: '广场角色收入' })
      // The role was read before this download was added, hence the one on top.
      return { success: true, already_owned: false, charged: price, download_count: role.downloads + 1 }
    })
  })

  routes.post('/upload-url', async (c) => {
    const { id, filename, content_type, creator_token } = await checkedBody(c, UploadRequest)
    const account = c.get('account')
    // The upload address is made for the type that belongs to the file name, so a differing type
    // is refused before an address is given out.
    if (content_type !== roleFileTypes[filename]) throw new Refusal(400, '不支持这种文件')
    // Called for its refusal alone. It stands before the count, so an attempt on somebody else's
    // role uses up none of the hourly uploads.
    access.writableRole(id, account, creator_token)
    if (uploads.isReached(String(account))) throw new Refusal(429, '上传太频繁，请稍后再试')
    uploads.count(String(account))
    const upload_url = files.uploadAddress(account, id, filename)
    return c.json({ status: 'ok', upload_url, object_key: `${roleFolder(id)}/${filename}` }, 200, {
      'cache-control': 'no-store',
    })
  })

  routes.post('/upload', async (c) => {
    assertAdult(service, c.get('account'), 'publishRole')
    const answer = await publish(c.get('account'), await checkedBody(c, Publication))
    // The answer can carry the creator token, which must not stay in a cache.
    return c.json(answer, 200, { 'cache-control': 'no-store' })
  })

  routes.post('/delete/:id', async (c) => {
    const { creator_token } = await checkedBody(c, Deletion)
    const id = c.req.param('id')
    // The lookup comes first because the access check is also used for ids that aren't published
    // yet; here such an id has to end in the 404.
    const role = roles.has(id) && access.writableRole(id, c.get('account'), creator_token)
    if (!role) throw new Refusal(404, '角色不存在或已下架')
    // The record goes before the files. If removing the files fails, the hourly sweep finds a
    // folder without a role and removes it.
    roles.remove(role.id)
    // Noted under the role's own account. Publishing the same id again takes the note back.
    if (role.account !== null) store.use(withdrawals).note(role.account, id)
    files.remove(id)
    return c.json({ success: true })
  })

  routes.post('/report/:id', async (c) => {
    const { reason } = await checkedBody(c, Report)
    const account = c.get('account')
    roles.report(account, access.visibleRole(c.req.param('id'), account).id, reason, now())
    return c.json({ status: 'ok', success: true })
  })

  routes.post('/greeting-update', async (c) => {
    const { id, greeting } = await checkedBody(c, Greeting)
    const role = access.visibleRole(id, c.get('account'))
    // Judged by the word lists without a model. A 'pending' result is refused as well, since a
    // greeting on its own has no state in which it could wait for a person.
    if (reviewByWords(greeting).status !== 'approved') throw new Refusal(400, '开场白未通过审核')
    if (!roles.fillGreeting(role.id, greeting)) throw new Refusal(409, '这个角色已经有开场白了')
    return c.json({ success: true })
  })
  return routes
}
