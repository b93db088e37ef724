import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useRoute } from 'vue-router'
import { deviceStorage } from '../../kit/storage.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { doneKeyOf, type PageTip, tipsFor } from './pageTips.ts'

/** A running guide gives way to these. */
const URGENT_OVERLAYS = '.consent-overlay, .age-overlay, .ann-overlay, .usage-overlay'
/** A guide doesn't begin while one of these is open. */
const BLOCKING_OVERLAYS = `${URGENT_OVERLAYS}, .profile-guide-overlay, .zq2-overlay, .folder-overlay, .home-picker-overlay`

const MOST_WAITS = 16
const MOST_RETRIES = 6

/** Walks through the tips of the open screen, once for each screen. */
export function usePageGuide() {
  const route = useRoute()
  const timer = useTimeout()
  const tips = shallowRef<PageTip[]>([])
  const index = ref(0)
  const tip = computed(() => tips.value[index.value])
  /** Where the current tip's element is, once it was found and has come to rest. */
  const target = shallowRef<DOMRect>()
  let element: Element | null = null
  let frame = 0
  let waitsForOverlay = false

  function hide() {
    timer.stop()
    tips.value = []
    forgetElement()
  }

  function forgetElement() {
    cancelAnimationFrame(frame)
    element = null
    target.value = undefined
  }

  function start() {
    if (deviceStorage.text(doneKeyOf(route.path)) !== '1' && tipsFor(route.path).length > 0) wait(0)
  }

  function wait(attempt: number) {
    if (!document.querySelector(BLOCKING_OVERLAYS)) {
      tips.value = tipsFor(route.path)
      index.value = 0
      timer.start(400, () => locate(0))
    } else if (attempt < MOST_WAITS) timer.start(500, () => wait(attempt + 1))
    else waitsForOverlay = true
  }

  function locate(attempt: number) {
    if (!tip.value || document.querySelector(URGENT_OVERLAYS)) return hide()
    element = document.querySelector(tip.value.marker)
    if (element) {
      element.scrollIntoView({ block: 'center' })
      timer.start(160, follow)
    } else if (attempt < MOST_RETRIES) timer.start(400, () => locate(attempt + 1))
    else next()
  }

  function measure() {
    target.value = element?.getBoundingClientRect()
  }

  /** Each frame, since scrolling is not all that moves an element: a screen may still be sliding in. */
  function follow() {
    const now = element?.getBoundingClientRect()
    if (JSON.stringify(now) !== JSON.stringify(target.value)) target.value = now
    frame = requestAnimationFrame(follow)
  }

  function next() {
    if (index.value + 1 >= tips.value.length) return finish()
    index.value++
    forgetElement()
    locate(0)
  }

  function finish() {
    deviceStorage.setText(doneKeyOf(route.path), '1')
    hide()
  }

  function resume() {
    if (!waitsForOverlay) return
    waitsForOverlay = false
    timer.start(1200, start)
  }

  watch(
    () => route.path,
    () => {
      hide()
      waitsForOverlay = false
      timer.start(600, start)
    },
    { immediate: true },
  )

  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('resize', measure, { signal })
  window.addEventListener('rerev:overlay-free', resume, { signal })
  onScopeDispose(() => {
    listening.abort()
    forgetElement()
  })

  return { tips, index, tip, target, next, finish }
}
