/*
 * Mounts desk widgets and the code behind them on prepared storage, a fake service and a stubbed
 * phone bridge, then checks what they show and store. The expected dates rely on the test clock
 * standing at 2026-01-05 unless a test sets another time. Notes are opened through `openNotes`,
 * which draws the preview together with the blocks.
 */
import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { recordConsent } from '../../shell/compliance/consentLog.ts'
import { question } from '../../shell/notices/notices.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { setBlocks } from '../launcher/launcherStore.ts'
import { readStepsToday } from './desk/steps.ts'
import { useWeather } from './desk/useWeather.ts'
import WaterWidget from './desk/WaterWidget.vue'
import WidgetBody from './WidgetBody.vue'

test('the cups of yesterday are not carried over midnight', async () => {
  deviceStorage.setJson('rerev_water_v1', { date: '2026-01-05', count: 8 })
  const { screen, tap, wait } = await mountScreen(WaterWidget)
  await tap('喝水')
  // Eight is the goal, so a further tap adds no ninth cup.
  expect(screen.text()).toContain('8/8 杯')

  vi.setSystemTime(new Date(2026, 0, 6, 0, 0, 1))
  // The widget stays mounted past midnight and has to notice the new day before anyone taps it.
  await wait(1000)
  expect(screen.text()).toContain('0/8 杯')
  await tap('喝水')
  expect(deviceStorage.json('rerev_water_v1')).toEqual({ date: '2026-01-06', count: 1 })
})

/** Puts notes on the desk and opens them and the preview, which shows its text first. */
async function openNotes(...ids: string[]) {
  const blocks = ids.map((id) => ({ id, type: 'widget' as const, page: 2, widgetKey: 'note' }))
  setBlocks(blocks)
  // Without `blk` the widget is a preview.
  const open = (blk?: object) => mountScreen(WidgetBody, { props: { widgetKey: 'note', blk } })
  await open() // The code of a kind loads when it is first drawn
  await vi.dynamicImportSettled()
  const notes = [await open()]
  for (const block of blocks) notes.push(await open(block))
  const write = async (place: number, old: string, text: string) => {
    await notes[place]?.tap(old)
    await notes[place]?.page.get('textarea').setValue(text)
    await notes[place]?.tap('保存')
  }
  // `texts` is read once at opening, so the effect of `write` shows only after opening the notes
  // again.
  return { write, texts: notes.map(({ screen }) => screen.get('.memo-text').text()) }
}

test('a note shares its text with the preview, a second one has its own, and none is lost when one leaves', async () => {
  deviceStorage.setText('rerev_note_v1', '买牛奶')
  const { write, texts } = await openNotes('a', 'b')
  expect(texts).toEqual(['买牛奶', '买牛奶', '买牛奶'])
  // Place 0 is the preview and 1 is 'a', so this writes to 'b' and leaves the other two alone.
  await write(2, '买牛奶', '还书')
  await write(0, '买牛奶', '浇花')
  expect((await openNotes('a', 'b')).texts).toEqual(['浇花', '浇花', '还书'])
  expect(deviceStorage.text('rerev_note_v1')).toBe('浇花')

  // With 'a' gone, 'b' is the first note and the preview takes over its text. The text of 'a'
  // waits until 'c' arrives as second note.
  expect((await openNotes('b')).texts).toEqual(['还书', '还书'])
  expect((await openNotes('b', 'c')).texts).toEqual(['还书', '还书', '浇花'])
  // Even an emptied desk loses nothing: two new notes take up both texts in the same order.
  setBlocks([])
  expect((await openNotes('d', 'e')).texts).toEqual(['还书', '还书', '浇花'])
})

test('a note whose text stands under a key of its own is still read, and what the preview held waits', async () => {
  deviceStorage.setText('rerev_note_v1', '在组件页写的')
  deviceStorage.setText('rerev_note_v1_a', '买橘子')
  // The text under the key ending in the block's id wins and shows in the preview too. The one
  // under the shared key turns up again with a second note.
  expect((await openNotes('a')).texts).toEqual(['买橘子', '买橘子'])
  expect((await openNotes('a', 'b')).texts).toEqual(['买橘子', '买橘子', '在组件页写的'])
})

test('the first day of an anniversary is not replaced by a stray tap', async () => {
  // The key ends with the block's id, which is how `blk` below finds its date.
  deviceStorage.setText('rerev_anniv_date_widget:anniv:1', '2024-02-14')
  fakeService({ 'GET */list': { agents: [] } })
  const blk = { id: 'widget:anniv:1', type: 'widget', page: 2 }
  const { screen, tap, wait } = await mountScreen(WidgetBody, { props: { widgetKey: 'anniv', blk } })
  await vi.dynamicImportSettled()
  await tap('(设为今天)')
  // The tap has only raised a question; the date changes once that is answered with yes.
  expect(screen.text()).toContain('始于 2024-02-14')
  question.answer(true)
  await wait()
  expect(screen.text()).toContain('始于 2026-01-05')
})

test('a countdown that nobody has set leads to the next new year', async () => {
  // Months count from 0, so this is noon on 30 December. New year is 36 hours away, yet the widget
  // counts calendar days and shows 2.
  const now = new Date(2027, 11, 30, 12)
  const { screen } = await mountScreen(WidgetBody, { props: { widgetKey: 'countdown' }, now })
  await vi.dynamicImportSettled()
  expect(screen.text()).toMatch(/元旦倒计时.*2天2028-01-01/s)
})

test('steps count from the first reading of the day, and never below zero', () => {
  deviceStorage.setJson('rerev_steps_base_v1', { date: '2020-01-01', total: 5 })
  const today = [9000, 9400, 30, undefined].map((steps) => {
    vi.stubGlobal('AndroidBridge', { getStepCount: () => JSON.stringify({ available: true, steps }) })
    return readStepsToday()
  })
  // The base of another day is dropped, so 9000 becomes the new one and gives 0. Then 9400 gives
  // 400, and 30, being below the base, gives 0. A reading without steps gives undefined.
  expect(today).toEqual([0, 400, 0, undefined])
})

test('the weather comes once the position is granted', async () => {
  // `getLocation` reads this variable at each call, so assigning it later changes the phone's
  // answer.
  let position: object = { available: false, reason: 'permission' }
  const requestLocationPermission = vi.fn<() => void>()
  vi.stubGlobal('AndroidBridge', { getLocation: () => JSON.stringify(position), requestLocationPermission })
  fakeService({
    'GET */v1/forecast': {
      current: { temperature_2m: 20.5, weather_code: 95, relative_humidity_2m: 80, wind_speed_10m: 3.4 },
    },
  })
  recordConsent('location_precise')
  const { state, wait } = await mountComposable(useWeather)
  expect(state.weather.value).toMatchObject({ place: '无法获取位置', temperature: '--°' })
  expect(requestLocationPermission).toHaveBeenCalledOnce()

  position = { available: true, lat: 30, lng: 120 }
  // Plays the phone's part after the user agrees, which makes the registered lookup run again.
  window.__onLocationPermission?.()
  await wait(10)
  // 20.5 is rounded to 21 and 3.4 to 3. No place name is supplied, so the general wording stands
  // in for it.
  expect(state.weather.value).toMatchObject({
    place: '当前位置',
    temperature: '21°',
    condition: '雷雨',
    glyph: '🌧️',
    humidity: '80%',
    wind: '3 km/h',
  })
})
