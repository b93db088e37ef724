const FRAME = { width: 192, height: 208 }
const SCALE = 190 / FRAME.height

/** The size in pixels at which a frame is drawn. */
export const SPRITE_SIZE = {
  width: Math.round(FRAME.width * SCALE),
  height: Math.round(FRAME.height * SCALE),
}

/** The rows of a sheet from the top: how many frames each has, and how long each of them shows. */
const ROWS = [
  { frames: 6, ms: 600 },
  { frames: 8, ms: 300 },
  { frames: 8, ms: 300 },
  { frames: 4, ms: 450 },
  { frames: 5, ms: 420 },
  { frames: 8, ms: 560 },
  { frames: 6, ms: 560 },
  { frames: 6, ms: 330 },
  { frames: 6, ms: 620 },
] as const

/** Loops one row of the sheet from its first frame, until the returned function is called. */
export function playSpriteRow(context: CanvasRenderingContext2D, sheet: CanvasImageSource, row: number) {
  const { frames, ms } = ROWS[row] ?? ROWS[0]
  const { width, height } = SPRITE_SIZE
  let request = 0
  let frame = -1
  let advancedAt = -Infinity

  function step(time: number) {
    request = requestAnimationFrame(step)
    if (time - advancedAt < ms) return
    advancedAt = time
    frame = (frame + 1) % frames
    context.clearRect(0, 0, width, height)
    context.drawImage(
      sheet,
      frame * FRAME.width,
      row * FRAME.height,
      FRAME.width,
      FRAME.height,
      0,
      0,
      width,
      height,
    )
  }

  step(performance.now())
  return () => cancelAnimationFrame(request)
}
