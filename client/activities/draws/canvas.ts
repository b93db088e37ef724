export type Pen = CanvasRenderingContext2D

export const LABEL_FONTS = '"PingFang SC", "Microsoft YaHei", sans-serif'

export const pixelRatio = () => Math.max(1, window.devicePixelRatio || 1)

/** An empty canvas of this size in CSS pixels, and a pen that draws in those. */
export function clearedPen(
  canvas: HTMLCanvasElement,
  width: number,
  height: number,
  ratio: number,
): Pen | null {
  const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)]
  // Setting a size allocates anew, even the same size
  if (canvas.width !== wide || canvas.height !== high) Object.assign(canvas, { width: wide, height: high })
  const pen = canvas.getContext('2d')
  pen?.setTransform(ratio, 0, 0, ratio, 0, 0)
  pen?.clearRect(0, 0, width, height)
  return pen
}

/** Draws with these pen settings, and puts the former ones back. */
export function styled(pen: Pen, style: Partial<Pen>, draw: () => void) {
  pen.save()
  Object.assign(pen, style)
  pen.beginPath()
  draw()
  pen.restore()
}
