// Model keys on the disk: no file of a data folder may hold one in the clear.
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openService } from '../../openService.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { developerLogin } from '../../testService.ts'
import { cloudFolder, filesIn, type Phone, phone } from '../backup/testPhone.ts'

vi.setConfig({ testTimeout: 60_000 })

const KEY = 'sk-never-on-disk'
const address = { model_id: 'm', base_url: 'https://own.test' }
/**
 * The key stands in three places of the record, so one that encryption passed over would show up
 * in the files.
 */
const modelsWith = (api_key: string) => ({
  models: [{ id: 'm', name: 'm', provider: 'custom', ...address, api_key }],
  active_model_id: 'm',
  vision_model: { ...address, api_key },
  wan_model: { enabled: true, ...address, api_key },
})

/**
 * Searches the raw bytes, so a key is found wherever it lies in a file, unused database pages
 * included.
 */
const filesWithKey = ({ settings }: Phone) =>
  filesIn(settings.dataFolder)
    .filter((path) => readFileSync(path).includes(KEY))
    .map((path) => basename(path))
const stored = ({ store, account }: Phone) => store.use(appSettings).read(account)

/**
 * The settings route refuses changed model fields without the developer login, so that comes
 * first.
 */
async function saveKeys({ call }: Phone) {
  await call('/api/developer/login', developerLogin)
  expect(await call('/api/settings', modelsWith(KEY))).toMatchObject({ success: true })
}

test('saved keys are encrypted under a file that only the owner reads', async () => {
  const user = phone()
  await saveKeys(user)
  expect(stored(user)).toEqual(modelsWith(KEY))
  expect(filesWithKey(user)).toEqual([])
  // The mask drops the file type bits from the mode and leaves the permissions.
  expect(statSync(join(user.settings.dataFolder, 'encryption.key')).mode & 0o777).toBe(0o600)
})

test('the start encrypts the keys of an earlier version and leaves no copy in the file or its log', () => {
  const user = phone()
  const { db } = user.store
  const writeClear = db.prepare('insert or replace into app_settings values (?, ?)')
  // The long first record leaves a copy in pages that are free afterwards
  db.exec('pragma secure_delete = off')
  // The key has 16 characters, so 5000 repeats make 80,000 for each of the three places, far more
  // than one database page holds.
  writeClear.run(user.account, JSON.stringify(modelsWith(KEY.repeat(5000))))
  // Emptying the log between the two writes leaves the long record in the main file and the short
  // one in the log, which is why both files are expected below.
  user.store.emptyLog()
  writeClear.run(user.account, JSON.stringify(modelsWith(KEY)))
  expect(filesWithKey(user).sort()).toEqual(['service.sqlite', 'service.sqlite-wal'])

  // This start keeps its key file outside the data folder, at a path that `user.store` doesn't
  // use.
  const keyFile = join(cloudFolder(), 'elsewhere', 'key')
  const { store } = openService({
    DATA_DIR: user.settings.dataFolder,
    ENCRYPTION_KEY_FILE: keyFile,
    FIRST_USER_PASSWORD: 'lantern7',
    DEVELOPER_PASSWORD: 'set',
  })
  onTestFinished(() => store.close())
  expect(filesWithKey(user)).toEqual([])
  expect(store.use(appSettings).read(user.account)).toEqual(modelsWith(KEY))
  // The data folder alone doesn't open them
  expect(stored(user)).toEqual(modelsWith(''))
})

test.each([
  ['gone', (path: string) => rmSync(path)],
  ['empty', (path: string) => writeFileSync(path, '')],
  ['another one', (path: string) => writeFileSync(path, 'another')],
])('with a key file that is %s, keys count as not set and can be entered again', async (_, spoil) => {
  const user = phone()
  await saveKeys(user)
  spoil(user.store.keyFile)
  // A key that can't be decrypted comes back as an empty text and not as the mark for a stored
  // key, so the client can tell that none is set.
  expect(await user.call('/api/settings')).toEqual({ status: 200, ...modelsWith('') })
  expect(await user.save()).toMatchObject({ success: true })
  await saveKeys(user)
  expect(stored(user)).toEqual(modelsWith(KEY))
})

test('a key file that cannot be read stops neither the start nor reading the settings', async () => {
  const user = phone()
  await saveKeys(user)
  rmSync(user.store.keyFile)
  // A folder in the file's place makes reading fail with an error other than that of a missing
  // file.
  mkdirSync(user.store.keyFile)
  user.store.use(appSettings).encryptClearKeys()
  expect(stored(user)).toEqual(modelsWith(''))
})

test('a cloud backup brings the keys to another data folder, and an export holds none', async () => {
  const cloud = cloudFolder()
  const [old, fresh] = [phone(cloud), phone(cloud, 1)]
  await saveKeys(old)
  await old.save()
  // The record differs from the backed up one before the restore, so the keys found afterwards can
  // only have come from the backup.
  fresh.store.use(appSettings).write(fresh.account, { models: [] })
  // Keeps every state that the restore passes through in the log, its undo entries among them
  fresh.store.db.exec('pragma wal_autocheckpoint = 0')
  expect(await fresh.restore()).toMatchObject({ success: true })

  expect(stored(fresh)).toEqual(modelsWith(KEY))
  expect([...filesWithKey(old), ...filesWithKey(fresh)]).toEqual([])
  // The field name is searched for too, so the export may not hold even an empty key.
  expect(await fresh.exported()).not.toMatch(new RegExp(`${KEY}|api_key`))
})
