/*
 * Checks how the service turns down a start that its owner can mend. The settings are tried as
 * plain values through settingsFrom; data folders and time zones are tried as whole starts through
 * openService, with the console and the exit replaced. Those starts are judged by the last thing
 * told to console.error, which has to be a single sentence about the setting or the file. The
 * folders that get spoiled are made afresh under the system's temporary directory.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openService } from './openService.ts'
import { settingsFrom } from './settings.ts'
import { DatabaseSync } from './store/sqlite.ts'
import { logFailure, startOrExplain } from './wrongSetting.ts'

test.each([
  ['PORT', '808o', '8081', { port: 8081 }],
  ['PORT', '65536', ' 0 ', { port: 0 }],
  ['CODES_PER_HOUR', 'many', '5', { codesPerHour: 5 }],
  ['REPLY_PACE', 'slow', '.5', { replyPace: 0.5 }],
  ['ONE_TAP_LOGIN', 'true', '1', { oneTapLogin: true }],
  ['PAYMENT_STAND_IN', 'no', '0', { paymentStandIn: false }],
  ['FIRST_USER_PHONE', 'admin', '13912345678', { firstUser: { phone: '13912345678' } }],
  ['MODEL_BASE_URL', 'localhost:11434/v1', 'http://localhost:11434/v1', {}],
  ['MODEL_CONTEXT', '8k', '8192', {}],
  ['PUBLIC_URL', 'vu.example', 'https://vu.example', { publicOrigin: 'https://vu.example' }],
  ['WEATHER_BASE', '/weather', 'https://weather.example/', { weatherBase: 'https://weather.example' }],
  ['STOCK_MUSIC_BASE', 'tunes', '/tunes', { stockMusicBase: '/tunes' }],
  ['ITUNES_BASE', 'no', 'off', { musicBases: { itunes: '' } }],
])('%s=%s is refused by name, %s is understood', (name, wrong, right, settings) => {
  // The message has to begin with the variable's own name. PORT=808o must fail here and not pass
  // as 808, which a lenient parse would make of it.
  expect(() => settingsFrom({ [name]: wrong })).toThrow(new RegExp(`^${name} must be `))
  // toMatchObject looks at the listed keys alone, so a row with {} asks just that the value
  // doesn't throw.
  expect(settingsFrom({ [name]: right })).toMatchObject(settings)
})

/** What the console shows of a start that fails. */
function start(environment: NodeJS.ProcessEnv) {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // A mock that returned would let startOrExplain run past its last line. The throw leaves its
  // catch block and reaches the expect below.
  vi.spyOn(process, 'exit').mockImplementation(() => {
    throw new Error('exit')
  })
  onTestFinished(() => void vi.restoreAllMocks())
  expect(() => startOrExplain(() => openService(environment))).toThrow('exit')
  // Repeated starts within one test share the spy, so the last call belongs to the newest start.
  return String(told.mock.lastCall)
}

test('a data folder that cannot be used ends the start with one sentence', () => {
  const folder = mkdtempSync(join(tmpdir(), 'start-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'file')
  writeFileSync(file, '')
  expect(start({ DATA_DIR: file })).toMatch(/^DATA_DIR must name a folder .+$/)
  expect(start({ DATA_DIR: '/proc/data' })).toMatch(/^DATA_DIR must name a folder .+$/)

  const damaged = join(folder, 'damaged')
  mkdirSync(damaged)
  // 11,000 bytes without SQLite's header: reading them gives SQLite's error 26, which counts as
  // damaged.
  writeFileSync(join(damaged, 'service.sqlite'), 'no database'.repeat(1000))
  expect(start({ DATA_DIR: damaged })).toMatch(/^service.sqlite .* is damaged: .+$/)

  const newer = join(folder, 'newer')
  mkdirSync(newer)
  const database = new DatabaseSync(join(newer, 'service.sqlite'))
  database.exec(`create table migration (name text primary key) strict;
    insert into migration values ('9999-later.sql')`)
  database.close()
  expect(start({ DATA_DIR: newer })).toMatch(/^The data folder belongs to a newer version: .+$/)
})

test('a second service on the same folder is refused until the first has ended', () => {
  const environment = { DATA_DIR: mkdtempSync(join(tmpdir(), 'service-')), DEVELOPER_PASSWORD: 'set' }
  const { store } = openService(environment)
  expect(() => openService(environment)).toThrow(/^Another service runs on this data folder/)
  // Closing the store is what frees the folder; without it the next open would throw as the second
  // did.
  store.close()
  openService(environment).store.close()
}, 15_000)

test.each(['Asia/Beijing', 'UTC+8', '+08:00'])('%s is refused, not taken for another time zone', (zone) => {
  vi.stubEnv('TZ', zone)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(start(process.env)).toMatch(/^TZ must name .+$/)
})

test('a full disk is told once, not by every job and request', () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  const full = Object.assign(new Error('no space left'), { code: 'ENOSPC' })
  // Both failures lead to the same sentence, so the second falls into the ten minutes of silence.
  for (const job of ['diaries', 'letters']) logFailure(`The job "${job}" failed:`, full)
  expect(told.mock.calls).toEqual([[expect.stringMatching(/^The disk of the data folder is full: .+$/)]])
})
