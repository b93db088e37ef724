import { scalePicture, toDataUrl } from '../../kit/pictures.ts'

const LONGEST_TEXT = 2_600_000

/** A picked picture as a JPEG data address, small enough to be stored as text. Rejects when it can't be decoded. */
export async function compressBackground(file: Blob): Promise<string> {
  const address = await toDataUrl(await scalePicture(file, { side: 1280, quality: 0.82 }))
  if (address.length <= LONGEST_TEXT) return address
  return toDataUrl(await scalePicture(file, { side: 1024, quality: 0.75 }))
}
