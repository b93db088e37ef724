import { firstCharacters } from '../../kit/firstCharacter.ts'
import { petNotify, recordIdle } from './petState.ts'

const REMARK_CHANCE = 0.12

/** The pet sees that its user is there, and now and then says something about what they tap. */
export function noticeTap({ target }: Event) {
  recordIdle()
  const button = target instanceof Element ? target.closest('button, a, [role="button"]') : null
  if (!button || Math.random() >= REMARK_CHANCE) return
  const label = button.getAttribute('aria-label') || button.textContent.trim() || button.className
  petNotify('route', firstCharacters(label, 6)) // An emoji stays whole
}
