import { breathe } from '../breathe.ts'
import { unreadable } from './conversation.ts'

const PIECE = 256 * 1024
const controlCharacter = /[^\P{Cc}\t\n\r\f\u0080-\u009f]/u

function encodingsOf([first, second]: Uint8Array) {
  if (first === 0xff && second === 0xfe) return ['utf-16le']
  if (first === 0xfe && second === 0xff) return ['utf-16be']
  return ['utf-8', 'gb18030']
}

async function decodeAs(encoding: string, bytes: Uint8Array) {
  const decoder = new TextDecoder(encoding, { fatal: true })
  const pieces: string[] = []
  try {
    for (let at = 0; at < bytes.length; at += PIECE) {
      pieces.push(decoder.decode(bytes.subarray(at, at + PIECE), { stream: true }))
      await breathe()
    }
  } catch {
    return undefined // Not this encoding
  }
  return pieces
}

/**
 * Exports come in UTF-8, and from older phones and computers in GB 18030 or UTF-16. The text stays in pieces, since
 * joining 20 MB is one long step.
 */
export async function decodeText(bytes: Uint8Array): Promise<string[]> {
  for (const encoding of encodingsOf(bytes)) {
    const pieces = await decodeAs(encoding, bytes)
    if (pieces && !controlCharacter.test(pieces[0]?.slice(0, 2000) ?? '')) return pieces
  }
  throw unreadable('认不出这个文件，可能已加密')
}
