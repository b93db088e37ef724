/** Where the bounds cross, `high` wins. */
export const clamp = (value: number, low = 0, high = 1) => Math.min(high, Math.max(low, value))

/** Cubic, for progress from 0 to 1. */
export const easeInOut = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2)

export const easeOutCubic = (t: number) => 1 - (1 - t) ** 3
