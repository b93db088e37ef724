import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testService } from '../testService.ts'
import { characterPictures } from './characters/characterPictures.ts'

test('a full disk refuses a change whole and in plain words, and the next one succeeds again', async () => {
  const { store, browser, logIn } = testService()
  const begin = () => browser(logIn())('/api/agent/life/lin/enable', { meta: null })
  for (const table of ['credit_entry', 'failure']) {
    // As SQLite does it: the whole transaction is taken back at once
    store.db.exec(`create temp trigger full_${table} before insert on ${table}
      begin select raise(rollback, 'disk is full'); end`)
  }
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await begin()).toMatchObject({ status: 500, success: false, error: '服务出错了，请稍后再试' })
  expect(String(told.mock.calls[0])).toContain('disk is full')
  told.mockRestore()

  for (const table of ['credit_entry', 'failure']) store.db.exec(`drop trigger full_${table}`)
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
  expect(readdirSync(join(store.files, 'accounts', String(account)))).toHaveLength(1)
})

test('nobody else on the machine can read the store', () => {
  const { settings } = testService()
  expect(statSync(join(settings.dataFolder, 'service.sqlite')).mode & 0o077).toBe(0)
})
