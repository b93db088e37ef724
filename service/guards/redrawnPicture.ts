import type { Metadata, Sharp } from 'sharp'
import { workQueue } from '../workQueue.ts'
import { Refusal } from './refusal.ts'

/** Some fifty million pixels. A file of one megabyte can unpack to more than the memory holds. */
const MOST_UNPACKED = 200 * 1024 * 1024

const oneByOne = workQueue()

async function redraw(bytes: Uint8Array, draw: (picture: Sharp, about: Metadata) => Sharp) {
  const { default: sharp } = await import('sharp')
  const about = await sharp(bytes)
    .metadata()
    .catch(() => undefined)
  if (!about) return undefined
  const { format, isProgressive, width, height, channels, depth } = about
  const unpacked = width * height * channels * (depth === 'uchar' ? 1 : 2)
  // An ordinary JPEG is read strip by strip, whatever its size
  if (unpacked > MOST_UNPACKED && (format !== 'jpeg' || isProgressive))
    throw new Refusal(413, '图片尺寸太大，请换一张小一点的')
  return draw(sharp(bytes), about)
    .toBuffer({ resolveWithObject: true })
    .catch(() => undefined)
}

/**
 * What `draw` makes of a picture that somebody sent; undefined when it is damaged or none. One picture at a time, for
 * the memory's sake.
 */
export const redrawnPicture = (...request: Parameters<typeof redraw>) => oneByOne(() => redraw(...request))
