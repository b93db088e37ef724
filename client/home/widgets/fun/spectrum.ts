/** An animation, not an analysis of the sound: songs may come from another origin, which can't be read. */
export function drawSpectrum(canvas: HTMLCanvasElement, time: number, isPlaying: boolean) {
  const pen = canvas.getContext('2d')
  if (!pen) return
  const { width, height } = canvas
  const bars = Math.max(8, Math.floor(width / 12))
  const middle = (bars - 1) / 2
  pen.clearRect(0, 0, width, height)
  for (let bar = 0; bar < bars; bar++) {
    const level = isPlaying
      ? 0.25 + 0.45 * Math.abs(Math.sin(0.85 * bar + time / 700) * Math.sin(1.7 * bar + time / 1300))
      : 0.22 + 0.2 * Math.abs(Math.sin(0.9 * bar + time / 1200))
    const tall = (0.22 + level * 0.56) * height * (1.3 - (0.3 * Math.abs(bar - middle)) / middle)
    pen.fillStyle = `hsl(${(360 * bar) / bars}, 85%, 56%)`
    pen.fillRect((bar * width) / bars + 1, height - tall, width / bars - 2, tall)
  }
}
