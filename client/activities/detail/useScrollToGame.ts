import { type Ref, watch } from 'vue'
import { prefersReducedMotion } from '../../kit/reducedMotion.ts'

/** On a short screen a game begins below the fold of its sheet: once its prizes are there, its lower edge is brought into view. */
export function useScrollToGame(game: Readonly<Ref<HTMLElement | null>>, hasPrizes: () => boolean) {
  watch(
    hasPrizes,
    () => game.value?.scrollIntoView({ block: 'end', behavior: prefersReducedMotion() ? 'auto' : 'smooth' }),
    { flush: 'post', once: true },
  )
}
