import { createHash, timingSafeEqual } from 'node:crypto'

export const sha256Hex = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex')

/** A constant-time comparison, also for values of different lengths. */
export const isSameSecret = (given: string, right: string) =>
  timingSafeEqual(Buffer.from(sha256Hex(given)), Buffer.from(sha256Hex(right)))
