import { type MaybeRefOrGetter, nextTick, onScopeDispose, type Ref, ref, toValue, watch } from 'vue'

interface Layer {
  close: () => void
  depth: number
}

const open: Layer[] = []

/** The element that layers are drawn in: above every screen, inside the phone-wide frame. */
export function layerRoot(): HTMLElement {
  const found = document.getElementById('layers')
  if (found) return found
  const made = document.createElement('div')
  made.id = 'layers'
  document.body.append(made)
  return made
}

/** Closes the layer that was opened last. False when none is open, so that a back key goes on to the screen. */
export function closeTopLayer(): boolean {
  const top = open.at(-1)
  top?.close()
  return top !== undefined
}

document.addEventListener('keydown', (event) => {
  if (event.key === 'Escape' && !event.isComposing && closeTopLayer()) event.preventDefault()
})

/**
 * Makes a component a layer while `isOpen`: the back key and Escape close it first, focus goes into it and afterwards
 * back to where it was. Answers how many layers lie under it, for the style value `--depth`: what opens last lies on top.
 */
export function useLayer(
  isOpen: MaybeRefOrGetter<boolean>,
  close: () => void,
  element: MaybeRefOrGetter<HTMLElement | null>,
): Readonly<Ref<number>> {
  const layer: Layer = { close, depth: 0 }
  const depth = ref(0)
  let before: Element | null = null

  const leave = () => {
    const place = open.indexOf(layer)
    if (place < 0) return
    open.splice(place, 1)
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }

  watch(
    () => toValue(isOpen),
    (now) => {
      if (!now) return leave()
      if (open.includes(layer)) return
      before = document.activeElement
      layer.depth = (open.at(-1)?.depth ?? -1) + 1
      depth.value = layer.depth
      open.push(layer)
      // A layer that is open from its beginning is drawn only after this
      void nextTick().then(() => open.includes(layer) && toValue(element)?.focus({ preventScroll: true }))
    },
    { immediate: true, flush: 'post' },
  )
  onScopeDispose(leave)
  return depth
}
