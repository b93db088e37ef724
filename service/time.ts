export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

/** The last midnight, in the phone's own time zone. */
export const dayStart = (moment: number) => new Date(moment).setHours(0, 0, 0, 0)
