/*
 * Runs the flows for cloud backup, backup password, local data and account deletion against a fake
 * service that answers each route as a test sets it. `open` mounts the backup and password
 * composables together, and `answering` plays the user who replies to their dialogs. The outcome
 * is then read from toasts, the `message` ref, the stored password, `localStorage` and the request
 * bodies. The tests share that storage, the dialogs and the page, so hooks put the password and
 * the page back around each of them. Several tests lose an answer on purpose, since a paid or
 * destructive request may have been carried out all the same.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { formatTime } from '../../kit/time.ts'
import { closePage, isLive, startTab } from '../../shell/app/liveTab.ts'
import { backupClient } from '../../shell/backup/backupClient.ts'
import { readBackupPassword, storeBackupPassword } from '../../shell/backup/backupPassword.ts'
import { entry, question, toasts } from '../../shell/notices/notices.ts'
import { globalFetchPatch } from '../../shell/requests/fetchGuard.ts'
import { isBlocked, setBlocked } from '../../shell/stores/blockedCharacters.ts'
import { type FakeRequest, fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable, wait } from '../../testing/mountScreen.ts'
import { deleteAccount } from '../security/deleteAccount.ts'
import { deletionTexts } from '../security/securityTexts.ts'
import { backupPasswordTexts, cloudBackupTexts } from './backupTexts.ts'
import { clearAllChats, exportAllData, resetAll } from './localData.ts'
import { useBackupPassword } from './useBackupPassword.ts'
import { useCloudBackup } from './useCloudBackup.ts'

// Password storage is shared by the tests, so a password saved in one would change which dialogs
// the next one meets. A test that needs a stored password sets it before it calls `open`.
beforeEach(() => storeBackupPassword(''))
// The reload that would open the page again never comes
afterEach(() => {
  closePage(false)
  document.documentElement.inert = false
})

/**
 * Both composables live in one component because the password flow writes to the backup flow's
 * `isEncrypted`, `lacksPassword` and `recovery`. `load` is not called here, so the plan begins as
 * a non-member's and the list of snapshots is empty.
 */
const open = () =>
  mountComposable(() => {
    const backup = useCloudBackup(cloudBackupTexts)
    return { backup, password: useBackupPassword(backup, backupPasswordTexts) }
  })

/** Answers the flow's dialogs in turn: a boolean for a question, else for a prompt. */
async function answering(flow: Promise<unknown>, ...answers: (boolean | string | null)[]) {
  for (const answer of answers) {
    // A flow may await requests between two dialogs, so each one is polled for. An answer too many
    // fails here, while a dialog without an answer leaves the flow pending at the last line and
    // the test runs into its timeout.
    await vi.waitFor(() => expect((typeof answer === 'boolean' ? question : entry).show).toBe(true))
    if (typeof answer === 'boolean') question.answer(answer)
    else entry.answer(answer)
  }
  await flow
}

test('the device never holds a password that the cloud does not know', async () => {
  const service = fakeService({
    'GET /api/backup/cloud-list': { success: true, items: [{ date: '20260105', key: 'k' }] },
    'POST /api/backup/encrypt-config': refused(500, { error: '云端出错' }),
    'POST /api/backup/change-password': refused(403, { error: '不正确' }),
    'POST /api/backup/cloud-save': { need_password: true, first_time: true },
  })
  const { state, toasts } = await open()
  const { backup, password } = state
  // `enable` puts the password into `field` before it asks the service. Although the switch fails,
  // both saves below therefore send lantern7 as the new password.
  await answering(password.switchEncryption(true), 'lantern7', 'lantern7')
  // Declining the prompt ends the save before any request is sent. These texts have no `cancelled`
  // toast, so it leaves no trace in the list of toasts either.
  await answering(password.save(), null)
  await answering(password.save(), 'wrong1')
  // The `true` accepts the paid backup. The password typed next has five characters and is turned
  // down before encryption is enabled or anything is saved with it.
  await answering(backup.backUp(), true, 'short')
  expect(toasts()).toEqual(['云端出错', '不正确'])
  expect(service.bodies('POST */change-password')).toEqual([{ old: 'wrong1', new: 'lantern7' }])
  expect([backup.message.value, backup.isEncrypted.value, await readBackupPassword()]).toEqual([
    '备份密码至少 6 位',
    false,
    '',
  ])
})

test('a password that another device has changed is asked for, not taken from this one', async () => {
  await storeBackupPassword('lantern7')
  const service = fakeService({
    'POST /api/backup/change-password': ({ body }) => {
      const { old } = body as { old: string }
      // The stored password is tried first, and `need_password` in its refusal is what makes the
      // flow ask for the current one. A refusal without that flag, like the 429 for lantern9, ends
      // the save with an error.
      if (old === 'lantern7') return refused(403, { need_password: true, error: '不正确' })
      return old === 'lantern8' ? { success: true } : refused(429, { error: '尝试次数过多' })
    },
  })
  const { password } = (await open()).state
  password.field.value = 'lantern9'
  await answering(password.save(), 'lantern9')
  // A failed change must leave the stored password alone, or the device would hold one that the
  // cloud never accepted.
  expect(await readBackupPassword()).toBe('lantern7')
  await answering(password.save(), 'lantern8')
  // Two requests for each save: lantern7 then lantern9 as the old password in the first, lantern7
  // then lantern8 in the second.
  expect(service.bodies('POST */change-password')).toHaveLength(4)
  expect(await readBackupPassword()).toBe('lantern9')
})

test('a service that refuses to change a password into itself leaves it as it is', async () => {
  await storeBackupPassword('lantern7')
  // The refusal has no `need_password`, and the stored password equals the new one. `changeTo`
  // takes that as proof that the cloud already knows it, so the error is passed over and the save
  // reported as done.
  fakeService({ 'POST /api/backup/change-password': refused(400, { error: '新密码与旧密码相同' }) })
  const { state, toasts } = await open()
  state.password.field.value = 'lantern7'
  await state.password.save()
  expect([toasts(), await readBackupPassword()]).toEqual([['备份密码已保存（仅存本机）'], 'lantern7'])
})

test('no password counts as saved while nobody can say whether the cloud has another', async () => {
  // With no stored password the flow has to learn from the list whether the cloud has a backup. A
  // failed list throws, so the save stops before it stores anything.
  fakeService({ 'GET /api/backup/cloud-list': refused(500, { error: '服务器错误' }) })
  const { state, toasts } = await open()
  state.password.field.value = 'lantern7'
  await state.password.save()
  expect([toasts(), await readBackupPassword()]).toEqual([['改密码失败'], ''])
})

test('another try after a lost answer is the same backup, and the next one is not', async () => {
  const service = fakeService({ 'POST /api/backup/cloud-save': offline })
  const { backup } = (await open()).state
  // The wait runs beside the flow and not after it, so that time passes while the save is still
  // dealing with lost answers.
  const tap = () => Promise.all([answering(backup.backUp(), true), wait(10_000)])
  await tap()
  const kept = localStorage.getItem('rerev_backup_attempt') // For a try after a restart
  service.answer({ 'POST /api/backup/cloud-save': { success: true } })
  await tap()
  await tap()
  // The first tap gets no answer, the second succeeds and the third is a new backup. All requests
  // but the last must carry the identifier kept in `localStorage`, which makes two different
  // identifiers in total.
  const attempts = service.bodies('POST */cloud-save').map((body) => (body as { attempt: string }).attempt)
  expect([new Set(attempts.slice(0, -1)), new Set(attempts).size]).toEqual([new Set([kept]), 2])
})

test('a first backup whose answer was lost may be paid and shows its recovery code', async () => {
  const recovery = 'AB23-CD45'
  fakeService({
    'POST /api/backup/cloud-save': ({ body }) =>
      body.password ? offline() : { need_password: true, first_time: true },
    'POST /api/backup/encrypt-config': { success: true, recovery },
    'GET /api/backup/encrypt-config': { success: true, enabled: true, recovery },
  })
  const { backup } = (await open()).state
  await Promise.all([answering(backup.backUp(), true, 'lantern7'), wait(20_000)])
  // The flow had no code at its start, so finding one after the failure counts as new. It is shown
  // even though the backup is reported as failed, because a backup that did arrive is locked with
  // it.
  expect(backup.message.value).toMatch(/^❌ 备份失败：.+可能已经付了/)
  expect(question).toMatchObject({ show: true, text: expect.stringContaining(recovery) })
  // `backUp` doesn't wait for this dialog, so it is still open when the flow has ended. Answering
  // it keeps it from reaching the next test.
  question.answer(true)
})

test('a changed password whose answer was lost is not said to be the old one', async () => {
  await storeBackupPassword('lantern7')
  // A lost answer leaves open which password the cloud now has. `save` shows the warning about
  // that as it is, where other failures go through `changeFailed`, whose text would suggest that
  // the old password still holds.
  fakeService({ 'POST /api/backup/change-password': offline })
  const { state, toasts } = await open()
  state.password.field.value = 'lantern9'
  const saving = state.password.save()
  for (let waited = 0; waited < 20_000 && toasts().length === 0; waited += 500) await wait(500)
  await saving
  expect(toasts()).toEqual([expect.stringContaining('新密码可能已经生效')])
})

test.each([
  ['is told as bought when the plan says so', { success: true, plan: 'member' }, '会员版已开通'],
  ['is told as perhaps paid when nobody can say', offline, /^开通失败：.+可能已经付了/],
])('a membership whose answer got lost %s', async (_, plan, told) => {
  // The purchase loses its answer in both rows, so the plan read afterwards decides. If that fails
  // too, the former plan is kept, `isMember` stays false and the toast warns that the payment may
  // have gone through.
  fakeService({ 'POST /api/backup/plan/upgrade': offline, 'GET /api/backup/plan': plan })
  const { state, toasts } = await open()
  const upgrade = answering(state.backup.upgrade(), true)
  // In steps, since a toast goes by itself
  for (let waited = 0; waited < 20_000 && toasts().length === 0; waited += 500) await wait(500)
  await upgrade
  expect(toasts()).toEqual([expect.stringMatching(told)])
})

test.each([
  ['begins at once with the password', 'lantern7', 'lantern7', '✅ 备份成功'],
  ['waits for the password where none is given', null, '', '已取消备份'],
])('the daily backup of a membership %s', async (_, typed, stored, message) => {
  fakeService({
    'POST /api/backup/plan/upgrade': { success: true },
    'GET /api/backup/plan': { success: true, plan: 'member' },
    'POST /api/backup/cloud-save': ({ body }) =>
      body.password ? { success: true } : { need_password: true, first_time: true },
  })
  const { backup } = (await open()).state
  // The one `true` confirms the purchase. A member's backup skips the question about its price, so
  // the next dialog is already the prompt for a password, which opens because the device has none
  // stored.
  await answering(backup.upgrade(), true, typed)
  expect([await readBackupPassword(), backup.message.value]).toEqual([stored, message])
  // The flag follows the stored password: reading the plan after the purchase sets it, and reading
  // it again after a successful backup clears it. A cancelled prompt leaves it set, and the daily
  // backup waiting.
  expect(backup.lacksPassword.value).toBe(!stored)
})

test('several backups of a day are told apart by their time', async () => {
  const items = [
    '20260105-001767619800000-9c1e',
    '20260105-001767578400000-9c1e',
    '20260104-001767490000000-9c1e',
  ]
  fakeService({
    'GET /api/backup/cloud-list': {
      success: true,
      items: items.map((key) => ({ date: key.slice(0, 8), key })),
    },
  })
  const { backup } = (await open()).state
  await backup.load()
  // Expected times go through the same formatter as the labels, so the test holds in any time
  // zone.
  const timeAt = (ms: number) => formatTime(ms, 'HH:mm:ss')
  // The first backup listed for a day takes the date as its value, and a further one of that day
  // needs its whole key. 20260104 has a single backup, so its label goes without a time.
  expect(backup.snapshotChoices.value.map(({ label, value }) => [label, value])).toEqual([
    ['最新', ''],
    [`01-05 ${timeAt(1767619800000)}`, '20260105'],
    [`01-05 ${timeAt(1767578400000)}`, items[1]],
    ['01-04', '20260104'],
  ])
})

test.each([
  [{ success: true, items: [] }, '云端暂无备份'],
  [refused(500, { error: '服务器错误' }), '❌ 服务器错误'],
])('a restore without a list of backups says why: %j', async (list, message) => {
  // Neither reply offers a backup, so `success` alone tells an empty cloud from a failed load.
  // Both end before a restore is requested.
  fakeService({ 'GET /api/backup/cloud-list': list })
  const { backup } = (await open()).state
  await answering(backup.restore(), true)
  expect(backup.message.value).toBe(message)
})

test('a paid backup that fails once its page has been left says so over the next one', async () => {
  await storeBackupPassword('lantern7')
  const held = heldAnswer()
  fakeService({ 'POST /api/backup/cloud-save': held.answer })
  const { state, screen, toasts } = await open()
  const backup = answering(state.backup.backUp(), true)
  // Gives the flow time to send the save before the page is left.
  await wait(100)
  screen.unmount()
  held.give({ success: false, error: '云端存储空间不足' })
  await backup
  // On a mounted page this error would only fill `message`. After the unmount nobody sees that, so
  // `tell` has it shown as a toast.
  expect(toasts()).toEqual(['❌ 云端存储空间不足'])
})

test('after a restore the device blocks the characters that the service blocks', async () => {
  vi.spyOn(location, 'reload').mockImplementation(() => {})
  // This character is blocked on the device but missing from the service's list. It has to end up
  // unblocked, which shows that the list replaces the local one and is not merged into it.
  setBlocked('阿舟', true)
  fakeService({
    'GET /api/backup/cloud-list': { success: true, items: [{ date: '20260105', key: 'k' }] },
    'POST /api/backup/cloud-restore': { success: true, blocked: ['顾砚'] },
    'POST /api/backup/reload-after-restore': { success: true },
  })
  await answering((await open()).state.backup.restore(), true)
  expect(['顾砚', '阿舟'].map(isBlocked)).toEqual([true, false])
})

test('from a restore to the reload, no open chat can write back what it held before, and nobody types in vain', async () => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  startTab()
  const remarks = { zq_remarks: '{"顾砚":"阿砚"}' }
  // Starts as a string so that the `null` expected below can only come from the handler. It proves
  // that the service was told to reload before the restored settings were written to the device.
  let storedBefore: string | null = ''
  fakeService({
    'GET /api/backup/cloud-list': { success: true, items: [{ date: '20260105', key: 'k' }] },
    'POST /api/backup/cloud-restore': { success: true, localstorage: remarks },
    'POST /api/backup/reload-after-restore': () => {
      storedBefore = localStorage.getItem('zq_remarks')
      return { success: true }
    },
  })
  await answering((await open()).state.backup.restore(), true)
  // Plays an open chat that saves its old state after the restore. The write must be dropped, or
  // it would overwrite the remarks just restored.
  deviceStorage.setText('zq_remarks', '{}')
  expect([storedBefore, localStorage.getItem('zq_remarks'), isLive()]).toEqual([
    null,
    remarks.zq_remarks,
    false,
  ])
  expect(document.documentElement.inert).toBe(true)

  // For the sake of unsaved text the browser lets its user refuse the reload
  await vi.waitFor(() => expect(reload).toHaveBeenCalled(), 3000)
  // Once the reload has failed to come, the page takes input again but stays barred from saving.
  // What it holds is older than the restored data, hence the one notice that nothing more can be
  // saved here.
  expect([document.documentElement.inert, isLive()]).toEqual([false, false])
  const told = toasts.value.filter(({ text }) => text.includes('这里不能再保存'))
  expect(told).toHaveLength(1)
})

/** Stores a value under each key, and gives the keys that are still there. */
function store(...keys: string[]) {
  for (const key of keys) localStorage.setItem(key, '[1]')
  return () => keys.filter((key) => localStorage.getItem(key) !== null)
}

test('the chats that are only on the device leave it when the service has cleared its own', async () => {
  const chats = ['rerev_private_chat_a', 'rerev_unsent_b', 'rerev_music_chat', 'plaza_trial_msgs_v1_r']
  const left = store('wx_zq_groups', ...chats)
  const service = fakeService({
    'DELETE /api/user/clear-all': { ok: false, failed: [{ error: '磁盘已满' }] },
  })
  // The reply has no `error` of its own, so the text comes from the first entry in `failed`. The
  // device's chats go only after the service has succeeded, so a refusal leaves all of them in
  // place.
  expect((await clearAllChats()).text).toBe('❌ 磁盘已满')
  expect(left()).toEqual(['wx_zq_groups', ...chats])
  service.answer({ 'DELETE /api/user/clear-all': { ok: true, cleared: 2 } })
  expect((await clearAllChats()).text).toBe('✅ 已清除 2 个角色的聊天记录')
  // Group chats exist only on the device and are not part of this clearing; `resetAll` is what
  // removes them.
  expect(left()).toEqual(['wx_zq_groups'])
})

test.each([
  ['clearing the chats', 'DELETE /api/user/clear-all', clearAllChats],
  ['a backup', 'POST /api/backup/cloud-save', () => backupClient.save('lantern7')],
  ['an export', 'POST /api/user/export/prepare', () => exportAllData('')],
])('after a lost answer %s also takes what was said since', async (_, route, tap) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const given = new Set<string | null>()
  // Stands for what the service has yet to deal with. Only a request with a new key brings it to
  // 0.
  let left = 1
  vi.stubGlobal('AndroidBridge', { downloadFile: () => {} })
  fakeService({
    [route]: ({ headers }: FakeRequest) => {
      const key = headers.get('Idempotency-Key')
      if (!given.has(key)) left = 0 // A repeat is answered, and not carried out
      given.add(key)
      // Repeats within the first tap share its key and stay without an answer. Success comes with
      // a second key, so a tap that used the old one again would leave `left` at 2.
      return given.size > 1 ? { success: true } : offline()
    },
  })
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  // `backupClient.save` may reject when no answer comes, while the other two actions return a
  // failed outcome. The catch lets all three rows go on to the second tap.
  await Promise.all([Promise.resolve(tap()).catch(() => {}), wait(10_000)])
  left = 2
  await tap()
  expect(left).toBe(0)
})

test('a reset takes every chat and what is known of characters off the device, once the service has done its part', async () => {
  vi.useFakeTimers() // Else it would close the page during a later test
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(location, 'reload').mockImplementation(() => {})
  const records = [
    'rerev_private_chat_a',
    'wx_zq_groups',
    'rerev_favorites_v1',
    'zq_remarks',
    'zq_blocked_a',
    'st_unsent_1',
    'rerev_open_request_story-book',
  ]
  // The album matches none of the beginnings that a reset removes, so it shows that the reset
  // doesn't simply empty the storage.
  const left = store('rerev_album_v1', ...records)
  const service = fakeService({ 'DELETE /api/user/reset': { ok: false, error: '磁盘已满' } })
  await resetAll()
  expect(left()).toEqual(['rerev_album_v1', ...records])
  // A reply that can't be read is neither a success nor a refusal. The service may have done its
  // part, so the text says that the data may be gone.
  service.answer({ 'DELETE /api/user/reset': new Response('cut off') })
  expect((await resetAll()).text).toContain('可能已经清除')
  service.answer({ 'DELETE /api/user/reset': { ok: true } })
  await resetAll()
  expect(left()).toEqual(['rerev_album_v1'])
})

test.each([
  [404, 1, '✅ 已开始下载到「下载」目录'], // A service that asks for nothing writes the file all the same
  [413, 0, '❌ 文件过大'],
])("an export whose part of the device's is answered with %i", async (status, files, text) => {
  const downloadFile = vi.fn<(path: string, name: string) => void>()
  vi.stubGlobal('AndroidBridge', { downloadFile })
  fakeService({ 'POST /api/user/export/prepare': refused(status, { error: '文件过大' }) })
  // Only a 404 is passed over when the device's part is sent. A 413 is thrown on before the bridge
  // is reached, so no download starts and the service's reason is shown.
  expect((await exportAllData('')).text).toBe(text)
  expect(downloadFile).toHaveBeenCalledTimes(files)
})

test.each([
  [{}, '注销失败，请联系客服', '1'],
  [{ ok: true }, '账号已注销', null],
  [{ ok: true, local_wipe: false }, '账号已注销，但本机数据清除失败：文件被占用', null],
])('a deletion answered with %j', async (reply, toast, left) => {
  localStorage.setItem('rerev_sound', '1')
  vi.spyOn(location, 'reload').mockImplementation(() => {})
  // A reply without `ok` counts as a failure and keeps the device's records. The error of the
  // local wipe is told only where `local_wipe` is false, and the browser's own records are gone
  // even then.
  fakeService({
    'POST /api/user/delete-account': reply,
    'POST /api/user/wipe-local': { error: '文件被占用' },
  })
  const { toasts } = await open()
  await answering(deleteAccount(deletionTexts), true, true)
  await wait(2700)
  expect([toasts(), localStorage.getItem('rerev_sound')]).toEqual([[toast], left])
})

test.each([
  ['wipes the device once the service is back, when the account is gone', false, null],
  ['changes nothing when the account is still there', true, '1'],
])('a deletion without an answer %s', async (_, logged_in, left) => {
  localStorage.setItem('rerev_sound', '1')
  vi.spyOn(location, 'reload').mockImplementation(() => {})
  const service = fakeService({ 'POST /api/user/delete-account': offline, 'GET /api/server/status': offline })
  await open()
  const deletion = answering(deleteAccount(deletionTexts), true, true)
  await wait(20_000)
  // Deleting would succeed now, yet the second row expects the record to stay. What counts is
  // therefore whether the status still shows the account as logged in.
  service.answer({ 'POST /api/user/delete-account': { ok: true }, 'GET /api/server/status': { logged_in } })
  await Promise.all([deletion, wait(10_000)])
  expect(localStorage.getItem('rerev_sound')).toBe(left)
})
