/*
 * Keeps two picture layers and swaps them once the next picture is decoded. Each `show` or `reset`
 * takes a new request number, and late callbacks with an older number do nothing, so the latest
 * call wins whatever the order of loading.
 */
import { onScopeDispose, reactive, ref } from 'vue'

const emptyLayer = () => ({ src: '', visible: false })

/** Two stacked pictures: the next pose loads behind the shown one, so that a swap never shows a blank frame. */
export function usePoseLayers() {
  const layers = reactive([emptyLayer(), emptyLayer()] as const)
  const front = ref<0 | 1>(0)
  const pictures = new Map<string, HTMLImageElement>()
  let requests = 0

  function preload(src: string) {
    const known = pictures.get(src)
    if (known) return known
    const picture = Object.assign(new Image(), { src })
    pictures.set(src, picture)
    picture.decode().catch(() => pictures.delete(src)) // The next use tries again
    return picture
  }

  function show(src: string) {
    const request = ++requests
    const shown = layers[front.value]
    const back = front.value ? 0 : 1
    Object.assign(layers[back], { src, visible: false })

    function swap() {
      if (request !== requests) return
      layers[back].visible = true
      // Both layers stay visible for one frame, so the new picture is up before the old one goes.
      requestAnimationFrame(() => {
        if (request !== requests) return
        shown.visible = false
        front.value = back
      })
    }
    // A picture that fails leaves the old pose standing; only with nothing visible is its address
    // shown anyway.
    function giveUp() {
      if (request === requests && !layers.some(({ visible }) => visible))
        Object.assign(layers[0], { src, visible: true })
    }

    const picture = preload(src)
    // A broken image also counts as complete, but its natural width is 0.
    if (picture.complete && picture.naturalWidth) swap()
    else picture.decode().then(swap, giveUp)
  }

  function reset(src: string) {
    requests++
    front.value = 0
    Object.assign(layers[0], { src, visible: true })
    Object.assign(layers[1], emptyLayer())
  }

  // Makes loads that are still under way outdated once the owner is gone.
  onScopeDispose(() => requests++)
  return { layers, front, preload, show, reset }
}
