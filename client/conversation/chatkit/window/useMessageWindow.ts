import { computed, nextTick, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import { glideSteps, offsetOf } from './glide.ts'
import {
  type Drawn,
  followedStretch,
  lastStretch,
  newerStretch,
  olderStretch,
  type Stretch,
} from './stretch.ts'

/** Within this distance the view counts as being at that end. */
const NEAR_PX = 80
/** How far beyond the view rows are rendered, in list heights. */
const AHEAD = 1.5

type Key = string | number

const identities = new WeakMap<object, number>()
let lastIdentity = 0

function identityOf(item: object): Key {
  if (!identities.has(item)) identities.set(item, ++lastIdentity)
  return identities.get(item) ?? 0
}

/**
 * Tracks which range of a long message list is rendered and where the view is; `MessageWindow` renders it. The list may
 * change in any way. Without `keyOf`, messages are told apart by object identity.
 */
export function useMessageWindow<Item extends object>(
  items: () => readonly Item[],
  keyOf: (item: Item) => Key = identityOf,
) {
  /** The scrolling element, while it is drawn. */
  const scroller = shallowRef<HTMLElement | null>(null)
  /** The view is at the end of the list, so it follows new messages. */
  const isNearEnd = ref(true)
  const stretch = shallowRef(lastStretch(0))
  const keys = computed(() => items().map((item) => keyOf(item)))
  let drawn: Drawn<Key> = { keys: [], from: 0, hasLast: true }
  let frame = 0
  /** The scroll position as it was last set or seen. */
  let lastTop = 0

  function show({ from, to }: Stretch) {
    drawn = { keys: keys.value.slice(from, to), from, hasLast: to === keys.value.length }
    if (from !== stretch.value.from || to !== stretch.value.to) stretch.value = { from, to }
  }
  watch(keys, (now) => show(followedStretch(drawn, now, isNearEnd.value)), { immediate: true })

  const rows = computed(() => {
    const { from, to } = stretch.value
    return items()
      .slice(from, to)
      .map((item, place) => ({ item, key: keyOf(item), index: from + place }))
  })

  function toEnd() {
    const element = scroller.value
    if (!element) return
    element.scrollTop = element.scrollHeight
    lastTop = element.scrollTop
  }

  /** Brings the end of the list into view, unless the reader has scrolled away from it. */
  function scrollToLatest(force = false) {
    if (!force && !isNearEnd.value) return
    isNearEnd.value = true
    if (!drawn.hasLast) show(lastStretch(keys.value.length))
    void nextTick().then(toEnd)
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(toEnd)
  }

  const rowAt = (index: number) => scroller.value?.querySelector(`[data-index="${index}"]`)

  /** Draws the stretch around this place of the whole list, and gives its row. */
  async function drawAround(index: number) {
    await nextTick() // A change of the list that came just before is followed first
    const total = keys.value.length
    if (index < 0 || index >= total) return
    cancelAnimationFrame(frame)
    isNearEnd.value = false
    show(newerStretch(olderStretch({ from: index, to: index }), total))
    await nextTick()
    return rowAt(index)
  }

  /** Brings the message at this place of the whole list into the middle of the view. */
  async function scrollToIndex(index: number) {
    const row = await drawAround(index)
    row?.scrollIntoView({ block: 'center' })
  }

  /** Like `scrollToIndex`, as a smooth scroll. */
  async function glideToIndex(index: number) {
    const list = scroller.value
    if (!list || prefersReducedMotion()) return scrollToIndex(index)
    const drawnRow = rowAt(index)
    const distance = drawnRow ? offsetOf(drawnRow, list) : index < stretch.value.from ? -Infinity : Infinity
    const row = await drawAround(index)
    if (!row) return
    const step = glideSteps(row, list, distance)
    const glide = () => {
      isNearEnd.value = false // Otherwise the list would stay pinned to its end
      if (step()) frame = requestAnimationFrame(glide)
      else followReader()
    }
    glide()
  }

  /** Runs on every scroll. True when the reader has come to the beginning of the whole list. */
  function followReader(): boolean {
    if (!scroller.value) return false
    const { scrollTop, scrollHeight, clientHeight } = scroller.value
    const below = scrollHeight - scrollTop - clientHeight
    const { from } = stretch.value
    // A picture or card can grow between a scroll to the end and its event; that isn't the user scrolling away
    const hasStayed = isNearEnd.value && scrollTop >= lastTop
    lastTop = scrollTop
    isNearEnd.value = drawn.hasLast && (below < NEAR_PX || hasStayed)
    // Older rows aren't rendered ahead while the view rests at the end
    const above = isNearEnd.value ? NEAR_PX : clientHeight * AHEAD
    if (!drawn.hasLast && below < clientHeight * AHEAD) show(newerStretch(stretch.value, keys.value.length))
    else if (from > 0 && scrollTop < above) show(olderStretch(stretch.value))
    return from === 0 && scrollTop < NEAR_PX
  }

  /** A list that doesn't overflow sends no scroll events, so its reader could never reach the older rows. */
  function fillView() {
    const { clientHeight = 0, scrollHeight = 0 } = scroller.value ?? {}
    if (clientHeight > 0 && scrollHeight <= clientHeight && stretch.value.from > 0)
      show(olderStretch(stretch.value))
  }

  onScopeDispose(() => cancelAnimationFrame(frame))
  return {
    scroller,
    isNearEnd,
    rows,
    scrollToLatest,
    scrollToIndex,
    glideToIndex,
    toEnd,
    followReader,
    fillView,
  }
}

export type MessageWindowState<Item extends object> = ReturnType<typeof useMessageWindow<Item>>
