/*
 * Keeps the start and the path of one flying book, and removes the book when its flight time is
 * over. `origin` stays behind after the landing, since the preview aims its closing flight at it.
 */
import { shallowRef } from 'vue'
import { useTimeout } from '../../kit/useTimeout.ts'
import { flightFrom, flightOrigin, screenBox } from './library/placement.ts'
import type { Box } from './preview/previewRules.ts'

const FLIGHT_MS = 640

/** The blank book on its way from the shelf to the middle of the screen. */
export function useFlyingBook() {
  const origin = shallowRef<Box>()
  const flight = shallowRef<ReturnType<typeof flightFrom>>()
  const landing = useTimeout()

  function removeFlyingBook() {
    landing.stop()
    flight.value = undefined
  }

  function flyBookFrom({ currentTarget, target }: Event) {
    // `currentTarget` is empty once the event has been dispatched; then the nearest shelf book
    // around the target is measured.
    const book =
      currentTarget instanceof Element ? currentTarget : (target as Element | null)?.closest('.shelf-book')
    const screen = screenBox()
    origin.value = flightOrigin(book?.getBoundingClientRect(), screen)
    flight.value = flightFrom(origin.value, screen)
    landing.start(FLIGHT_MS, removeFlyingBook)
  }

  return { origin, flight, flyBookFrom, removeFlyingBook }
}
