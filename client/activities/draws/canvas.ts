export type Pen = CanvasRenderingContext2D

export const LABEL_FONTS = '"PingFang SC", "Microsoft YaHei", sans-serif'

export const pixelRatio = () => Math.max(1, window.devicePixelRatio || 1)

/** Resizes and clears the canvas, and returns a context that draws in CSS pixels. */
export function clearedPen(
  canvas: HTMLCanvasElement,
  width: number,
  height: number,
  ratio: number,
): Pen | null {
  const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)]
  // Setting a size reallocates the canvas, even if it is the same size
  if (canvas.width !== wide || canvas.height !== high) Object.assign(canvas, { width: wide, height: high })
  const pen = canvas.getContext('2d')
  pen?.setTransform(ratio, 0, 0, ratio, 0, 0)
  pen?.clearRect(0, 0, width, height)
  return pen
}

/** Draws with these context settings, then restores the previous ones. */
export function styled(pen: Pen, style: Partial<Pen>, draw: () => void) {
  pen.save()
  Object.assign(pen, style)
  pen.beginPath()
  draw()
  pen.restore()
}
