/*
 * Tests the stored age answer, the consent dialog with its log, and the usage watch together, over
 * a faked service and the device storage. Most cases prepare state by writing a storage key
 * directly, then act through the exported functions or a mounted component and read the result
 * back. The usage cases depend on the watch that runs on the window, so it is stopped after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { apiClient } from '../requests/apiClient.ts'
import { userStore } from '../stores/userStore.ts'
import { readAgeAnswer, requireAdult } from './ageAnswer.ts'
import ConsentDialog from './ConsentDialog.vue'
import { hasAgreed, recordConsent } from './consentLog.ts'
import { openConsent } from './state.ts'
import UsageReminderPopup from './UsageReminderPopup.vue'
import { startUsageWatch } from './usageWatch.ts'

afterEach(() => {
  // Clears the interval and the document listeners of a watch the test started; left running, it
  // would go on adding seconds to the storage in later tests.
  window.__stopUsageWatch?.()
  userStore.loggedIn = false
})

// Only a stored false is refused. The broken text reads as no answer, and requireAdult lets a
// missing answer pass.
test.each([
  ['{"adult":true}', true, true],
  ['{"adult":false}', false, false],
  ['{broken', undefined, true],
])('the stored age answer %s', (stored, answer, passes) => {
  deviceStorage.setText('rerev_age_confirm_v1', stored)
  expect([readAgeAnswer(), requireAdult()]).toEqual([answer, passes])
})

// Each status contradicts the stored answer, except the unverified one, which must leave it as it
// was: false stays false.
test.each([
  [{ verified: true, minor: true }, true, false],
  [{ verified: true, minor: false }, false, true],
  [{ verified: false }, false, false],
])(
  'an identity check that says %j counts for more than the answer "adult: %s"',
  async (status, adult, passes) => {
    fakeService({ '*/realname-status': status })
    deviceStorage.setJson('rerev_age_confirm_v1', { adult })
    startUsageWatch()
    await apiClient.realnameStatus() // By then the watch has its own answer
    await vi.waitFor(() => expect(requireAdult()).toBe(passes))
  },
)

test('consent needs the tick, and a second request refuses the first', async () => {
  fakeService({ '*': {} })
  userStore.loggedIn = true
  const { page, tap, wait } = await mountScreen(ConsentDialog)
  // Opened before the tick, so the tick below belongs to this request and must not carry over to
  // the second.
  const first = openConsent('first', {})
  await wait()
  await page.find('input').setValue(true)
  const second = openConsent('second', {})
  expect(await first).toEqual({ ok: false, itemKey: 'first' })
  await wait()
  // The button is disabled again for the second request, although the box was ticked for the
  // first.
  expect(page.find('button:disabled').text()).toBe('继续')
  await page.find('input').setValue(true)
  await tap('继续')
  expect(await second).toEqual({ ok: true, checked: true, itemKey: 'second' })
})

test('the log keeps the last 500 records', () => {
  fakeService({ '*': {} })
  // With the new record there are 501, and slice(-500) drops item0 alone, so item1 is the oldest
  // left.
  const old = Array.from({ length: 500 }, (_, place) => ({ item_key: `item${place}`, choice: 'agree' }))
  deviceStorage.setJson('rerev_consent_log', old)
  recordConsent('new')
  expect(['item0', 'item1', 'new'].map(hasAgreed)).toEqual([false, true, true])
})

test('only active use counts towards the reminder, whose button starts the count again', async () => {
  fakeService({ '*/realname-status': { verified: true, minor: true } })
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible')
  // Starting at 7110, the ticks after 30 and 60 seconds count and give 7170; exactly 60 idle
  // seconds are still allowed. From 90 seconds on the user is idle, so the rest of the ten minutes
  // adds nothing.
  deviceStorage.setJson('rerev_usage_v1', { seconds: 7110 })
  const { page, tap, wait } = await mountScreen(UsageReminderPopup)
  startUsageWatch()
  await wait(600_000)
  expect(deviceStorage.json('rerev_usage_v1')).toEqual({ seconds: 7170 })
  expect(page.text()).toBe('')
  // The key press renews the activity time, so the next tick counts: 7170 + 30 = 7200, which is
  // the threshold.
  document.dispatchEvent(new Event('keydown'))
  await wait(30_000)
  expect(page.text()).toContain('为了保护未成年人')
  await tap('我知道了')
  expect(deviceStorage.json('rerev_usage_v1')).toEqual({ seconds: 0 })
})
