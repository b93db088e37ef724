/*
 * Checks that no weather request leaves without consent, and that the looked-up weather is kept
 * for the day.
 */
import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate } from '../../kit/time.ts'
import { recordConsent } from '../../shell/compliance/consentLog.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { senseWeather } from './weather.ts'

test('the weather is looked up only with consent, and once a day', async () => {
  // An entry left in storage would let the first call pass without consent or skip the lookup.
  for (const key of ['rerev_consent_log', 'rerev_weather_v1']) deviceStorage.remove(key)
  vi.stubGlobal('AndroidBridge', { getLocation: () => '{"available":true,"lat":30,"lng":120}' })
  const service = fakeService({
    '*/reverse-geocode-client': { locality: '西湖区' },
    '*/v1/forecast': { current: { temperature_2m: 11.6, weather_code: 77, relative_humidity_2m: 80 } },
    'PUT /api/user/weather': {},
  })
  await senseWeather()
  expect([...service.sent('*/reverse-geocode-client'), ...service.sent('*/v1/forecast')]).toEqual([])

  recordConsent('location_precise')
  await senseWeather()
  await senseWeather()
  const weather = { date: localDate(), city: '西湖区', temp: 12, condition: '未知', humidity: 80 }
  // Both calls tell the service, but the second takes its record from the cache. The 11.6 degrees
  // arrive rounded to 12.
  expect(service.bodies('PUT /api/user/weather')).toEqual([weather, weather])
  expect(service.sent('*/v1/forecast')).toHaveLength(1)

  // The city is still known, so the date alone makes this entry stale.
  deviceStorage.setJson('rerev_weather_v1', { ...weather, date: '2026-01-01' })
  await senseWeather()
  expect(service.sent('*/v1/forecast')).toHaveLength(2)
})
