/*
 * Looks up the weather at the device's position and turns it into texts that are ready to show.
 * lookUp fills the refs for reading, place and error, and weatherTexts joins them into one
 * computed value, with stand-by texts for whatever is missing. The permission listener and the
 * desk's timer both run the same lookUp.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { optionalNumber } from '../../../../contract/fields.ts'
import { MINUTE_MS } from '../../../kit/time.ts'
import { hasAgreed } from '../../../shell/compliance/consentLog.ts'
import {
  askForecast,
  askPlaceName,
  askPosition,
  homeCondition,
  onLocationPermission,
  weatherGlyph,
} from '../../weather.ts'
import { useRepeat } from '../useRepeat.ts'

interface Weather {
  temperature: number
  condition: string
  humidity?: number
  wind?: number
}

/**
 * A forecast without a temperature counts as none. Humidity and wind may be missing, and then show
 * as '--'.
 */
function weatherOf(current: Record<string, unknown>): Weather | undefined {
  const temperature = optionalNumber(current.temperature_2m)
  if (temperature === undefined) return undefined
  return {
    temperature: Math.round(temperature),
    condition: homeCondition(optionalNumber(current.weather_code) ?? -1),
    humidity: optionalNumber(current.relative_humidity_2m),
    wind: optionalNumber(current.wind_speed_10m),
  }
}

const weatherTexts = (weather: Weather | undefined, place: string, error: string) => ({
  isKnown: weather !== undefined,
  error,
  place: error || place || '定位中…',
  /** Empty while loading. */
  condition: error || weather?.condition || '',
  glyph: weatherGlyph(weather?.condition),
  temperature: `${weather?.temperature ?? '--'}°`,
  humidity: weather?.humidity === undefined ? '--' : `${weather.humidity}%`,
  wind: weather?.wind === undefined ? '--' : `${Math.round(weather.wind)} km/h`,
})

export type WeatherTexts = ReturnType<typeof weatherTexts>

/** Looks the weather up now and whenever the position is granted. Only the home screen asks for the consent. */
export function useWeather() {
  const weather = shallowRef<Weather>()
  const place = ref('')
  const error = ref('')

  async function lookUp() {
    // Without consent the refs stay as they are, so at first the place reads '定位中…'.
    if (!hasAgreed('location_precise')) return
    const position = askPosition()
    error.value = position ? '' : '无法获取位置'
    // The old reading goes too, or its temperature would stand beside the error.
    if (!position) {
      place.value = ''
      weather.value = undefined
      return
    }
    place.value = await askPlaceName(position)
    const current = await askForecast(position).catch(() => undefined)
    // A failed or unusable forecast keeps the last reading, so a renewal that fails doesn't blank
    // the widget.
    weather.value = (current && weatherOf(current)) ?? weather.value
  }

  // Ends the listening together with the scope, so call this during a component's setup.
  onScopeDispose(onLocationPermission(() => void lookUp()))
  void lookUp()
  return { weather: computed(() => weatherTexts(weather.value, place.value, error.value)), lookUp }
}

/** On the desk it is also renewed every half hour. */
export function useDeskWeather() {
  const lookup = useWeather()
  useRepeat(30 * MINUTE_MS, lookup.lookUp)
  return lookup
}
