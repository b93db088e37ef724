import { textEncodingsOf } from '../../../contract/characters/imports.ts'

/** Rejects for a file that can't be read, or in an encoding that nobody knows. */
export async function readTextFile(file: File) {
  const text = await file.text()
  // A file that was cut off may end within a character
  if (/^[^\ufffd]*\ufffd?$/.test(text)) return text
  const bytes = new Uint8Array(await file.arrayBuffer())
  for (const encoding of textEncodingsOf(bytes)) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes)
    } catch {} // The next encoding may fit
  }
  throw new Error('认不出文字编码')
}
