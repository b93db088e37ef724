/*
 * Drives the theme module through the real document and local storage, with a faked clock and a
 * fake service. The module keeps the chosen theme between tests, and a day or night mode already
 * set on the root element is not applied again. The hooks therefore reset both around each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../testing/fakeService.ts'
import { getThemeId, onThemeChange, setTheme, startTheme, syncDayNight } from './theme.ts'

const root = document.documentElement
const sunTimes = vi.fn<() => object>()

/** Local time; the month counts from 1. */
const at = (month: number, day: number, time: string) => {
  const [hours, minutes] = time.split(':').map(Number)
  vi.setSystemTime(new Date(2026, month - 1, day, hours, minutes))
}

beforeEach(() => {
  vi.useFakeTimers()
  // Any code but 0 makes the module discard the reply, so the season table decides unless a test
  // supplies sun times.
  sunTimes.mockReturnValue({ code: 1 })
  fakeService({ '*': () => sunTimes() })
  delete root.dataset.theme
})
afterEach(() => {
  vi.useRealTimers()
  window.__storyNightLock = undefined
  setTheme('default')
  delete root.dataset.theme
})

// The cases sit on the edges of the table: in July night begins at minute 1170, which is 19:30 and
// already counts as night. December's day begins at 465, or 07:45, and April's night at 1110, or
// 18:30.
test.each([
  [7, '06:00', 'day'],
  [7, '19:29', 'day'],
  [7, '19:30', 'night'],
  [12, '07:44', 'night'],
  [12, '07:45', 'day'],
  [4, '18:30', 'night'],
])('in month %i at %s it is %s while the sun times are unknown', (month, time, mode) => {
  at(month, 15, time)
  syncDayNight()
  expect(root.dataset.theme).toBe(mode)
})

test('the sun of today decides from the next minute on', async () => {
  at(7, 15, '18:39')
  sunTimes.mockReturnValue({ code: 0, date: '2026-07-15', sunrise: '06:10', sunset: '18:40' })
  // The first decision still uses the season and only sends for the sun times. One interval later
  // it is 18:40, exactly sunset; by the season table it would be day until 19:30.
  startTheme()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(root.dataset.theme).toBe('night')

  at(7, 15, '06:39')
  syncDayNight()
  expect(root.dataset.theme).toBe('night')
  // Sunrise at 06:10 plus the 30 minutes of dawn.
  at(7, 15, '06:40')
  syncDayNight()
  expect(root.dataset.theme).toBe('day')

  at(7, 16, '18:45')
  syncDayNight()
  expect(root.dataset.theme).toBe('day') // Yesterday's sunset no longer counts
})

test("the user's choice holds for today, but a story is read at night", () => {
  at(7, 15, '12:00')
  localStorage.setItem('theme_manualMode', JSON.stringify({ mode: 'night', date: '2026-07-15' }))
  syncDayNight()
  expect(root.dataset.theme).toBe('night')

  at(7, 16, '12:00')
  syncDayNight()
  expect(root.dataset.theme).toBe('day')
  expect(localStorage.getItem('theme_manualMode')).toBeNull()

  localStorage.setItem('theme_manualMode', JSON.stringify({ mode: 'day', date: '2026-07-16' }))
  // The lock is asked before the manual choice, so the stored 'day' loses.
  window.__storyNightLock = true
  syncDayNight()
  expect(root.dataset.theme).toBe('night')
})

test('an unknown theme is remembered and shows the first one', () => {
  const seen: string[] = []
  const forget = onThemeChange(({ id }) => seen.push(id))
  setTheme('sakura')
  setTheme('gone')
  forget()
  setTheme('mint')

  // Listeners get the theme actually shown, hence 'default' for the unknown id, while `getThemeId`
  // goes on returning 'gone'.
  expect(seen).toEqual(['sakura', 'default'])
  setTheme('gone')
  expect(getThemeId()).toBe('gone')
  expect(root.style.getPropertyValue('--bg')).toBe('#ffffff')
})

test('the look of an earlier version is taken over', () => {
  localStorage.setItem('zq_themeId', JSON.stringify({ data: 'ocean', ts: 1 }))
  // Not a stamped record, so nothing can be carried over, but the old key has to disappear all the
  // same.
  localStorage.setItem('zq_chatBgImage', 'damaged')
  startTheme()
  expect(getThemeId()).toBe('ocean')
  expect(Object.keys(localStorage).filter((key) => key.startsWith('zq_'))).toEqual([])
})
