import { geocodingBase, weatherBase } from '../shell/config.ts'
import { callNative, hasNative } from '../shell/native/nativeBridge.ts'

export interface Position {
  lat: number
  lng: number
}

/** What the home screen calls the weather codes of the forecast service. */
const homeConditions: [codes: number[], condition: string][] = [
  [[0, 1], '晴'],
  [[2], '多云'],
  [[3], '阴'],
  [[45, 48], '雾'],
  [[51, 53, 55], '毛毛雨'],
  [[61], '小雨'],
  [[63], '中雨'],
  [[65], '大雨'],
  [[71], '小雪'],
  [[73], '中雪'],
  [[75], '大雪'],
  [[80, 81], '阵雨'],
  [[82], '强阵雨'],
  [[95, 96, 99], '雷雨'],
]

export const homeCondition = (code: number) =>
  homeConditions.find(([codes]) => codes.includes(code))?.[1] ?? '未知'

/** The widget catalogue distinguishes more conditions, and treats unknown codes as fair. */
const catalogueConditions: typeof homeConditions = [
  [[1], '多云'],
  [[2, 3], '阴'],
  [[45, 48], '雾'],
  [[51, 53, 55, 56, 57], '毛毛雨'],
  [[61], '小雨'],
  [[63], '中雨'],
  [[65], '大雨'],
  [[66, 67], '冻雨'],
  [[71], '小雪'],
  [[73], '中雪'],
  [[75], '大雪'],
  [[77], '雪'],
  [[80, 81], '阵雨'],
  [[82], '强阵雨'],
  [[85, 86], '阵雪'],
  [[95, 96, 99], '雷阵雨'],
]

export const catalogueCondition = (code: number) =>
  catalogueConditions.find(([codes]) => codes.includes(code))?.[1] ?? '晴'

/** Rain before thunder: a thunderstorm shows as rain. */
const glyphs = [
  ['雨', '🌧️'],
  ['雪', '❄️'],
  ['阴', '☁️'],
  ['云', '⛅'],
  ['晴', '☀️'],
  ['雾', '🌫️'],
  ['雷', '⛈️'],
] as const

export const weatherGlyph = (condition?: string) =>
  condition === undefined ? '☀️' : (glyphs.find(([part]) => condition.includes(part))?.[1] ?? '⛅')

/** Undefined when the phone doesn't tell; it is asked for its permission then, if that is what is missing. */
export function askPosition({ mayAskPermission = true } = {}): Position | undefined {
  if (!hasNative('getLocation')) return undefined
  try {
    const { available, lat, lng, reason } = JSON.parse(callNative('getLocation') || '{}')
    if (available === true && typeof lat === 'number' && typeof lng === 'number') return { lat, lng }
    if (reason === 'permission' && mayAskPermission) callNative('requestLocationPermission')
  } catch {
    // An unreadable answer counts as no position
  }
  return undefined
}

async function ask(base: string, path: string, query: Record<string, string>) {
  const response = await fetch(`${base}${path}?${new URLSearchParams(query)}`)
  if (!response.ok) throw new Error(`${path} answered ${response.status}`)
  return response.json() as Promise<Record<string, unknown>>
}

export async function askPlaceName({ lat, lng }: Position): Promise<string> {
  const query = { latitude: String(lat), longitude: String(lng), localityLanguage: 'zh' }
  try {
    const { city, locality, principalSubdivision } = await ask(
      geocodingBase,
      '/data/reverse-geocode-client',
      query,
    )
    const names = [city, locality, principalSubdivision]
    return names.find((name): name is string => typeof name === 'string' && name !== '') ?? '当前位置'
  } catch {
    return '当前位置'
  }
}

/** The forecast's `current` block; undefined when it has none. */
export async function askForecast(
  { lat, lng }: Position,
  current = 'temperature_2m,weather_code,relative_humidity_2m,wind_speed_10m',
): Promise<Record<string, unknown> | undefined> {
  const query = { latitude: String(lat), longitude: String(lng), current, timezone: 'auto' }
  const answer = await ask(weatherBase, '/v1/forecast', query)
  return typeof answer.current === 'object' && answer.current ? { ...answer.current } : undefined
}

const lookups = new Set<() => void>()

/** Registers a lookup to run when the location permission is granted. Returns the function that unregisters it. */
export function onLocationPermission(lookup: () => void): () => void {
  lookups.add(lookup)
  window.__onLocationPermission = () => {
    for (const one of lookups) one()
  }
  return () => lookups.delete(lookup)
}
