/*
 * Checks what the store promises when something goes wrong: a full disk or a failing transaction
 * leaves neither half a change nor stray files, and the SQLite file is closed to other users. Each
 * test works on a data folder of its own.
 */
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testService } from '../testService.ts'
import { characterPictures } from './characters/characterPictures.ts'

test('a full disk refuses a change whole and in plain words, and the next one succeeds again', async () => {
  const { store, browser, logIn } = testService()
  // Each call logs in with a new account of 500 credits, so the 468 at the end shows a single
  // charge of 32, whatever the attempts before it did.
  const begin = () => browser(logIn())('/api/agent/life/lin/enable', { meta: null })
  // The vacuum first gives up free pages, which could otherwise still take new rows. SQLite
  // doesn't set the limit below the present size, so 1 means "as large as now".
  store.db.exec('vacuum; pragma max_page_count = 1') // The file can't grow any more
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect
    .poll(begin)
    .toMatchObject({ status: 500, success: false, error: '服务所在的磁盘已满，请清理空间后再试' })
  expect(String(told.mock.calls[0])).toMatch(/^The disk of the data folder is full/)
  told.mockRestore()

  store.db.exec('pragma max_page_count = 100000')
  expect(await begin()).toMatchObject({ status: 200, credits: 468 })
})

test('a change that fails leaves the pictures where they were', () => {
  const { store, logIn, now } = testService()
  const { account } = logIn()
  const pictures = store.use(characterPictures)
  pictures.add(account, 'lin', 'avatar', Buffer.from('old'), now())
  expect(() =>
    store.transaction(() => {
      pictures.add(account, 'lin', 'avatar', Buffer.from('lost'), now())
      throw new Error('disk is full')
    }),
  ).toThrow('disk is full')
  expect(String(pictures.read(account, 'lin', 'avatar')?.bytes)).toBe('old')

  pictures.add(account, 'lin', 'avatar', Buffer.from('new'), now())
  expect(String(pictures.read(account, 'lin', 'avatar')?.bytes)).toBe('new')
  // One file is left: neither the replaced picture nor the one rolled back stays on the disk.
  expect(readdirSync(join(store.files, 'accounts', String(account)))).toHaveLength(1)
})

test('nobody else on the machine can read the store', () => {
  const { settings } = testService()
  // The mask keeps the bits of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  expect(statSync(join(settings.dataFolder, 'service.sqlite')).mode & 0o077).toBe(0)
})
