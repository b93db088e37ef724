/*
 * Measures how long the application is really used and raises the reminder. A timer adds to a
 * total in the device storage, so the count survives a reload, and dismissing the reminder sets it
 * back to zero. Starting also asks for the identity status, which may replace the stored age
 * answer.
 */
import { watch } from 'vue'
import { numberOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { apiClient } from '../requests/apiClient.ts'
import { userStore } from '../stores/userStore.ts'
import { takeVerifiedAge } from './ageAnswer.ts'
import { isReminderShown } from './state.ts'

declare global {
  interface Window {
    __stopUsageWatch?: () => void
  }
}

const KEY = 'rerev_usage_v1'
const TICK_SECONDS = 30
const IDLE_MS = 60_000
const REMIND_AT_SECONDS = 7200
const activities = ['click', 'touchstart', 'touchmove', 'keydown', 'input', 'scroll']

export function dismissReminder() {
  isReminderShown.value = false
  deviceStorage.setJson(KEY, { seconds: 0 })
}

/** Counts active use in the foreground until the login ends, and asks for a break after two hours of it. */
export function startUsageWatch() {
  // A second start would otherwise leave two timers counting the same time twice.
  window.__stopUsageWatch?.()
  apiClient.realnameStatus().then(takeVerifiedAge, () => {}) // Else the stored answer counts

  // Starting counts as activity, so the first minute is counted even without a touch.
  let activeAt = Date.now()
  const noteActivity = () => {
    activeAt = Date.now()
  }
  for (const name of activities)
    document.addEventListener(name, noteActivity, { capture: true, passive: true })

  const timer = setInterval(() => {
    // A tick counts whole or not at all: hidden, or more than 60 seconds after the last activity,
    // it adds nothing.
    if (document.visibilityState !== 'visible' || Date.now() - activeAt > IDLE_MS) return
    // Read again at each tick, because dismissReminder may have reset the total in between. A
    // missing number starts from 0.
    const seconds = numberOf(recordOf(deviceStorage.json(KEY)).seconds, 0) + TICK_SECONDS
    deviceStorage.setJson(KEY, { seconds })
    if (seconds >= REMIND_AT_SECONDS) isReminderShown.value = true
  }, TICK_SECONDS * 1000)

  const unwatch = watch(
    () => userStore.loggedIn,
    (isLoggedIn) => isLoggedIn || stop(),
  )
  function stop() {
    unwatch()
    clearInterval(timer)
    // The capture flag must match the one used when adding, or the listeners would stay.
    for (const name of activities) document.removeEventListener(name, noteActivity, true)
    isReminderShown.value = false
  }
  window.__stopUsageWatch = stop
}
