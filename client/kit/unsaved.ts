import { onScopeDispose, type Ref, watch } from 'vue'
import { sleep } from './time.ts'

/** Shorter text is quickly typed again. */
const LONG_TEXT = 20
export const isLongText = (text: string) => text.trim().length >= LONG_TEXT

export const checks = new Set<() => boolean>()

/** The saves of the open screens: true while one runs. */
const saves = new Set<Readonly<Ref<boolean>>>()

/**
 * While the screen is open and `check` says that it holds something unsaved, the user is asked before leaving it. A save
 * that runs by then gets the time to make the question needless.
 */
export function useUnsaved(check: () => boolean, isSaving?: Readonly<Ref<boolean>>) {
  checks.add(check)
  if (isSaving) saves.add(isSaving)
  onScopeDispose(() => {
    checks.delete(check)
    if (isSaving) saves.delete(isSaving)
  })
}

export const holdsUnsaved = () => [...checks].some((check) => check())

let ask = () => Promise.resolve(true)
/** The shell has the question. */
export function askBeforeDiscarding(question: typeof ask) {
  ask = question
}
export const mayDiscard = () => ask()

const LONGEST_SAVE_MS = 1000

/** Whether the open screen may be left. */
export async function mayLeave(): Promise<boolean> {
  const isSaving = () => [...saves].some((one) => one.value)
  if (holdsUnsaved() && isSaving()) {
    const saved = new Promise((resolve) => watch(isSaving, resolve, { once: true }))
    await Promise.race([saved, sleep(LONGEST_SAVE_MS)])
  }
  return !holdsUnsaved() || mayDiscard()
}
