/*
 * Runs cloud backup, file export and import, password changes and account erasure end to end,
 * through simulated phones that call the service's routes. State is set up through the stores or
 * plain SQL, then compared through the phones' answers, the database rows and the raw files on
 * disk. Phones given the same cloud folder see each other's backups, so one saves and another
 * restores; export and import need no shared folder. Expected balances are worked out from an
 * opening 500 credits and 10 for a paid save, unless a test sets the credits itself.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openService } from '../../openService.ts'
import { sendText } from '../../outside/outbox.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import type { TablePart } from '../../store/archive/parts.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { characters } from '../../store/characters/characters.ts'
import { skills } from '../../store/characters/skills.ts'
import { files } from '../../store/files.ts'
import { credits } from '../../store/money/credits.ts'
import { cloudFolder, filesIn, type Phone, password, phone, rowsIn } from './testPhone.ts'

vi.setConfig({ testTimeout: 60_000 }) // Each use of a password takes its time, on purpose

const picture = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')

/** A character of the user's own, with a row that names another row by a numbered id. */
function addOwnCharacter({ store, account, now, say }: Phone) {
  // The key 小路 is what the other helpers look the character up by; the numeric id is needed for
  // the raw SQL below.
  const id = store.use(skills).add(account, '小路', { name: '小路' }, now()) ?? 0
  say('小路', '只有我们知道的事')
  // The planned message takes its task's id from last_insert_rowid(), so the two inserts must stay
  // adjacent and in this order. A restore has to renumber both rows together, as the ids may be
  // taken on the new phone.
  store.db.exec(`
    insert into weekly_task (character_id, days, time, content, reason, next_at) values (${id}, '[0]', '08:00', '早安', '', 1);
    insert into planned_message (character_id, weekly_task_id, kind, due_at, content, reason)
      values (${id}, last_insert_rowid(), 'weekly', 1, '早安', '')`)
}

/**
 * The inner join yields a row only if the plan points at an existing task of the same character. A
 * reference left at its old number would show up here as a missing row.
 */
const plansOf = ({ all, idOf }: Phone) =>
  all(`select w.time from planned_message p join weekly_task w on w.id = p.weekly_task_id
    where p.character_id = ${idOf('小路')} and w.character_id = p.character_id`)

// Fills each kind of data once on the old phone, saves, and checks it piece by piece on the new
// one. "Once" is the second restore at the end, which must add nothing.
test('a backup is unreadable in the cloud, and the recovery code brings all of it to a new phone, once', async () => {
  const cloud = cloudFolder()
  const old = phone(cloud)
  addOwnCharacter(old)
  old.say('顾砚', '明天见')
  old.remember('顾砚', '- 你喜欢雨')
  old.store.use(bonds).grow(old.account, '顾砚', 12, old.now())
  old.store.use(characterPictures).add(old.account, '顾砚', 'avatar', picture, old.now())
  old.store.use(appSettings).write(old.account, { font_size: 18, theme: 'dark' })

  // An empty password before any was set must ask for one and say that it is the first time,
  // instead of saving.
  expect(await old.call('/api/backup/cloud-save', { password: '' })).toMatchObject({
    need_password: true,
    first_time: true,
  })
  const { recovery } = await old.call('/api/backup/encrypt-config', { enabled: true })
  expect(await old.save({ rerev_sound: '只有我们知道的事' })).toMatchObject({ success: true, deducted: 10 })
  expect(old.balance()).toBe(490)
  // Searches the raw bytes of each file in the cloud folder, so a leak in a side file counts as
  // much as one in the backup itself. The words cover chat text, the format's name, picture
  // content, the password and the recovery code.
  for (const path of filesIn(cloud))
    for (const plain of ['只有我们', 'rerev', 'IHDR', password, String(recovery)])
      expect(readFileSync(path).includes(plain)).toBe(false)

  const fresh = phone(cloud, 1)
  // Sets up a conflict before the restore: theme exists on both sides, font_size only in the
  // backup. The merged settings must keep this phone's light theme and still gain font size 18.
  fresh.store.use(appSettings).write(fresh.account, { theme: 'light' })
  // The code is typed in lower case to show that its case doesn't matter.
  const restored = await fresh.restore(String(recovery).toLowerCase())
  expect(restored).toMatchObject({ success: true, localstorage: { rerev_sound: '只有我们知道的事' } })
  expect(fresh.said('顾砚')).toEqual(old.said('顾砚'))
  expect(fresh.said('小路')).toEqual(['只有我们知道的事'])
  expect(fresh.character('顾砚')?.memory).toBe('- 你喜欢雨')
  // Compares by time and affinity and leaves out ids, which may differ between two databases.
  const bondOf = ({ all, idOf }: Phone) =>
    all(`select ts, affinity from bond_step where character_id = ${idOf('顾砚')}`)
  expect(bondOf(fresh)).toEqual(bondOf(old))
  expect(fresh.store.use(characterPictures).read(fresh.account, '顾砚', 'avatar')?.bytes).toEqual(picture)
  expect(fresh.store.use(appSettings).read(fresh.account)).toEqual({ font_size: 18, theme: 'light' })
  // 500 less the 10 for the save: the new phone takes over the old balance and doesn't keep an
  // opening one of its own.
  expect(fresh.balance()).toBe(490)
  const freeServicesOf = ({ all, account }: Phone) =>
    ['life', 'moment_switch'].map((table) =>
      all(
        `select key, is_enabled from ${table} join character on id = character_id where is_free and account_id = ${account} order by key`,
      ),
    )
  // Without this, two empty lists would pass as equal in the next check and prove nothing about
  // free services.
  expect(freeServicesOf(old).flat()).not.toEqual([])
  expect(freeServicesOf(fresh)).toEqual(freeServicesOf(old))

  // Makes the local task differ from the one in the backup. The second restore must still
  // recognise it as the same task and not add a twin, which plansOf would show as a second 08:00.
  fresh.store.db.exec('update weekly_task set next_at = 2')
  expect(await fresh.restore()).toMatchObject({ success: true, restored: 0, merged: 0 })
  expect(plansOf(fresh)).toEqual([{ time: '08:00' }])
  expect(fresh.all('pragma foreign_key_check')).toEqual([])
})

test('chats are joined, and the side on which a character was used last keeps its state', async () => {
  const [one, other] = [phone(), phone()]
  // Gives both phones the same character and history first, so that what follows is a merge of two
  // diverged copies.
  await other.importing(await one.exported())
  // The third argument sets the order: 1000 here against 2000 on the other phone, so the other
  // side is the one used last and its memory must win on both.
  one.say('顾砚', '在这边', 1000)
  one.remember('顾砚', '旧的')
  other.say('顾砚', '在那边', 2000)
  other.remember('顾砚', '新的')
  // Both exports are taken before either import. Exported later, the second would already contain
  // the merged result and the reverse direction would go untested.
  const [ofOne, ofOther] = [await one.exported(), await other.exported()]
  expect(await one.importing(ofOther)).toMatchObject({ ok: true })
  await other.importing(ofOne)
  for (const side of [one, other]) {
    expect(side.said('顾砚').slice(-2)).toEqual(['在这边', '在那边'])
    expect(side.character('顾砚')?.memory).toBe('新的')
  }
})

test('a wrong password, a cut or altered backup and a failure in mid-restore change nothing', async () => {
  const cloud = cloudFolder()
  const old = phone(cloud)
  addOwnCharacter(old)
  await old.save()
  const fresh = phone(cloud)
  // Everything a failed restore could disturb: the exported account and the list of stored files.
  // The export time is cut out because it changes with the clock.
  const state = async () => [
    (await fresh.exported()).replace(/"exported_at":\d+/, ''),
    filesIn(fresh.store.files),
  ]
  const before = await state()

  expect(await fresh.restore('lantern8')).toMatchObject({ status: 200, success: false, need_password: true })
  // The pattern ends in word characters, so it finds the backup document but not its .standing
  // companion, whose name has a dot after that point.
  const [backup = ''] = filesIn(cloud).filter((path) => /\d{8}-\d{15}-\w+$/.test(path))
  const [file = ''] = filesIn(cloud).filter((path) => path.includes('files'))
  // Changes a single bit of the byte at index 40 and keeps the length. On a Buffer, map returns a
  // new one, so the original stays intact for writing back.
  const flipped = (bytes: Buffer) => bytes.map((byte, place) => (place === 40 ? byte ^ 1 : byte))
  for (const [path, damage] of [
    [backup, (bytes: Buffer) => bytes.subarray(0, -20)],
    [backup, flipped],
    [`${backup}.standing`, flipped],
    [file, flipped],
  ] as const) {
    // Each file is put back after its check, so that every round meets exactly one damaged file.
    const whole = readFileSync(path)
    writeFileSync(path, damage(whole))
    expect((await fresh.restore()).error).toContain('已损坏')
    writeFileSync(path, whole)
  }
  // The document ends in a line break, so the split leaves an empty last item; dropping two
  // removes that and the closing part. Without an end part, restoreArchive never gets to its
  // commit.
  const cutExport = (await old.exported()).split('\n').slice(0, -2).join('\n')
  // Still valid JSON with equally long text, so nothing but the digest in the end part gives the
  // change away.
  const alteredExport = (await old.exported()).replace('只有我们', '只有他们')
  for (const text of [cutExport, alteredExport])
    expect((await fresh.importing(text)).error).toContain('已损坏')
  // Lets the restore get as far as the planned message from addOwnCharacter and fail there, after
  // other rows were handled. The comparison below then shows whether those were taken back.
  fresh.store.db.exec(
    "create trigger fails before insert on planned_message begin select raise(abort, 'full'); end",
  )
  expect(await fresh.restore()).toMatchObject({ success: false })
  expect(await state()).toEqual(before)
})

test('a restore lets other requests in, and one that is killed at any point is undone by the next start', async () => {
  const cloud = cloudFolder()
  const old = phone(cloud)
  addOwnCharacter(old)
  old.remember('顾砚', '- 你喜欢雨')
  // Enough rows to spread the restore over many turns of the event loop. The charges add up to
  // 3000 × 0.1 = 300, so after the save the balance is 500 − 300 − 10 = 190.
  old.store.transaction(() => {
    for (let count = 0; count < 3000; count++) {
      old.say('顾砚', `第 ${count} 句`)
      old.store.use(credits).charge(old.account, 0.1, { category: 'chat', note: '主聊' }, old.now() + count)
    }
  })
  await old.save()
  const fresh = phone(cloud)
  const before = rowsIn(fresh.store, fresh.account)

  // What a kill leaves is the store as of its last commit
  const leftovers: string[] = []
  const restore = { isOver: false }
  // Not awaited here: the loop below has to run beside the restore, and it ends once this flag is
  // set, on failure too.
  const restored = fresh.restore().finally(() => Object.assign(restore, { isOver: true }))
  for (let turns = 0; !restore.isOver; await nextTurn()) {
    // Turns are counted only while an open_restore row exists, as the first condition skips the
    // increment. A copy is made at turns 1, 2, 4, 8 and so on, which samples early and late stages
    // without copying at every turn.
    if (fresh.all('select 1 from open_restore').length === 0 || !Number.isInteger(Math.log2(++turns)))
      continue
    leftovers.push(cloudFolder())
    // Writes the committed state to a database of its own, named as openService expects to find it
    // in its data folder.
    fresh.store.db.prepare('vacuum into ?').run(join(leftovers.at(-1) ?? '', 'service.sqlite'))
  }
  expect(await restored).toMatchObject({ success: true })
  expect([fresh.balance(), fresh.all('select 1 from undo_entry')]).toEqual([190, []])

  // Three copies need at least four turns during the open restore. Fewer would mean that it hardly
  // let other work in, and the loop below would test next to nothing.
  expect(leftovers.length).toBeGreaterThan(2)
  for (const DATA_DIR of leftovers) {
    // Opening the service is the whole recovery step; no further call is made before the rows are
    // compared with those from before the restore.
    const { store } = openService({ DATA_DIR, DEVELOPER_PASSWORD: 'set' })
    onTestFinished(() => store.close())
    expect(rowsIn(store, fresh.account)).toEqual(before)
  }
})

test('an edited file forges no money or model, reaches no other account and names no path', async () => {
  const user = phone(undefined, 1)
  const model = {
    id: 'm',
    name: 'm',
    provider: 'custom',
    model_id: 'm',
    api_key: 'sk-own',
    base_url: 'https://own.test',
  }
  user.store.use(appSettings).write(user.account, { vision_model: model })
  const exported = await user.exported()
  // The user's own API key, the wallet, the credit ledger and the logins must not leave with the
  // export.
  expect(exported).not.toMatch(/sk-own|star_wallet|credit_entry|"login"/)

  // A real character of another account, so that the forged message and present below point at a
  // row that does exist.
  const [{ id: theirs } = {}] = user.all('select id from character where account_id = 1')
  // A valid state borrowed from an existing row, so that the forged life isn't turned down merely
  // for being unreadable.
  const [{ state } = {}] = user.all('select state from life')
  // Columns come from the first record alone, while the values of each follow its own key order.
  // Records passed together must therefore have the same keys in the same order.
  const rows = (table: string, ...records: Record<string, unknown>[]) =>
    ({ table, columns: Object.keys(records[0] ?? {}), rows: records.map(Object.values) }) as TablePart
  // created_at is 1 in the forged characters, files and voices, which is how the queries below
  // tell them from genuine rows.
  const character = { account_id: user.account, created_at: 1, updated_at: 1 }
  const file = { account_id: user.account, purpose: 'avatar', type: 'text/html', size: 1, created_at: 1 }
  const voice = {
    account_id: user.account,
    type: 'clone',
    name: '',
    intro: '',
    download_count: 9,
    created_at: 1,
  }
  const sound = JSON.stringify({ variant: 'f3', pitch: 50, rate: 200, desc: '' })
  // The end part carries no digest, which the format allows, so the rows have to be judged on
  // their own content.
  const parts = [
    rows('account', { id: user.account, credits: 9999 }),
    rows('star_owed', { character_id: 901, amount: 9999 }),
    rows('app_settings', { account_id: user.account, record: JSON.stringify({ models: [model] }) }),
    rows(
      'character',
      { id: 901, key: '新来的', ...character },
      { id: 902, key: '../x', ...character },
      { id: 903, key: '冒名', ...character, account_id: 1 },
    ),
    rows('proactive_character', { character_id: 901, paid_day: '2999-01-01' }),
    rows('life', { character_id: 901, state, is_enabled: 1, is_free: 1, lived_until: '2026-01-01' }),
    rows('moment_switch', { character_id: 901, is_free: 1 }),
    rows('default_tier', { account_id: user.account, tier: 'gratis' }),
    rows('voice', { id: 'made-up', ...voice, sound }, { id: 'to-be-refunded', ...voice, sound: null }),
    rows('chat_message', { character_id: theirs, at: 1, role: 'user', content: '塞进去的' }),
    rows('present', { id: 1, character_id: theirs, description: '塞进去的', created_at: 1 }),
    rows('file', { id: 'page', ...file }, { id: '../../escape', ...file }),
    ...['page', '../../escape'].map((id) => ({ file: id, base64: btoa('<script></script>') })),
    { end: true },
  ]
  // The indentation also tests a reformatted file: fileIn matches only the compact form, so these
  // file parts take the path through the schema instead.
  expect(await user.importing(JSON.stringify({ ...JSON.parse(exported), parts }, null, 2))).toMatchObject({
    ok: true,
    messages: 0,
  })

  // Of the three characters one survives. The key with a path in it and the row that names account
  // 1 are both dropped, while the import as a whole succeeds.
  expect(user.all('select key, account_id from character where created_at = 1')).toEqual([
    { key: '新来的', account_id: user.account },
  ])
  expect(user.balance()).toBe(500)
  expect(
    user.all("select 1 from star_owed union select 1 from present where description = '塞进去的'"),
  ).toEqual([])
  expect(user.all("select 1 from proactive_character where paid_day like '2999%'")).toEqual([])
  for (const table of ['life', 'moment_switch'])
    expect(
      user.all(
        `select is_free, is_enabled from ${table} join character on id = character_id where key = '新来的'`,
      ),
    ).toEqual([{ is_free: 0, is_enabled: 0 }])
  // The invented voice arrives unlisted and with its 9 downloads set to 0; the one without a sound
  // doesn't arrive.
  expect(user.all('select id, is_listed, download_count from voice where created_at = 1')).toEqual([
    { id: 'made-up', is_listed: 0, download_count: 0 },
  ])
  expect((await user.call('/api/user/context-tier')).default).toBe('free')
  expect(user.store.use(appSettings).read(user.account)).toEqual({ vision_model: model })
  // The claimed text/html gives way to a type worked out from the bytes, so a script is stored as
  // a plain download. The id with a path in it is gone.
  expect(user.all('select id, type from file where created_at = 1')).toEqual([
    { id: 'page', type: 'application/octet-stream' },
  ])
})

test('a file of countless tiny parts is refused', async () => {
  const user = phone()
  const exported = await user.exported()
  // Twice the 100,000 parts that a restore accepts. In the replacement, $& puts the matched
  // opening back in front of them.
  const parts = '{"localstorage":{}},'.repeat(200_000)
  expect(await user.importing(exported.replace('"parts":[', `$&${parts}`))).toMatchObject({
    error: '备份里的内容太多，无法恢复',
  })
})

test('a file with a value on which later requests would fail is refused whole; a sound one is taken', async () => {
  const old = phone()
  addOwnCharacter(old)
  // Creates and plays a story, so that the export contains a story row for the edit of its book
  // below.
  const { id } = (await old.call('/api/story/create', { preset_id: 'ferry' })).story as { id: string }
  await old.call(`/api/story/${id}/stream`, { message: '四处看看' })
  const exported = await old.exported()
  const fresh = phone()
  // Each entry names a table, a column and an edit of the old value. They range from broken JSON
  // through well-formed JSON of the wrong shape to a number that fits SQLite's 64 bits but not a
  // safe JavaScript integer.
  const edits: [string, string, (value: string) => unknown][] = [
    ['chat_message', 'more', () => '{"images":'],
    ['chat_message', 'more', () => '{"images":"a.png"}'],
    ['chat_fact', 'kind', () => 'unheard of'],
    ['agent', 'record', () => 'null'],
    ['skill', 'profile', () => ''],
    ['life', 'state', (state) => JSON.stringify({ ...JSON.parse(state), social_circle: { friends: [] } })],
    ['story', 'book', (book) => JSON.stringify({ ...JSON.parse(book), play: {} })],
    ['moment_post', 'pictures', () => '{}'],
    ['weekly_task', 'days', () => '[]'],
    ['character', 'created_at', () => '9000000000000000000'],
  ]
  for (const [table, column, edit] of edits) {
    // Parsed anew for each edit, so that one bad value never carries over into the next round.
    const archive = JSON.parse(exported) as { parts: TablePart[] }
    const { columns = [], rows: [row = []] = [] } = archive.parts.find((part) => part.table === table) ?? {}
    row[columns.indexOf(column)] = edit(row[columns.indexOf(column)] as string) as string
    // The closing part is replaced by one without a digest. With the old digest, every edit would
    // be refused as a mismatch and the values would never be what decides.
    const text = JSON.stringify({ ...archive, parts: [...archive.parts.slice(0, -1), { end: true }] })
    // The table's name is compared along with the error, so that a failure shows which edit got
    // through.
    expect([table, (await fresh.importing(text)).error]).toEqual([table, expect.stringContaining('已损坏')])
  }
  expect(fresh.character('小路')).toBeUndefined()
  // The unedited export is accepted by the same phone, so the refusals above were due to the edits
  // and left nothing in the way.
  expect(await fresh.importing(exported)).toMatchObject({ ok: true })
})

test('a new password opens the old backups, and a recovery code that was used is replaced', async () => {
  const user = phone()
  const { recovery } = await user.call('/api/backup/encrypt-config', { enabled: true })
  await user.save()
  // The old secret may be the password or the recovery code; both are used below.
  const change = (old: unknown) => user.call('/api/backup/change-password', { old, new: 'harbour9' })
  expect(await change('wrong1')).toMatchObject({ success: false })
  const { new_recovery } = await change(recovery)
  const opens = async (secret: unknown) => (await user.restore(String(secret))).success
  // No save follows the change, so the new password and new code open a backup made under the old
  // ones, and the old ones no longer do.
  expect([
    await opens(password),
    await opens(recovery),
    await opens('harbour9'),
    await opens(new_recovery),
  ]).toEqual([false, false, true, true])
  // Another device has the old one stored, and its user types the new one; or the first answer was lost
  expect(await change(password)).toMatchObject({ success: true, new_recovery })
}, 180_000) // Each password takes half a second to turn into a key, on purpose

test('a backup whose answer got lost is paid once, also when the data has changed meanwhile', async () => {
  const user = phone()
  const save = (attempt: string, rerev_sound: string) =>
    user.call('/api/backup/cloud-save', { password, attempt, localstorage: { rerev_sound } })
  // Both saves report 10 credits under the same attempt name, but the balance falls once, to 490.
  // The sound read back is from the second, so a repeat still stores the newer data.
  for (const sound of ['0', '1']) expect(await save('first', sound)).toMatchObject({ deducted: 10 })
  expect([user.balance(), (await user.restore()).localstorage]).toEqual([490, { rerev_sound: '1' }])
  // A new attempt name is a new backup even with unchanged data, so it is charged: 490 − 10 = 480.
  await save('second', '1')
  expect(user.balance()).toBe(480)
})

test('an exported file brings back what only the browser held, but nobody else gets it', async () => {
  const [user, other] = [phone(), phone()]
  // Hands in data that only the browser has, which the server can then put into the export that
  // follows.
  await user.call('/api/user/export/prepare', { localstorage: { wx_zq_groups: '[{"id":"g1"}]' } })
  expect(await other.importing(await user.exported())).toMatchObject({
    localstorage: { wx_zq_groups: '[{"id":"g1"}]' },
  })
  // The same export route, asked under another login, must give an empty localstorage and not what
  // was prepared above.
  const neighbours = await user.ask('/api/user/export/file', user.logIn())
  expect(await neighbours.text()).toContain('"localstorage":{}')
})

test('a member pays once, and each device is due once a day; a backup that nobody can pay for is not made', async () => {
  const user = phone()
  // Enough for one upgrade and not for two: the final balance of 5 shows that 50 were taken once
  // and that the member's saves were free.
  user.store.db.exec('update account set credits = 55')
  await user.call('/api/backup/plan/upgrade', {})
  await user.call('/api/backup/plan/upgrade', {})
  expect(await user.call('/api/backup/plan')).toMatchObject({ plan: 'member', auto_due: true })
  expect(await user.save()).toMatchObject({ success: true, deducted: 0 })
  expect(await user.call('/api/backup/plan')).toMatchObject({ auto_due: false })
  const isDue = async (device: string) => (await user.call(`/api/backup/plan?device=${device}`)).auto_due
  // The save before this named no device, so it doesn't count for either of the two.
  expect([await isDue('tablet'), await isDue('phone')]).toEqual([true, true])
  await user.save({ rerev_backup_device: 'tablet' })
  expect([await isDue('tablet'), await isDue('phone')]).toEqual([false, true])
  await user.save({ rerev_backup_device: 'phone' })
  expect([await isDue('tablet'), await isDue('phone')]).toEqual([false, false])
  expect(user.balance()).toBe(5)

  const poor = phone()
  // One credit short of the price of a save. The empty list afterwards shows that no backup is
  // left behind unpaid.
  poor.store.db.exec('update account set credits = 9')
  expect(await poor.save()).toMatchObject({ error: '积分不足' })
  expect((await poor.call('/api/backup/cloud-list')).items).toEqual([])
})

test('clearing keeps memories, a reset keeps the money, deletion keeps nothing; none touches a neighbour', async () => {
  const cloud = cloudFolder()
  const user = phone(cloud, 1)
  // Counts the messages of account 1, which shares the database. Compared after the reset and
  // again after the deletion, it exposes an erasure that reaches too far.
  const neighbours = () =>
    user.all('select count(*) from chat_message join character on id = character_id where account_id = 1')
  const before = [neighbours(), user.all('select * from star_wallet')]
  user.remember('顾砚', '- 你喜欢雨')
  user.remember('阿舟', '- 最后的秘密')
  await user.save()

  const cleared = await user.call('/api/user/clear-all', undefined, { method: 'DELETE' })
  expect(cleared.cleared).toBeGreaterThan(0)
  expect([user.said('顾砚'), user.character('顾砚')?.memory]).toEqual([[], '- 你喜欢雨'])

  const png = { type: 'image/png', bytes: Buffer.from('png') }
  // One file for each fate: the reset removes the posted and the uploaded one, but keeps the
  // user's avatar.
  for (const purpose of ['moment', 'uploaded', 'user-avatar'])
    user.store.use(files).add(user.account, { purpose, ...png }, Date.now())
  const voice = await user.call('/api/mimo-tts/voice-design/publish', { name: '晨雾', desc: '温柔的女声' })
  await user.call('/api/mimo-tts/unlock-slot', {})
  await user.call('/api/user/reset', undefined, { method: 'DELETE' })
  expect(await user.call('/api/mimo-tts/voices')).toMatchObject({ unlocked_slots: 1 })
  expect(user.all(`select id, is_listed from voice where account_id = ${user.account}`)).toEqual([
    { id: voice.id, is_listed: 1 },
  ])
  // What the user posted or sent is gone; what belongs to the user stays
  expect(
    user.all(`select purpose from file where account_id = ${user.account} and character_id is null`),
  ).toEqual([{ purpose: 'user-avatar' }])
  // A single entry, which is official: the reset drops the user's characters, and eraseAccount
  // seeds this one in the same transaction.
  expect(
    user.store
      .use(characters)
      .list(user.account)
      .map(({ isOfficial }) => isOfficial),
  ).toEqual([true])
  // Of the ledger only what was bought for good
  expect([user.balance(), (await user.call('/api/user/credits/ledger')).log]).toEqual([
    485,
    [expect.objectContaining({ category: 'voice_slot' })],
  ])
  expect([neighbours(), user.all('select * from star_wallet')]).toEqual(before)

  // One text to the number of the account about to be deleted and one to a stranger, whose line in
  // the log must survive.
  for (const to of ['13800000001', '13800000002']) sendText(user.service, to, '验证码')
  // Without the confirmation the request is refused, and the account is still there for the next
  // call.
  expect(await user.call('/api/user/delete-account', {})).toMatchObject({ status: 400 })
  expect(await user.call('/api/user/delete-account', { confirm: true })).toMatchObject({
    ok: true,
    local_wipe: true,
  })
  expect([filesIn(cloud), (await user.call('/api/backup/plan')).status, neighbours()]).toEqual([
    [],
    401,
    before[0],
  ])
  const folder = dirname(user.store.files)
  expect(existsSync(join(user.store.files, 'accounts', String(user.account)))).toBe(false)
  expect(readFileSync(join(folder, 'outbox.log'), 'utf8').match(/138\d+/g)).toEqual(['13800000002'])
  // Searches the raw files because a deleted row can leave its text in free pages or in the
  // write-ahead log, where no query would find it.
  for (const name of ['service.sqlite', 'service.sqlite-wal'])
    expect(readFileSync(join(folder, name)).includes('最后的秘密')).toBe(false)
})
