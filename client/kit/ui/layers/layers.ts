import {
  getCurrentInstance,
  type MaybeRefOrGetter,
  nextTick,
  onActivated,
  onDeactivated,
  onScopeDispose,
  type Ref,
  ref,
  toValue,
  watch,
} from 'vue'
import { checks, isLongText, mayDiscard } from '../../unsaved.ts'

interface Layer {
  close: () => void
  element: () => HTMLElement | null
  depth: number
  rank: number
}

/** Ranked layers begin at this depth, which ordinary ones never reach. */
const RANKED_DEPTH = 20

/** From the bottom to the top. */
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

export const hasOpenLayer = () => open.length > 0

/** The text boxes in which the user has typed. */
const written = new WeakSet<Element>()
document.addEventListener('input', ({ target }) => {
  if (target instanceof HTMLTextAreaElement) written.add(target)
})

/** A box marked `data-kept` shows its text again when its layer is opened the next time. */
const holdsLongText = (layer: HTMLElement | null) =>
  [...(layer?.querySelectorAll<HTMLTextAreaElement>('textarea:not([data-kept])') ?? [])].some(
    (box) => written.has(box) && isLongText(box.value),
  )

/** Whether any text box, a chat's too, holds something that the user has typed. */
export const holdsTypedText = () =>
  [...document.querySelectorAll('textarea')].some((box) => written.has(box) && box.value.trim() !== '')

// The browser's own Back button leaves the screen under the layers
checks.add(() => open.some(({ element }) => holdsLongText(element())))

/** Closes a layer at the user's wish, after a question when that would discard a long text. */
export function dismiss(layer: HTMLElement | null, close: () => void) {
  if (holdsLongText(layer)) void mayDiscard().then((isSure) => isSure && close())
  else close()
}

/** `dismiss` for the top layer. False when none is open, so that a back key goes on to the screen. */
export function closeTopLayer(): boolean {
  const top = open.at(-1)
  if (top) dismiss(top.element(), () => open.includes(top) && top.close())
  return top !== undefined
}

const FOCUSABLE = 'a[href], button, input, select, textarea, iframe, summary, [tabindex], [contenteditable]'

const isTabStop = (element: HTMLElement) =>
  !element.matches(':disabled, [tabindex="-1"], [hidden]') && (element.checkVisibility?.() ?? true)

/** Tab and Shift+Tab cycle inside the layer and never reach the screen under it. */
function holdFocus(event: KeyboardEvent, layer: HTMLElement) {
  const stops = [...layer.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isTabStop)
  const ahead = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const focused = document.activeElement
  if (layer.contains(focused) && stops.some((stop) => (focused?.compareDocumentPosition(stop) ?? 0) & ahead))
    return
  event.preventDefault()
  stops.at(event.shiftKey ? -1 : 0)?.focus()
}

function focusInto(layer: HTMLElement | null) {
  const first = layer?.querySelector<HTMLElement>('[autofocus], [data-first-focus]') ?? layer
  first?.focus({ preventScroll: true })
}

document.addEventListener('keydown', (event) => {
  if (event.isComposing) return
  if (event.key === 'Escape' && closeTopLayer()) event.preventDefault()
  const top = open.at(-1)?.element()
  if (event.key === 'Tab' && top && !event.defaultPrevented) holdFocus(event, top)
})

/**
 * Makes a component a layer while `isOpen`: the back key and Escape close it first, and focus is trapped in it and
 * restored afterwards. Returns how many layers lie under it, for the CSS variable `--depth`; the last one opened is on
 * top. A layer with a `rank` (1 to 8) stays above all those with a lower rank or none, whenever they open.
 */
export function useLayer(
  isOpen: MaybeRefOrGetter<boolean>,
  close: () => void,
  element: MaybeRefOrGetter<HTMLElement | null>,
  rank = 0,
): Readonly<Ref<number>> {
  const layer: Layer = { close, element: () => toValue(element), depth: 0, rank }
  const depth = ref(0)
  let before: Element | null = null
  const isAwake = ref(true)

  /** What is drawn in the root of the layers stays there when the screen that it belongs to falls asleep. */
  const wake = (awake: boolean) => {
    isAwake.value = awake
    const drawn = toValue(element)?.closest<HTMLElement>('#layers > *')
    if (drawn) drawn.style.display = awake ? '' : 'none'
  }
  if (getCurrentInstance()) {
    onActivated(() => wake(true))
    onDeactivated(() => wake(false))
  }

  const leave = () => {
    const place = open.indexOf(layer)
    if (place < 0) return
    open.splice(place, 1)
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }

  watch(
    () => toValue(isOpen) && isAwake.value,
    (now) => {
      if (!now) return leave()
      if (open.includes(layer)) return
      before = document.activeElement
      const under = open.filter((other) => other.rank <= rank)
      layer.depth = rank ? RANKED_DEPTH + rank : (under.at(-1)?.depth ?? -1) + 1
      depth.value = layer.depth
      open.splice(under.length, 0, layer)
      // A layer that is open from its beginning is drawn only after this
      void nextTick().then(
        () => open.includes(layer) && open.at(-1)?.rank === rank && focusInto(toValue(element)),
      )
    },
    { immediate: true, flush: 'post' },
  )
  onScopeDispose(leave)
  return depth
}
