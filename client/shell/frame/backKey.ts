import { closeTopLayer } from '../../kit/ui/layers/layers.ts'
import { holdsUnsaved } from '../../kit/unsaved.ts'
import { createBackTarget, router } from '../router.ts'
import { userStore } from '../stores/userStore.ts'
import { backStep, ownWayBack, type PageBackHook } from './backStep.ts'
import { leaveView } from './viewBack.ts'

interface BackRecord {
  tag: string
  t: number
}

declare global {
  interface Window extends Partial<Record<PageBackHook, (() => unknown) | null>> {
    /** Handles the phone's back key. False lets the phone leave the application. */
    __rerevGoBack: () => boolean
    /** A log of the last back steps, for diagnostics. */
    __backLog?: BackRecord[]
    __storyView?: string
    __storyAtList?: boolean | null
  }
}

/** If going back hasn't changed the route by then, there is no history entry to return to. */
const STUCK_MS = 350

function note(tag: string, more: object = {}) {
  window.__backLog ??= []
  window.__backLog.push({ tag, ...more, t: Date.now() })
}

function ask(hook: PageBackHook): unknown {
  try {
    return window[hook]?.()
  } catch (failure) {
    if (hook === '__storyCloseOne') {
      note('app-goBack-err', { msg: failure instanceof Error ? failure.message : String(failure) })
    }
    return undefined
  }
}

function replace(target: string): boolean {
  try {
    router.replace(target).catch(() => {}) // The page can't be loaded; the user stays on the current one
    return true
  } catch {
    return false
  }
}

function canStepBack(): boolean {
  const { back, position } = (history.state ?? {}) as { back?: unknown; position?: unknown }
  const isFirst = typeof position === 'number' && position <= 0
  return Boolean(back) && !isFirst && back !== router.currentRoute.value.fullPath
}

/** Closes the topmost layer, leaves a view inside the screen or leads one page back. False when there is nothing left to go back from. */
export function goBack(): boolean {
  if (closeTopLayer()) return true
  if (!userStore.loggedIn) return false // The screens behind the login page stay where they are
  if (leaveView()) return true

  const left = router.currentRoute.value
  const { path, query } = left
  const target = ownWayBack(path, createBackTarget)
  if (target && replace(target)) return true

  const step = backStep(
    { path, query },
    { ask, note, story: () => ({ view: window.__storyView, atList: window.__storyAtList }) },
  )
  if (step.kind !== 'back') return step.kind === 'stay'
  if (!canStepBack()) return replace(step.fallback)

  router.back()
  setTimeout(() => {
    // The same visit, not the same address: the user may have gone back and opened the screen again
    if (router.currentRoute.value === left && !holdsUnsaved()) replace(step.fallback)
  }, STUCK_MS)
  return true
}

window.__rerevGoBack = () => {
  try {
    return goBack()
  } catch {
    return false // Lets the phone handle the key, which would otherwise do nothing
  }
}
