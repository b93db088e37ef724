// On a short screen a game is taller than its sheet, so the part that is needed next is brought into view.
import { type Ref, watch } from 'vue'
import { prefersReducedMotion } from '../../kit/reducedMotion.ts'

export const showLowerEdge = (element: Element | null) =>
  element?.scrollIntoView({ block: 'end', behavior: prefersReducedMotion() ? 'auto' : 'smooth' })

/** Scrolls to the game once its prizes are there. */
export function useScrollToGame(game: Readonly<Ref<HTMLElement | null>>, hasPrizes: () => boolean) {
  watch(hasPrizes, () => showLowerEdge(game.value), { flush: 'post', once: true })
}
