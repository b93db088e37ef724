/*
 * Tests the check of resident identity numbers and what the service does with a verified one.
 * Dates are tried by generating numbers with every possible last character. The last test verifies
 * a person through the API and moves the clock over their eighteenth birthday.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { adultsOnly, checkResidentIdNumber } from '../../../contract/account/identity.ts'
import { testService } from '../../testService.ts'

/** The numbers with this birth date that pass, of all eleven possible last characters. */
const validNumbers = (born: string) =>
  '0123456789X'
    .split('')
    .map((last) => `110105${born}002${last}`)
    .filter(checkResidentIdNumber)

// The last character is a check character, so exactly one of the eleven fits a possible date and
// none fits an impossible one. The rows cover both ends of the range 1900 to 2200, month 13, 31
// April, and 29 February, which exists in 2000 but not in 1900.
test.each([
  ['19000101', 1],
  ['22001231', 1],
  ['20000229', 1],
  ['18991231', 0],
  ['22010101', 0],
  ['19000229', 0],
  ['19900431', 0],
  ['19901301', 0],
])('born %s: %i number passes', (born, count) => {
  expect(validNumbers(born)).toHaveLength(count)
})

test('the example of the standard passes, also in lower case', () => {
  expect(checkResidentIdNumber('11010519491231002x')).toBe(true)
})

test('only masked values are kept, once, and a minor comes of age', async () => {
  // On 6 March 2026, somebody born on 7 March 2008 is still 17, with one day to go.
  vi.useFakeTimers({ now: new Date(2026, 2, 6), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { browser, logIn, store } = testService()
  const call = browser(logIn())
  const verify = (born: string) =>
    call('/api/server/id2-verify', { name: '林小满', certNo: validNumbers(born)[0] })

  // The number itself is well formed, but the birth date lies in the future. This attempt leaves
  // nothing behind that would block the next one.
  expect(await verify('20300101')).toMatchObject({ bizCode: 2 })
  expect(await verify('20080307')).toMatchObject({ bizCode: 1 })
  // The account is verified by now, so even another valid number is turned down.
  expect(await verify('19900101')).toMatchObject({ status: 409 })
  expect(JSON.stringify(store.db.prepare('select * from identity').all())).not.toMatch(/小满|20080307/)
  expect(await call('/api/server/realname-status')).toMatchObject({
    verified: true,
    maskedName: '林**',
    minor: true,
  })
  // Whatever the device in hand believes
  const refusals = () =>
    Promise.all(
      [
        ['/api/server/plaza/upload', adultsOnly.publishRole],
        ['/api/mimo-tts/clone', adultsOnly.cloneVoice],
        ['/api/wechat/bind/start', adultsOnly.bindMessenger],
        ['/api/qq/bind/start', adultsOnly.bindMessenger],
      ].map(async ([path = '', error]) => (await call(path, {})).error === error),
    )
  expect(await refusals()).toEqual([true, true, true, true])
  vi.setSystemTime(new Date(2026, 2, 7))
  // The bodies are empty, so these requests may still fail for other reasons. What counts is that
  // the error is no longer the one for minors.
  expect(await refusals()).toEqual([false, false, false, false])
  expect(await call('/api/server/realname-status')).toMatchObject({ minor: false })
})
