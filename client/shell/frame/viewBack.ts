import { onMounted, onScopeDispose } from 'vue'

type ViewStep = () => boolean

/** Of the screens that are shown; the newest is asked first. */
const steps: ViewStep[] = []

/**
 * Lets the back key leave a view inside a screen before it leaves the screen: `step` goes to the view before and answers
 * true, or false when there is none.
 */
export function useViewBack(step: ViewStep) {
  onMounted(() => steps.push(step))
  onScopeDispose(() => {
    const place = steps.indexOf(step)
    if (place >= 0) steps.splice(place, 1)
  })
}

export const leaveView = () => steps.at(-1)?.() ?? false
