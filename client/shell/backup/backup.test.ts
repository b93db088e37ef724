/*
 * Checks what merging a snapshot into the local storage keeps and adds, how the backup password is
 * kept, and what entering a session or running the daily backup sends and shows. The merging tests
 * seed `localStorage`, import, and compare what is stored afterwards. The session and daily backup
 * tests take their answers from a fake service and read the toasts. The daily backup holds its
 * failure count in its module, so successive runs in a test build on each other.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DEVICE_KEY, OTHERS_KEY } from '../../../contract/account/backup.ts'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { entry, question } from '../notices/notices.ts'
import { userStore } from '../stores/userStore.ts'
import { logIn } from '../testLogin.ts'
import { runAutoBackup } from './autoBackup.ts'
import { readBackupPassword, storeBackupPassword } from './backupPassword.ts'
import steps from './sessionSteps.ts'
import { exportLocalSettings, importLocalSettings } from './snapshot.ts'

const session = { username: '纸鸢', phone: '13800000001', token: 't', isRestored: false }
/**
 * Both fields are needed: any other plan, or a false `auto_due`, ends the daily backup before it
 * saves.
 */
const due = { 'GET /api/backup/plan': { success: true, plan: 'member', auto_due: true } }

beforeEach(async () => {
  localStorage.clear()
  logIn()
  await storeBackupPassword('')
  Object.assign(userStore, { loggedIn: true, phone: session.phone })
  // Vitest runs a function returned from `beforeEach` after the test, which here logs the shared
  // store out again.
  return () => void Object.assign(userStore, { loggedIn: false, phone: '' })
})

test('local values win over a snapshot, except empty chats, and no login travels', () => {
  const local = { wx_zq_groups: '[]', rerev_favorites_v1: '[]', rerev_private_chat_a: '[1]' }
  for (const [key, text] of Object.entries(local)) localStorage.setItem(key, text)
  const snapshot = {
    wx_zq_groups: '[2]',
    rerev_favorites_v1: '[2]',
    rerev_private_chat_a: '[2]',
    theme_customTheme: '{}',
  }
  // The two keys written are the groups, whose list is empty here, and the theme, which is missing
  // here. The favourites keep their empty list, because not every kind of record treats empty as
  // never filled.
  expect(importLocalSettings({ ...snapshot, zq_refresh: 'x' })).toBe(2)
  expect(exportLocalSettings()).toEqual({ ...local, wx_zq_groups: '[2]', theme_customTheme: '{}' })
  // Overwriting takes all four permitted keys of the snapshot. `zq_refresh` is neither written nor
  // counted, even then.
  expect(importLocalSettings({ ...snapshot, zq_refresh: 'x' }, { overwrite: true })).toBe(4)
  expect(localStorage.getItem('zq_refresh')).toBeNull()
})

test('the groups of all backed-up devices are restored together', () => {
  const groupsOf = (id: string) => JSON.stringify([{ id, messages: [] }])
  localStorage.setItem('wx_zq_groups', groupsOf('here'))
  const others = ['phone', 'tablet'].map((id) => ({ wx_zq_groups: groupsOf(id), zq_refresh: 'x' }))
  // The snapshots of other devices are imported one by one after the main one, each onto what the
  // last has left. That gives the order expected below: here, laptop, phone, tablet.
  importLocalSettings({ wx_zq_groups: groupsOf('laptop'), [OTHERS_KEY]: JSON.stringify(others) })
  const restored = JSON.parse(localStorage.getItem('wx_zq_groups') ?? '') as { id: string }[]
  expect(restored.map(({ id }) => id)).toEqual(['here', 'laptop', 'phone', 'tablet'])
  expect(localStorage.getItem('zq_refresh')).toBeNull()
})

test('notes and photos of the desk are restored with their widgets, and only with them', () => {
  const desk = (...ids: string[]) => JSON.stringify({ blocks: ids.map((id) => ({ id, type: 'widget' })) })
  // The desk stands last on purpose: a widget's key is written only if the stored desk has its
  // block, so the import has to move the desk ahead of the note and the photo.
  const snapshot = {
    'rerev_note_v1_widget:note:a': '买橘子',
    'rerev_widget_photo_widget:photo:b': 'data:,',
    rerev_countdown_date: '2026-03-01',
    rerev_launcher_v1: desk('widget:note:a', 'widget:photo:b'),
  }
  importLocalSettings(snapshot)
  expect(exportLocalSettings()).toEqual(snapshot)

  localStorage.clear()
  const here = { 'rerev_note_v1_widget:note:a': '', rerev_launcher_v1: desk('widget:note:a') }
  for (const [key, text] of Object.entries(here)) localStorage.setItem(key, text)
  // The desk of this device wins and has no `widget:photo:b`, so the photo is left out. The note
  // here stays as it is, and the countdown date, which needs no block, is added.
  importLocalSettings(snapshot)
  expect(exportLocalSettings()).toEqual({ ...here, rerev_countdown_date: '2026-03-01' })
})

/**
 * Minutes are counted from one fixed time, so they alone decide the order of messages, and equal
 * arguments give messages that count as the same one.
 */
const said = (text: string, minute: number, more = {}) => ({
  type: 'user',
  text,
  timestamp: 1.7e12 + minute * 60_000,
  ...more,
})

// Each row holds the key, the device's value, the backup's value and the expected union. A pet
// counts as cared for when `affinity` and `affinitySnapshot` add up to more than 0, so 0 + 60
// keeps the device's dead pet, while a bare 0 gives way to the backup's. In the group row the
// quote pointed at place 0, 一; once 零 is put before it, the index must become 1.
test.each([
  ['rerev_pet_fragments', 3, 90, 90],
  ['rerev_pet_fragments', 90, 3, 90],
  ['rerev_pet_unlocked', { mao: true }, { mao: true, chai: true }, { mao: true, chai: true }],
  ['rerev_pet_v2', { affinity: 0 }, { affinity: 60 }, { affinity: 60, openCharges: {} }],
  [
    'rerev_pet_v2',
    { affinity: 0, affinitySnapshot: 60, alive: false },
    { affinity: 60 },
    { affinity: 0, affinitySnapshot: 60, alive: false },
  ],
  ['rerev_album_v1', [{ id: 'a' }], [{ id: 'b' }, { id: 'a' }], [{ id: 'a' }, { id: 'b' }]],
  [
    'rerev_my_voices',
    { slots: [{ id: 'v1' }], unlocked: 1 },
    { slots: [{ id: 'v2' }], unlocked: 2 },
    { slots: [{ id: 'v1' }, { id: 'v2' }], unlocked: 2 },
  ],
  [
    'wx_zq_groups',
    [
      {
        id: 'g1',
        name: '新名字',
        messages: [said('一', 1), said('三', 3, { replyTo: { msgIndex: 0 } })],
      },
      { id: 'g2' },
    ],
    [{ id: 'g1', name: '旧名字', messages: [said('零', 0), said('一', 1), said('二', 2)] }, { id: 'g3' }],
    [
      {
        id: 'g1',
        name: '新名字',
        messages: [said('零', 0), said('一', 1), said('二', 2), said('三', 3, { replyTo: { msgIndex: 1 } })],
      },
      { id: 'g2' },
      { id: 'g3' },
    ],
  ],
])('%s of the device and of the backup are united, once', (key, here, backedUp, both) => {
  localStorage.setItem(key, JSON.stringify(here))
  // The second round imports the same backup onto the united value and must change nothing, or
  // each restore would double messages and items.
  for (const _ of [1, 2]) {
    importLocalSettings({ [key]: JSON.stringify(backedUp) })
    expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual(both)
  }
})

test("a device's own backup brings back a cleared group chat, but no message deleted from one since", () => {
  const groupOf = (...messages: object[]) => JSON.stringify([{ id: 'g1', messages }])
  const all = [said('零', 0), said('一', 1), said('二', 2), said('三', 3)]
  const backedUp = groupOf(...all)
  const restoredFrom = (device: string, here: string) => {
    localStorage.setItem('wx_zq_groups', here)
    importLocalSettings({ [DEVICE_KEY]: device, wx_zq_groups: backedUp })
    return localStorage.getItem('wx_zq_groups')
  }
  localStorage.setItem(DEVICE_KEY, 'phone')
  const left = groupOf(said('一', 1), said('三', 3))
  // The backup's last message, 三, is still here, so the chat wasn't cleared, and 零 and 二 count as
  // deleted on this device.
  expect(restoredFrom('phone', left)).toBe(left)
  // Another device's backup says nothing about deletions here, so both missing messages return.
  expect(restoredFrom('tablet', left)).toBe(backedUp)
  // None of the backup's messages is left, and all of them are older than 四, the first one here.
  // That reads as a cleared chat, so they come back in front of it. Only the messages are
  // compared, since the group also gains a `backSince`.
  const [cleared] = JSON.parse(restoredFrom('phone', groupOf(said('四', 4))) ?? '') as { messages: unknown }[]
  expect(cleared?.messages).toEqual([...all, said('四', 4)])
})

test.each([undefined, '[]', '[{"id":"g2","messages":[]}]'])(
  'a deleted group chat comes back whole, also when an older backup of the device is restored first (left: %s)',
  (left) => {
    const all = [said('零', 0), said('一', 1), said('二', 2)]
    const restoreUpTo = (end: number) => {
      const wx_zq_groups = JSON.stringify([{ id: 'g1', messages: all.slice(0, end) }])
      importLocalSettings({ [DEVICE_KEY]: 'phone', wx_zq_groups })
      const groups = JSON.parse(localStorage.getItem('wx_zq_groups') ?? '') as {
        id: string
        messages: unknown
      }[]
      return groups.find(({ id }) => id === 'g1')?.messages
    }
    // The same name in storage and snapshot makes these the device's own backups, for which
    // missing messages could count as deleted.
    localStorage.setItem(DEVICE_KEY, 'phone')
    if (left) localStorage.setItem('wx_zq_groups', left)
    // The first restore brings 零 and stamps the group with `backSince`. With three messages, 一 and
    // 二 are later than 零 but earlier than the stamp, so they are added instead of being taken for
    // deleted. With two, the backup's last message, 一, is already here, and the longer list stays.
    expect([1, 3, 2].map(restoreUpTo)).toEqual([all.slice(0, 1), all, all])
  },
)

test('the backup password outlives a new account name, and never lies in the plain storage', async () => {
  const rename = (name: string) =>
    localStorage.setItem('zq_server_username', JSON.stringify({ data: name, ts: 1 }))
  rename('纸鸢')
  await storeBackupPassword('lantern7')
  // The key made from the old name is no longer looked up, so the password has to be found under
  // the phone number.
  rename('改名了')
  expect(await readBackupPassword()).toBe('lantern7')
  expect(Object.values(localStorage).join()).not.toContain('lantern7')
})

test.each([
  { isWanted: false, saves: 1, reloads: 0 },
  { isWanted: true, saves: 0, reloads: 1 },
])(
  'a new phone is not backed up before the offer is settled (wanted: $isWanted)',
  async ({ isWanted, saves, reloads }) => {
    const service = fakeService({
      ...due,
      'GET /api/backup/cloud-list': { success: true, items: [{ date: '20260105', key: 'k' }] },
      'POST /api/backup/cloud-save': { success: true },
      'POST /api/backup/cloud-restore': ({ body }) =>
        (body as { password: string }).password === 'harbour9'
          ? { success: true, localstorage: { rerev_sound: '1' } }
          : { need_password: true },
    })
    const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
    const { wait, toasts } = await mountComposable(() => {})
    // Not awaited yet, because it can't finish until the question below is answered.
    const entered = steps.entered(session)
    await vi.waitFor(() => expect(question.show).toBe(true))
    expect(service.sent('POST */cloud-save')).toHaveLength(0)
    question.answer(isWanted)
    await wait(200)
    // The restore is first tried without a password and refused, which opens this entry. The
    // spaces check that the typed text is trimmed before it is sent.
    entry.answer(' harbour9 ')
    await entered
    // Outlasts the 1500 ms between a restore and its reload.
    await wait(1600)
    expect([service.sent('POST */cloud-save').length, reload.mock.calls.length]).toEqual([saves, reloads])
    expect(toasts()).toEqual([isWanted ? '☁️ 已合并恢复（设置 1 项），正在重载…' : '☁️ 今日数据已自动备份'])
    // A password that opened a backup is kept for this device's daily backup; declining stores
    // none.
    expect((await readBackupPassword()) === 'harbour9').toBe(isWanted)

    // Either answer marks the phone number as asked for seven days, so entering again doesn't
    // fetch the list a second time.
    await steps.entered(session)
    expect(service.sent('GET */cloud-list')).toHaveLength(1)
  },
)

test('two starts save once; failures are told from the third on, once a day', async () => {
  const service = fakeService({ ...due, 'POST /api/backup/cloud-save': { success: true } })
  const { wait, toasts } = await mountComposable(() => {})
  await Promise.all([runAutoBackup(), runAutoBackup()])
  expect(service.sent('POST */cloud-save')).toHaveLength(1)

  service.answer({ 'POST /api/backup/cloud-save': { need_password: true } })
  // This run asks for the password and adds nothing to the failure count, which the save above has
  // set to 0.
  await runAutoBackup()
  expect(toasts().at(-1)).toBe('☁️ 自动备份需要重新输入备份密码（我的 → 备份与恢复）')
  await wait(3500)

  service.answer({ 'POST /api/backup/cloud-save': offline })
  const told = []
  for (let run = 0; run < 4; run++) {
    await Promise.all([runAutoBackup(), wait(3500)])
    told.push(toasts())
  }
  // Failures 1 and 2 stay silent and the third warns. The fourth fails as well, but finds the mark
  // of the day.
  expect(told).toEqual([[], [], ['⚠️ 今日自动备份失败（网络异常），请到我的→备份与恢复检查'], []])
})
