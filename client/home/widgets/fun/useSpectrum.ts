import { onActivated, onDeactivated, onMounted, onScopeDispose, type Ref, watch } from 'vue'
import { drawSpectrum } from './spectrum.ts'

/** Keeps the canvas as large as it is shown. It moves only while music plays and the home screen shows. */
export function useSpectrum(canvas: Readonly<Ref<HTMLCanvasElement | null>>, isPlaying: Ref<boolean>) {
  let frame = 0
  const stop = () => cancelAnimationFrame(frame)

  function draw() {
    stop()
    if (!canvas.value?.isConnected) return
    drawSpectrum(canvas.value, performance.now(), isPlaying.value)
    if (isPlaying.value) frame = requestAnimationFrame(draw)
  }
  const sizes = new ResizeObserver(() => {
    if (!canvas.value) return
    const { clientWidth, clientHeight } = canvas.value
    canvas.value.width = clientWidth || 220
    canvas.value.height = Math.max(24, clientHeight || 64)
    draw()
  })

  watch(isPlaying, draw)
  onMounted(() => canvas.value && sizes.observe(canvas.value))
  onActivated(draw)
  onDeactivated(stop)
  onScopeDispose(() => {
    stop()
    sizes.disconnect()
  })
}
