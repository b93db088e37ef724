import { fork } from 'node:child_process'
import { redrawnPicture } from '../guards/redrawnPicture.ts'
import { workQueue } from '../workQueue.ts'
import { ModelFailure } from './failure.ts'

/** Pictures are read at this width, and the boxes are measured in it. */
export const READ_WIDTH = 640
/** Some ten screens. */
const MOST_HEIGHT = 14_000
const TIMEOUT_MS = 100_000

export interface TextBox {
  text: string
  left: number
  right: number
  top: number
  bottom: number
}

async function pixelsOf(bytes: Uint8Array) {
  const drawn = await redrawnPicture(bytes, (original, { autoOrient }) => {
    if ((autoOrient.height / autoOrient.width) * READ_WIDTH > MOST_HEIGHT)
      throw new ModelFailure('截图太长了，请分成几张')
    return original
      .rotate()
      .resize({ width: READ_WIDTH })
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .raw()
  })
  if (!drawn) throw new ModelFailure('图片不完整或已损坏')
  return { width: drawn.info.width, height: drawn.info.height, data: drawn.data }
}

async function readNow(bytes: Uint8Array, signal?: AbortSignal): Promise<TextBox[]> {
  const picture = await pixelsOf(bytes)
  return new Promise((resolve, reject) => {
    const worker = fork(new URL('./ocrWorker.js', import.meta.url), {
      serialization: 'advanced',
      execArgv: [],
      timeout: TIMEOUT_MS,
      signal,
    })
    const fail = () => reject(new ModelFailure('截图识别失败，请重试'))
    worker.once('message', (boxes) => resolve(boxes as TextBox[]))
    worker.on('error', fail).once('close', fail)
    worker.send(picture)
  })
}

const oneByOne = workQueue()

/** The lines of text in a picture, without any model endpoint. One picture at a time, for the memory's sake. */
export const readTextBoxes = (bytes: Uint8Array, signal?: AbortSignal): Promise<TextBox[]> =>
  oneByOne(() => readNow(bytes, signal))
