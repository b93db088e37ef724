import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { recordConsent } from '../../shell/compliance/consentLog.ts'
import { question } from '../../shell/notices/notices.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { readStepsToday } from './desk/steps.ts'
import { useWeather } from './desk/useWeather.ts'
import WaterWidget from './desk/WaterWidget.vue'
import WidgetBody from './WidgetBody.vue'

test('the cups of yesterday are not carried over midnight', async () => {
  deviceStorage.setJson('rerev_water_v1', { date: '2026-01-05', count: 8 })
  const { screen, tap, wait } = await mountScreen(WaterWidget)
  await tap('喝水')
  expect(screen.text()).toContain('8/8 杯')

  vi.setSystemTime(new Date(2026, 0, 6, 0, 0, 1))
  await wait(1000)
  expect(screen.text()).toContain('0/8 杯')
  await tap('喝水')
  expect(deviceStorage.json('rerev_water_v1')).toEqual({ date: '2026-01-06', count: 1 })
})

test('each note on the desk keeps its own text, and all begin with the one that they shared', async () => {
  deviceStorage.setText('rerev_note_v1', '买牛奶')
  const note = (id: string) =>
    mountScreen(WidgetBody, { props: { widgetKey: 'note', blk: { id, type: 'widget', page: 2 } } })
  const first = await note('widget:note_1')
  await vi.dynamicImportSettled()
  await first.wait()
  await first.tap('买牛奶')
  await first.page.get('textarea').setValue('还书')
  await first.tap('保存')
  first.screen.unmount()
  expect((await note('widget:note_2')).screen.text()).toContain('买牛奶')
  expect((await note('widget:note_1')).screen.text()).toContain('还书')
})

test('the first day of an anniversary is not replaced by a stray tap', async () => {
  deviceStorage.setText('rerev_anniv_date_widget:anniv:1', '2024-02-14')
  fakeService({ 'GET */list': { agents: [] } })
  const blk = { id: 'widget:anniv:1', type: 'widget', page: 2 }
  const { screen, tap, wait } = await mountScreen(WidgetBody, { props: { widgetKey: 'anniv', blk } })
  await vi.dynamicImportSettled()
  await tap('(设为今天)')
  expect(screen.text()).toContain('始于 2024-02-14')
  question.answer(true)
  await wait()
  expect(screen.text()).toContain('始于 2026-01-05')
})

test('a countdown that nobody has set leads to the next new year', async () => {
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
  expect(today).toEqual([0, 400, 0, undefined])
})

test('the weather comes once the position is granted', async () => {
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
  window.__onLocationPermission?.()
  await wait(10)
  expect(state.weather.value).toMatchObject({
    place: '当前位置',
    temperature: '21°',
    condition: '雷雨',
    glyph: '🌧️',
    humidity: '80%',
    wind: '3 km/h',
  })
})
