import { DAY_MS, MINUTE_MS } from '../../time.ts'

/** Latitude and longitude of the place that a time zone is named after, for the zones where most people live. */
const places: Record<string, readonly [latitude: number, longitude: number]> = {
  'Asia/Shanghai': [31.2, 121.5],
  'Asia/Chongqing': [29.6, 106.6],
  'Asia/Urumqi': [43.8, 87.6],
  'Asia/Hong_Kong': [22.3, 114.2],
  'Asia/Macau': [22.2, 113.5],
  'Asia/Taipei': [25, 121.5],
  'Asia/Singapore': [1.3, 103.9],
  'Asia/Kuala_Lumpur': [3.2, 101.7],
  'Asia/Bangkok': [13.8, 100.5],
  'Asia/Ho_Chi_Minh': [10.8, 106.7],
  'Asia/Manila': [14.6, 121],
  'Asia/Jakarta': [-6.2, 106.8],
  'Asia/Tokyo': [35.7, 139.7],
  'Asia/Seoul': [37.6, 127],
  'Asia/Kolkata': [22.5, 88.4],
  'Asia/Calcutta': [22.5, 88.4],
  'Asia/Dubai': [25.3, 55.3],
  'Europe/Moscow': [55.8, 37.6],
  'Europe/Istanbul': [41, 29],
  'Europe/Berlin': [52.5, 13.4],
  'Europe/Paris': [48.9, 2.3],
  'Europe/Madrid': [40.4, -3.7],
  'Europe/Rome': [41.9, 12.5],
  'Europe/London': [51.5, -0.1],
  'Africa/Cairo': [30.1, 31.3],
  'Africa/Lagos': [6.5, 3.4],
  'Africa/Johannesburg': [-26.3, 28],
  'America/New_York': [40.7, -74],
  'America/Toronto': [43.7, -79.4],
  'America/Chicago': [41.9, -87.7],
  'America/Denver': [39.7, -105],
  'America/Los_Angeles': [34.1, -118.2],
  'America/Vancouver': [49.3, -123.1],
  'America/Mexico_City': [19.4, -99.2],
  'America/Sao_Paulo': [-23.5, -46.6],
  'Australia/Sydney': [-33.9, 151.2],
  'Australia/Melbourne': [-37.8, 145],
  'Australia/Perth': [-32, 115.9],
  'Pacific/Auckland': [-36.9, 174.8],
}

const radians = Math.PI / 180
/** Refraction and the sun's own size let it be seen a little longer. */
const zenith = 90.833 * radians

interface LocalTime {
  /** YYYY-MM-DD */
  date: string
  /** HH:MM */
  time: string
}

/** The clock on the wall of a time zone. */
function localTime(at: number, timeZone: string): LocalTime {
  const [date = '', time = ''] = new Date(at).toLocaleString('sv-SE', { timeZone }).split(' ')
  return { date, time: time.slice(0, 5) }
}

function placeOf(timeZone: string, at: number) {
  const known = places[timeZone]
  if (known) return known
  // Estimate for other zones: the longitude from the UTC offset, and a typical latitude
  const { date, time } = localTime(at, timeZone)
  const hoursAhead = (Date.parse(`${date}T${time}Z`) - at) / (60 * MINUTE_MS)
  return [35, Math.round(hoursAhead) * 15] as const
}

/**
 * Sunrise and sunset of the day that a time zone has at this moment, by the general solar position equations of the
 * NOAA; good to a few minutes.
 */
export function sunTimes(at: number, timeZone: string) {
  const { date } = localTime(at, timeZone)
  const [latitude, longitude] = placeOf(timeZone, at)
  const midnight = Date.parse(date)
  const dayOfYear = (midnight - Date.UTC(Number(date.slice(0, 4)), 0, 1)) / DAY_MS
  const year = (2 * Math.PI * dayOfYear) / 365

  const equationOfTime =
    229.18 *
    (0.000075 +
      0.001868 * Math.cos(year) -
      0.032077 * Math.sin(year) -
      0.014615 * Math.cos(2 * year) -
      0.040849 * Math.sin(2 * year))
  const declination =
    0.006918 -
    0.399912 * Math.cos(year) +
    0.070257 * Math.sin(year) -
    0.006758 * Math.cos(2 * year) +
    0.000907 * Math.sin(2 * year) -
    0.002697 * Math.cos(3 * year) +
    0.00148 * Math.sin(3 * year)
  const halfDay =
    Math.acos(
      Math.cos(zenith) / (Math.cos(latitude * radians) * Math.cos(declination)) -
        Math.tan(latitude * radians) * Math.tan(declination),
    ) / radians

  const noon = 720 - 4 * longitude - equationOfTime
  const clock = (minutes: number) => localTime(midnight + minutes * MINUTE_MS, timeZone).time
  return { date, sunrise: clock(noon - 4 * halfDay), sunset: clock(noon + 4 * halfDay) }
}
