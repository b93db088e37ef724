/** A moment in the phone's own time zone, as "2026-03-07 09:05:00". */
export function localTime(moment: number): string {
  const offset = new Date(moment).getTimezoneOffset() * 60_000
  return new Date(moment - offset).toISOString().slice(0, 19).replace('T', ' ')
}

/** As "2026-03-07". */
export const localDay = (moment: number) => localTime(moment).slice(0, 10)
