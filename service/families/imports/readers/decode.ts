import { textEncodingsOf } from '../../../../contract/characters/imports.ts'
import { breathe } from '../breathe.ts'
import { unreadable } from './conversation.ts'

const PIECE = 256 * 1024
const controlCharacter = /[^\P{Cc}\t\n\r\f\u0080-\u009f]/u

function* decodedAs(encoding: string, bytes: Uint8Array) {
  const decoder = new TextDecoder(encoding, { fatal: true })
  for (let at = 0; at < bytes.length; at += PIECE)
    yield decoder.decode(bytes.subarray(at, at + PIECE), { stream: true })
}

async function isIn(encoding: string, bytes: Uint8Array) {
  let start: string | undefined
  try {
    for (const piece of decodedAs(encoding, bytes)) {
      start ??= piece.slice(0, 2000)
      await breathe()
    }
  } catch {
    return false
  }
  return !controlCharacter.test(start ?? '')
}

/**
 * The pieces are decoded anew whenever they are asked for: all of them together would take twice the memory of the bytes.
 */
export async function decodeText(bytes: Uint8Array): Promise<Iterable<string>> {
  for (const encoding of textEncodingsOf(bytes))
    if (await isIn(encoding, bytes)) return { [Symbol.iterator]: () => decodedAs(encoding, bytes) }
  throw unreadable('认不出这个文件，可能已加密')
}
