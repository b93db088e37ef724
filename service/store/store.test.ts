import { statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testService } from '../testService.ts'

test('a full disk refuses a change whole and in plain words, and the next one succeeds again', async () => {
  const { store, browser, logIn } = testService()
  const begin = () => browser(logIn())('/api/agent/life/lin/enable', { meta: null })
  for (const table of ['credit_entry', 'failure']) {
    // As SQLite does it: the whole transaction is taken back at once
    store.db.exec(`create temp trigger full_${table} before insert on ${table}
      begin select raise(rollback, 'disk is full'); end`)
  }
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await begin()).toEqual({ status: 500, success: false, error: '服务出错了，请稍后再试' })
  expect(String(told.mock.calls[0])).toContain('disk is full')
  told.mockRestore()

  for (const table of ['credit_entry', 'failure']) store.db.exec(`drop trigger full_${table}`)
  expect(await begin()).toMatchObject({ status: 200, credits: 468 })
})

test('nobody else on the machine can read the store', () => {
  const { settings } = testService()
  expect(statSync(join(settings.dataFolder, 'service.sqlite')).mode & 0o077).toBe(0)
})
