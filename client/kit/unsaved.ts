import { onScopeDispose } from 'vue'

/** Shorter text is quickly typed again. */
const LONG_TEXT = 20
export const isLongText = (text: string) => text.trim().length >= LONG_TEXT

export const checks = new Set<() => boolean>()

/** While the screen is open and `check` says that it holds something unsaved, the user is asked before leaving it. */
export function useUnsaved(check: () => boolean) {
  checks.add(check)
  onScopeDispose(() => checks.delete(check))
}

export const holdsUnsaved = () => [...checks].some((check) => check())

let ask = () => Promise.resolve(true)
/** The shell has the question. */
export function askBeforeDiscarding(question: typeof ask) {
  ask = question
}
export const mayDiscard = () => ask()
