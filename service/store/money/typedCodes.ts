import { randomInt } from 'node:crypto'

/** Without 0, O, 1 and I, which people mix up. */
const chars = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ'

/** A random code for people to read and type. */
export const typedCode = (length: number) =>
  Array.from({ length }, () => chars[randomInt(chars.length)]).join('')
