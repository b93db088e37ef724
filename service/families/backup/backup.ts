/*
 * Serves the cloud backup requests of an account: membership, recovery code, list, save, restore
 * and change of password. A handler takes the account from the login, opens its cloud folder and
 * needs the data key before it writes or reads an archive: tryUnlock gets it from the keyring, and
 * createKey makes one when there is no keyring yet. A recovery code is kept in two forms: the key
 * derived from it waits in the plan until the first save, while the readable code stays in a map
 * of this process for a short time. The handlers that change keys or move archives all pass
 * through inTurn.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { type BackupPlan, DEVICE_KEY, SHORTEST_BACKUP_PASSWORD } from '../../../contract/account/backup.ts'
import { backupPrices } from '../../../contract/money/prices.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery } from '../../guards/checkedBody.ts'
import { guessLimit } from '../../guards/limits.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import { type BackupCloud, backupCloud } from '../../outside/backupCloud.ts'
import type { Service } from '../../service.ts'
import { backupPlans } from '../../store/archive/backupPlans.ts'
import { idempotentResponses } from '../../store/idempotentResponses.ts'
import { localDay } from '../../store/localTime.ts'
import { backupsAlong, listBackups, restoreBackup, saveBackup } from './cloudBackups.ts'
import { newRecoveryCode, recoveryKey } from './encryption.ts'
import { hasKeyring, lockForRecovery, newBackupKey, unlock, writeKeyring } from './keyring.ts'
import { oneAtATime } from './oneAtATime.ts'

/**
 * A missing secret becomes an empty string, so a handler can ask for it with needPassword instead
 * of rejecting the whole body.
 */
const Secret = v.optional(textUpTo(128), '')
const Save = v.object({
  password: Secret,
  localstorage: v.optional(v.record(v.string(), v.string()), {}),
  /** Stays the same until the client has an answer, while the password and the data may change. */
  attempt: v.optional(textUpTo(64), ''),
})
const Restore = v.object({ password: Secret, date: v.nullish(v.string()), key: v.nullish(v.string()) })
const Change = v.object({ old: Secret, new: Secret })
const Encryption = v.object({ enabled: v.literal(true) })

/** A new recovery code can be read again for this long. It is only ever held in memory. */
const CODE_SHOWN_MS = 10 * 60_000
/**
 * The 6 is written out here, while the checks compare with SHORTEST_BACKUP_PASSWORD, so both must
 * change together.
 */
const TOO_SHORT = '备份密码至少6位'
const WRONG_SECRET = '备份密码或恢复码不正确'
/** `no-store` also keeps the response out of the stored idempotent responses. */
const secretAnswer = { 'cache-control': 'no-store' }

/** Not status 401, which would end the login. */
const needPassword = (error: string, isFirst = false) => ({
  success: false,
  need_password: true,
  first_time: isFirst,
  error,
})

/** /api/backup/: the plan, the keys and the encrypted backups. */
export function backup(service: Service) {
  const { store, now } = service
  const plans = store.use(backupPlans)
  const inTurn = store.use(oneAtATime)
  const pay = paidWork(service)
  const guesses = guessLimit(service)
  const answers = store.use(idempotentResponses)
  const shownCodes = new Map<number, { code: string; until: number }>()
  const routes = new Hono<{ Variables: { account: number } }>()

  // Compares the time itself, so the answer doesn't depend on whether the timer in show has
  // already run.
  const shownCode = (account: number) => {
    const shown = shownCodes.get(account)
    return shown && shown.until > now() ? shown.code : undefined
  }

  function show(account: number, code: string) {
    const entry = { code, until: now() + CODE_SHOWN_MS }
    shownCodes.set(account, entry)
    // Compares the entry and not just the account, since a newer code may have replaced it. With
    // codes issued at minute 0 and minute 4, the timer at minute 10 leaves the second one, which
    // lasts until minute 14. Without unref the timer would keep the process from ending.
    setTimeout(() => shownCodes.get(account) === entry && shownCodes.delete(account), CODE_SHOWN_MS).unref()
    return code
  }

  // An empty secret gives undefined without using up a guess. The limit is counted per account, so
  // saving, restoring and changing the password share it.
  const tryUnlock = async (account: number, cloud: BackupCloud, secret: string) =>
    secret ? guesses.attempt(String(account), () => unlock(cloud, secret)) : undefined

  /** The recovery code is issued before the service learns the password, which first comes with a backup. */
  async function createKey(account: number, cloud: BackupCloud, password: string) {
    const pending = plans.of(account).pending_recovery_key
    // A code issued through /encrypt-config has left its key in the plan. Without one, a new code
    // is made here and can be read through the same route while it is shown.
    const codeKey = pending ? Buffer.from(pending, 'hex') : recoveryKey(show(account, newRecoveryCode()))
    const key = newBackupKey()
    // The keyring is written before the pending key is cleared. If the write fails, the next
    // attempt still locks with the code that the user has already noted down.
    await writeKeyring(cloud, key, password, await lockForRecovery(key, codeKey))
    plans.change(account, { pending_recovery_key: null })
    return key
  }

  routes.get('/plan', loggedIn, (c) => {
    const { device } = checkedQuery(c, v.object({ device: v.optional(textUpTo(64)) }))
    const account = c.get('account')
    const { is_member, saved_day } = plans.of(account)
    const plan: BackupPlan = {
      plan: is_member ? 'member' : 'free',
      member_until: null,
      next_manual_date: null,
      last_auto_date: saved_day,
      auto_due: Boolean(is_member) && !plans.isSaved(account, localDay(now()), device),
      manual_allowed: true,
    }
    return c.json({ success: true, ...plan })
  })

  routes.post('/plan/upgrade', loggedIn, (c) => {
    const account = c.get('account')
    // A member who asks again is told of success and is not charged a second time.
    if (plans.of(account).is_member) return c.json({ success: true })
    return pay.purchase(c, { price: backupPrices.member, category: 'other', note: '云备份会员版' }, () => {
      plans.change(account, { is_member: 1 })
      return { success: true }
    })
  })

  routes.get('/encrypt-config', loggedIn, async (c) => {
    const account = c.get('account')
    // A pending key already counts as enabled, which also spares the look into the cloud.
    const enabled =
      Boolean(plans.of(account).pending_recovery_key) || (await hasKeyring(backupCloud(service, account)))
    return c.json({ success: true, enabled, recovery: shownCode(account) ?? '' }, 200, secretAnswer)
  })

  routes.post('/encrypt-config', loggedIn, inTurn, async (c) => {
    await checkedBody(c, Encryption, { error: '云备份始终加密，不能关闭' })
    const account = c.get('account')
    // The pending key is only used when createKey writes a first keyring. With a keyring in the
    // cloud, a code issued here would open nothing.
    if (await hasKeyring(backupCloud(service, account)))
      throw new Refusal(409, '云端已有加密备份，请使用原来的备份密码')
    const recovery = newRecoveryCode()
    // Asking again before the first backup overwrites this key as well as the shown code, so only
    // the latest code will work.
    plans.change(account, { pending_recovery_key: recoveryKey(recovery).toString('hex') })
    return c.json({ success: true, recovery: show(account, recovery) }, 200, secretAnswer)
  })

  routes.get('/cloud-list', loggedIn, async (c) => {
    const items = await listBackups(backupCloud(service, c.get('account')))
    // The list runs from newest to oldest. When it is empty, latest is undefined and is left out
    // of the JSON.
    return c.json({ success: true, items, latest: items[0] })
  })

  routes.post('/cloud-save', loggedIn, inTurn, async (c) => {
    const { password, localstorage, attempt } = await checkedBody(c, Save, { large: true })
    const account = c.get('account')
    const cloud = backupCloud(service, account)
    const isFirst = !(await hasKeyring(cloud))
    // The length matters only while the password is being set. Later a short one simply fails to
    // unlock.
    if (isFirst && password.length < SHORTEST_BACKUP_PASSWORD)
      return c.json(needPassword(password ? TOO_SHORT : '首次云备份请设置备份密码', true))
    const unlocked = isFirst ? undefined : await tryUnlock(account, cloud, password)
    if (!isFirst && !unlocked) return c.json(needPassword(password ? WRONG_SECRET : '请输入备份密码或恢复码'))

    const price = plans.of(account).is_member ? 0 : backupPrices.manual
    // The account is part of the name, so equal attempts of two accounts don't meet.
    const paidAttempt = `backup ${account} ${attempt}`
    // A repeated attempt is saved again but costs nothing, even if its data or password differ. An
    // empty attempt never matches, so clients that send none pay each time.
    const isPaid = attempt !== '' && answers.find(paidAttempt, now()) !== undefined
    return pay.json(
      c,
      { price: isPaid ? 0 : price, category: 'other', note: '云备份' },
      async () =>
        saveBackup(
          service,
          account,
          cloud,
          unlocked?.key ?? (await createKey(account, cloud, password)),
          localstorage,
        ),
      () => {
        // The plan is read again because the account may have become a member while the backup was
        // being written.
        if (plans.of(account).is_member)
          plans.noteSaved(account, localDay(now()), localstorage[DEVICE_KEY] ?? '')
        // Only the presence of this entry is ever checked, so its body stays empty. It is added
        // after the backup is saved, so a failed save leaves no free attempt behind.
        if (attempt)
          answers.add(paidAttempt, account, { status: 200, headers: '[]', body: Buffer.of() }, now())
        // This is the price under the plan, also for a repeated attempt that was itself charged 0.
        return { success: true, deducted: price }
      },
    )
  })

  routes.post('/cloud-restore', loggedIn, inTurn, async (c) => {
    const { password, date, key } = await checkedBody(c, Restore)
    const account = c.get('account')
    const cloud = backupCloud(service, account)
    const backups = await listBackups(cloud)
    // A key outranks a date. A date alone finds the latest backup of that day, and neither finds
    // the newest of all.
    const chosen = backups.find((item) => (key ? item.key === key : !date || item.date === date))
    if (!chosen) throw new Refusal(404, date || key ? '没有找到这份备份' : '云端暂无备份')
    const unlocked = await tryUnlock(account, cloud, password)
    if (!unlocked)
      return c.json(needPassword(password ? WRONG_SECRET : '该备份已加密，请输入备份密码或恢复码'))
    // Naming a date counts as choosing, even if it leads to the newest backup. Naming a key counts
    // as choosing unless it is that of the newest.
    const isNewest = key ? chosen === backups[0] : !date
    const occasion = isNewest ? 'newest' : 'chosen'
    const outcome = await restoreBackup(service, account, cloud, unlocked.key, chosen.key, occasion)
    const sum = { restored: outcome.restored, merged: outcome.merged, messages: outcome.messages }
    let { localstorage, blocked } = outcome
    // Afterwards, so that the newest settings and switches count. A damaged one must not undo what is restored
    for (const { key: name } of isNewest ? await backupsAlong(cloud, unlocked.key, backups) : []) {
      // A failure is logged and becomes undefined, so the loop goes on with the next backup.
      const more = await restoreBackup(service, account, cloud, unlocked.key, name, 'along').catch(
        console.error,
      )
      if (!more) continue
      sum.restored += more.restored
      sum.merged += more.merged
      sum.messages += more.messages
      // What is already there wins: with { a: 1 } from the newest and { a: 0, b: 2 } from this
      // one, the result is { a: 1, b: 2 }.
      localstorage = { ...more.localstorage, ...localstorage }
      blocked = more.blocked
    }
    return c.json({ success: true, ...outcome, ...sum, localstorage, blocked }, 200, secretAnswer)
  })

  routes.post('/change-password', loggedIn, inTurn, async (c) => {
    const body = await checkedBody(c, Change)
    if (body.new.length < SHORTEST_BACKUP_PASSWORD) throw new Refusal(400, TOO_SHORT)
    const account = c.get('account')
    const cloud = backupCloud(service, account)
    // Until the first backup only the device knows a password
    if (!(await hasKeyring(cloud))) return c.json({ success: true })
    const unlocked = await tryUnlock(account, cloud, body.old)
    if (!unlocked) {
      // Another device has changed the password, and this one is only told the new one; or the answer was lost
      const isChanged = body.new !== body.old && (await tryUnlock(account, cloud, body.new))
      if (isChanged) return c.json({ success: true, new_recovery: shownCode(account) }, 200, secretAnswer)
      return c.json(needPassword(WRONG_SECRET), 403)
    }
    const { key, recoveryLock } = unlocked
    // A recovery code that has been used is replaced
    const code = newRecoveryCode()
    // The data key stays the same and only its locks are renewed, so existing backups can still be
    // opened. An existing recoveryLock is carried over, and the code made above is then dropped
    // unseen.
    await writeKeyring(cloud, key, body.new, recoveryLock ?? (await lockForRecovery(key, recoveryKey(code))))
    // The new code is shown only after the keyring is written, so nobody notes down a code that
    // was never put to use.
    return c.json(
      { success: true, new_recovery: recoveryLock ? undefined : show(account, code) },
      200,
      secretAnswer,
    )
  })

  // Every request reads the store, so no cache is left to refresh
  routes.post('/reload-after-restore', loggedIn, (c) => c.json({ success: true }))

  return routes
}
