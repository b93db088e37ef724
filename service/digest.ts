import { createHash, timingSafeEqual } from 'node:crypto'

export const sha256Hex = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex')

/** Takes the same time wherever the two differ, and whatever their lengths. */
export const isSameSecret = (given: string, right: string) =>
  timingSafeEqual(Buffer.from(sha256Hex(given)), Buffer.from(sha256Hex(right)))
