import { statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testService } from '../testService.ts'

test('on a full disk a write is refused, and goes through once there is room', async () => {
  const { store, browser, logIn } = testService()
  const ask = browser(logIn())
  const save = () => ask('/api/agent/profile/save', { agent: { id: 'a1', setting: '雾'.repeat(500_000) } })
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  store.db.exec('pragma max_page_count = 1') // SQLite takes the pages that there are
  expect(await save()).toMatchObject({ status: 500, success: false })
  expect(String(told.mock.calls[0])).toContain('full')
  told.mockRestore()
  store.db.exec('pragma max_page_count = 1000000')
  expect(await save()).toMatchObject({ status: 200 })
})

test('nobody else on the machine can read the store', () => {
  const { settings } = testService()
  expect(statSync(join(settings.dataFolder, 'service.sqlite')).mode & 0o077).toBe(0)
})
