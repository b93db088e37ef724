import type Cropper from 'cropperjs'

const AVATAR_SIDE = 400
const CORNER_RADIUS = Math.round(AVATAR_SIDE * 0.22)
/** Of the shorter side of the picture as first shown. */
const FRAME_SHARE = 0.85

/** No grid, shade or resize handles: the dialog draws the frame itself. */
const template = `
  <cropper-canvas style="width: 100%; height: 100%">
    <cropper-image rotatable scalable translatable></cropper-image>
    <cropper-selection precise style="pointer-events: none"></cropper-selection>
    <cropper-handle action="move" plain></cropper-handle>
  </cropper-canvas>`

export type CropEngine = Awaited<ReturnType<typeof startCropEngine>>

/** Puts a movable copy of a loaded picture in its place, fitted into the parent element, under a fixed square frame. */
export async function startCropEngine(picture: HTMLImageElement) {
  const { default: Engine } = await import('cropperjs')
  const cropper: Cropper = new Engine(picture, { template })
  const area = cropper.getCropperCanvas()
  const image = cropper.getCropperImage()
  const selection = cropper.getCropperSelection()
  if (!area || !image || !selection) throw new Error('无法打开图片')
  await image.$ready()

  const { clientWidth: width, clientHeight: height } = area
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(width / naturalWidth, height / naturalHeight)
  const side = Math.min(naturalWidth, naturalHeight) * scale * FRAME_SHARE
  const frame = { left: (width - side) / 2, top: (height - side) / 2, side }
  selection.$change(frame.left, frame.top, side, side)

  // A turn or zoom about the frame's centre keeps in view what the user has moved there
  function transformAboutFrame(change: DOMMatrix) {
    const x = (width - naturalWidth) / 2
    const y = (height - naturalHeight) / 2
    const { a, b, c, d, e, f } = new DOMMatrix()
      .translate(x, y)
      .multiply(change)
      .translate(-x, -y)
      .multiply(new DOMMatrix(image?.$getTransform()))
    image?.$setTransform(a, b, c, d, e, f)
  }

  return {
    frame,
    zoom: (factor: number) => transformAboutFrame(new DOMMatrix().scale(factor)),
    turn: (degrees: number) => transformAboutFrame(new DOMMatrix().rotate(degrees)),
    render: () =>
      selection.$toCanvas({
        width: AVATAR_SIDE,
        height: AVATAR_SIDE,
        beforeDraw: (context) => {
          context.imageSmoothingEnabled = true
          context.imageSmoothingQuality = 'high'
        },
      }),
    destroy: () => cropper.destroy(),
  }
}

function traceRoundedSquare(context: CanvasRenderingContext2D, side: number, radius: number) {
  context.beginPath()
  if (typeof context.roundRect === 'function') return context.roundRect(0, 0, side, side, radius)
  context.moveTo(radius, 0)
  context.lineTo(side - radius, 0)
  context.quadraticCurveTo(side, 0, side, radius)
  context.lineTo(side, side - radius)
  context.quadraticCurveTo(side, side, side - radius, side)
  context.lineTo(radius, side)
  context.quadraticCurveTo(0, side, 0, side - radius)
  context.lineTo(0, radius)
  context.quadraticCurveTo(0, 0, radius, 0)
  context.closePath()
}

/** A 400 × 400 PNG with transparent rounded corners; null when the encoder yields nothing. */
export function roundedAvatar(square: HTMLCanvasElement): Promise<Blob | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width: AVATAR_SIDE, height: AVATAR_SIDE })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('画布不可用')
  traceRoundedSquare(context, AVATAR_SIDE, CORNER_RADIUS)
  context.clip()
  context.drawImage(square, 0, 0, AVATAR_SIDE, AVATAR_SIDE)
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/png'))
}
