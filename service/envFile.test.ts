/*
 * Writes settings files into a test service's data folder and loads them through `ENV_FILE`, to
 * check precedence, encodings, failures and the prefix filter.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { loadEnvFile } from './envFile.ts'
import { testService } from './testService.ts'

test('the file fills in what the environment leaves open, also as Windows editors save it', () => {
  const ENV_FILE = join(testService().settings.dataFolder, '.env')
  // Byte-order mark, CRLF, a comment and quotes in one file; `PORT=1` loses to the 2 that is
  // already set.
  writeFileSync(ENV_FILE, '\ufeffMODEL_ID=small\r\n# A comment\r\nMODEL_KEY="sk-1"\r\nPORT=1\r\n')
  expect(loadEnvFile({ ENV_FILE, PORT: '2' })).toEqual({
    ENV_FILE,
    MODEL_ID: 'small',
    MODEL_KEY: 'sk-1',
    PORT: '2',
  })
})

test('a file that is missing or in another encoding is told, not passed over', () => {
  const ENV_FILE = join(testService().settings.dataFolder, '.env')
  expect(() => loadEnvFile({ ENV_FILE })).toThrow(/^ENV_FILE must name .*no such file/)
  // UTF-16 gives each of these ASCII characters a zero byte, which is what the loader looks for.
  writeFileSync(ENV_FILE, '\ufeffPORT=1\r\n', 'utf16le')
  expect(() => loadEnvFile({ ENV_FILE })).toThrow('must be saved as UTF-8')
})

test("the build takes only the client's settings from the file", () => {
  const ENV_FILE = join(testService().settings.dataFolder, '.env')
  writeFileSync(ENV_FILE, 'VITE_OPEN_ROUTES=1\nDIST=elsewhere\nMODEL_KEY=sk-1\n')
  expect(loadEnvFile({ ENV_FILE }, 'VITE_')).toEqual({ ENV_FILE, VITE_OPEN_ROUTES: '1' })
})
