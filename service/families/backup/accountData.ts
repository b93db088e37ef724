/*
 * Serves the routes that export, import, clear, reset, wipe or delete a whole account. An export
 * takes two requests: the client first leaves its local storage in a map in memory, then the
 * download joins it with the stored data. Import and the erasing routes pass through one shared
 * `inTurn` guard, while the exports don't. The erasing routes all end in `eraseAccount` and differ
 * in the kind they pass and in how they answer.
 */
import { type Context, Hono } from 'hono'
import { createMiddleware } from 'hono/factory'
import * as v from 'valibot'
import type { BackupSnapshot } from '../../../contract/account/backup.ts'
import { type AuthEnv, endLogin, loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedForm, formFile } from '../../guards/checkedBody.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { type AccountErasure, erasure } from '../../store/archive/erasure.ts'
import { localTime } from '../../store/localTime.ts'
import { logFailure } from '../../wrongSetting.ts'
import { streamOf } from '../sendFile.ts'
import { eraseAccount } from './accountErasure.ts'
import { restoreArchive, writeArchive } from './archive.ts'
import { oneAtATime } from './oneAtATime.ts'

const Upload = v.object({ file: formFile })
const Prepared = v.object({ localstorage: v.record(v.string(), v.string()) })
/**
 * Nothing but a literal `true` passes, so an empty or mistaken request erases nothing.
 */
const Confirmed = v.object({ confirm: v.literal(true) })

const PREPARED_MS = 10 * 60_000

/** Under /api/user/: an account's data as a whole. */
export function accountData(service: Service) {
  const { store, now } = service
  const inTurn = store.use(oneAtATime)
  // One snapshot for each account, where a newer one replaces the older. It lives in this process
  // alone, so a restart loses it, but a download leaves it in place and can be repeated.
  const prepared = new Map<number, BackupSnapshot>()
  const routes = new Hono<{ Variables: { account: number } }>()

  // The native side fetches the file by its address alone, so the client's own part comes first and waits for it
  routes.post('/export/prepare', loggedIn, async (c) => {
    const { localstorage } = await checkedBody(c, Prepared, { large: true })
    const account = c.get('account')
    prepared.set(account, localstorage)
    // The comparison keeps an old timer from removing a newer snapshot: prepared at minute 0 and
    // again at minute 6, the second one stays until minute 16. `unref` lets the process end
    // without waiting for the timer.
    setTimeout(() => prepared.get(account) === localstorage && prepared.delete(account), PREPARED_MS).unref()
    return c.json({ ok: true })
  })

  routes.get('/export/file', loggedIn, (c) => {
    const account = c.get('account')
    const name = `rerev_backup_${localTime(now()).replace(' ', '_').replaceAll(':', '')}.json`
    // Without a prepared snapshot, or after it has expired, the export still works, with an empty
    // client part.
    return c.body(streamOf(writeArchive(service, account, prepared.get(account) ?? {})), 200, {
      'content-type': 'application/json; charset=utf-8',
      'content-disposition': `attachment; filename="${name}"`,
      'cache-control': 'no-store',
    })
  })

  routes.post('/import', loggedIn, inTurn, async (c) => {
    const { file } = await checkedForm(c, Upload, { error: '请选择备份文件' })
    const { personas, messages, blocked, localstorage } = await restoreArchive(
      service,
      c.get('account'),
      file.bytes,
    )
    return c.json({ ok: true, personas, messages, blocked, localstorage }, 200, {
      'cache-control': 'no-store',
    })
  })

  /** One page reads a failure from `error`, another from `failed`. */
  async function erased(account: number, kind: AccountErasure, error: string, outcome = {}) {
    try {
      await eraseAccount(service, account, kind)
      return Response.json({ ok: true, failed: [], ...outcome })
    } catch (failure) {
      logFailure('An account could not be erased:', failure)
      return Response.json({ ok: false, error, failed: [{ error }] }, { status: 500 })
    }
  }

  routes.delete('/clear-all', loggedIn, inTurn, (c) => {
    // Has to be read before the erasure, which takes away the chats that it is drawn from.
    const cleared = store.use(erasure).talkedTo(c.get('account'))
    return erased(c.get('account'), 'clear', '清除失败，请重试', { cleared })
  })

  routes.delete('/reset', loggedIn, inTurn, (c) => erased(c.get('account'), 'reset', '重置失败，请重试'))

  routes.post('/wipe-local', loggedIn, inTurn, async (c) => {
    await checkedBody(c, Confirmed)
    // A failure isn't turned into a reply here, unlike in `erased`: it goes on to the app's error
    // handling.
    await eraseAccount(service, c.get('account'), 'wipe')
    return c.json({ ok: true, message: '本机数据已清除' })
  })

  function accountDeleted(c: Context) {
    endLogin(c, service, undefined)
    const reply = { ok: true, success: true, local_wipe: true, local_wipe_message: '' }
    return c.json(reply, 200, { 'cache-control': 'no-store' })
  }

  /** The first answer may have got lost, and with the account went the login that would ask again. */
  const answerAgain = createMiddleware<AuthEnv>(async (c, next) => {
    const owner = c.get('tokenAccount')
    // Goes on as usual if the token names no account or one that still exists. Only for an account
    // that is gone is the success repeated, without reading the body or erasing anything.
    if (owner === undefined || store.use(accounts).byId(owner)) return next()
    return accountDeleted(c)
  })

  // `answerAgain` must stand before `loggedIn`, or a repeated request would be asked for a login
  // that no longer exists.
  routes.post('/delete-account', answerAgain, loggedIn, inTurn, async (c) => {
    await checkedBody(c, Confirmed)
    // The login ends only after this has succeeded; if it throws, the user is still logged in and
    // can try again.
    await eraseAccount(service, c.get('account'), 'delete')
    return accountDeleted(c)
  })

  return routes
}
