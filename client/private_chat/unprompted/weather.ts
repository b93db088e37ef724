/*
 * Finds the weather at the user's position and passes it to the service, provided the user has
 * agreed to being located. The record is kept on the device under its date, so later calls on that
 * day send the stored one. Consent comes first, then the cache, and the position is asked for
 * last.
 */
import type { WeatherRecord } from '../../../contract/chat/privateChat.ts'
import { optionalNumber, recordOf } from '../../../contract/fields.ts'
import { askForecast, askPlaceName, askPosition, homeCondition, type Position } from '../../home/weather.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate } from '../../kit/time.ts'
import { askConsent, hasAgreed, recordConsent } from '../../shell/compliance/consentLog.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { privateChatClient } from '../privateChatClient.ts'

const CONSENT = 'location_precise'
const CACHE_KEY = 'rerev_weather_v1'

async function mayLocate() {
  if (hasAgreed(CONSENT)) return true
  const { ok } = await askConsent(CONSENT, {
    title: '位置信息授权',
    body: '为了让 AI 知道你所在城市的天气与时间，我们需要获取你的精确定位。获取后，坐标将发送给第三方天气服务（BigDataCloud 逆地理编码、Open-Meteo 天气数据）并可能上传至我们的服务器供 AI 聊天感知使用。你也可以选择不使用定位。',
    checkboxText:
      '我已阅读并单独同意：获取我的精确定位并发送上述第三方天气服务与我们的服务器（未勾选将不获取定位）',
  })
  if (ok) recordConsent(CONSENT)
  else showToast('未授权定位，天气感知已关闭，可在对话设置重新授权', 'info')
  return ok
}

async function lookUp(position: Position): Promise<WeatherRecord> {
  const city = await askPlaceName(position)
  // A failed forecast still leaves a record with the city, an empty condition and nulls for the
  // numbers.
  const current = await askForecast(position, 'temperature_2m,weather_code,relative_humidity_2m').catch(
    () => undefined,
  )
  // Null keeps an unknown temperature apart from a real 0.
  const temperature = optionalNumber(current?.temperature_2m)
  return {
    date: localDate(),
    city,
    temp: temperature === undefined ? null : Math.round(temperature),
    condition: current ? homeCondition(Number(current.weather_code)) : '',
    humidity: optionalNumber(current?.relative_humidity_2m) ?? null,
  }
}

/** Tells the service the weather where the user is, so that agents know it. It is looked up once a day. */
export async function senseWeather() {
  if (!(await mayLocate())) return
  let weather: object = recordOf(deviceStorage.json(CACHE_KEY))
  const { date, city } = recordOf(weather)
  // A record without a city doesn't count as today's, so the next call looks it up again.
  if (date !== localDate() || !city) {
    const position = askPosition()
    // Nothing is cached here, so the next call asks for the position again.
    if (!position) return
    weather = await lookUp(position)
    deviceStorage.setJson(CACHE_KEY, weather)
  }
  await privateChatClient.tellWeather(weather).catch(() => {}) // The next opening tells it again
}
