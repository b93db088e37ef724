/*
 * Keeps the last known weather at the user's position and hands out only its condition. A lookup
 * needs consent first, then a position, and then asks for the place name and the forecast at the
 * same time. Lookups start on a location permission event, every 30 minutes and whenever the
 * caller asks for one.
 */
import { onScopeDispose } from 'vue'
import { askConsent, hasAgreed, recordConsent } from '../../shell/compliance/consentLog.ts'
import { askForecast, askPlaceName, askPosition, homeCondition, onLocationPermission } from '../weather.ts'

const EVERY_MS = 30 * 60_000
const CONSENT = 'location_precise'
const consentText = {
  title: '位置信息授权',
  body: '为了让 AI 知道你所在城市的天气与时间，我们需要获取你的精确定位。获取后，坐标将发送给第三方天气服务（BigDataCloud 逆地理编码、Open-Meteo 天气数据）并可能上传至我们的服务器供 AI 聊天感知使用。你也可以选择不使用定位。',
  checkboxText:
    '我已阅读并单独同意：获取我的精确定位并发送上述第三方天气服务与我们的服务器（未勾选将不获取定位）',
}

interface HomeWeather {
  /** Whole degrees Celsius. */
  temp: number
  condition: string
  city: string
}

/**
 * A given consent is recorded, so later lookups pass without a question. A refusal isn't recorded
 * here, and the next lookup asks again.
 */
async function mayAskPosition(): Promise<boolean> {
  if (hasAgreed(CONSENT)) return true
  if (!(await askConsent(CONSENT, consentText)).ok) return false
  recordConsent(CONSENT)
  return true
}

/** Weather at the phone's location, for the native home screen. Nothing is requested before the user consents. */
export function useHomeWeather() {
  let weather: HomeWeather | undefined

  async function lookupHomeWeather() {
    if (!(await mayAskPosition())) return
    const position = askPosition()
    if (!position) {
      // Without a position the old weather is dropped, while a failed request keeps it.
      weather = undefined
      return
    }
    try {
      // If either request rejects, neither answer is used, so a new city is never paired with an
      // old temperature.
      const [city, current] = await Promise.all([askPlaceName(position), askForecast(position)])
      if (!current) return
      const temp = Math.round(Number(current.temperature_2m))
      weather = { temp, condition: homeCondition(Number(current.weather_code)), city }
    } catch {
      // The last known weather stays
    }
  }

  const endLookups = onLocationPermission(() => void lookupHomeWeather())
  const timer = setInterval(() => void lookupHomeWeather(), EVERY_MS)
  onScopeDispose(() => {
    endLookups()
    clearInterval(timer)
  })
  return { lookupHomeWeather, condition: () => weather?.condition }
}
