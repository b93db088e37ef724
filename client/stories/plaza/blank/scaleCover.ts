/*
 * Decodes a picked image in the browser and redraws it at 720 by 960, so that covers of any size
 * or format leave as JPEGs of one size.
 */
import { drawCoverCrop } from '../../book/painting.ts'

const WIDTH = 720
const HEIGHT = 960

/** The middle of a picture as a 3:4 JPEG data address. */
export async function scaleCover(file: Blob) {
  const address = URL.createObjectURL(file)
  try {
    const picture = Object.assign(new Image(), { src: address })
    await picture.decode().catch(() => Promise.reject(new Error('image decode failed')))
    const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
    const pen = canvas.getContext('2d')
    if (!pen) throw new Error('No 2D canvas')
    drawCoverCrop(pen, picture, [0, 0, WIDTH, HEIGHT])
    return canvas.toDataURL('image/jpeg', 0.82)
  } finally {
    // An object address keeps the file's data alive until it is revoked, so this must also run
    // after a failure.
    URL.revokeObjectURL(address)
  }
}
