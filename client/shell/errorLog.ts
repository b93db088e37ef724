import { deviceStorage } from '../kit/storage.ts'

export interface ErrorLogRecord {
  /** ISO 8601, UTC. */
  ts: string
  source: string
  msg: string
  stack: string
  extra: string
}

declare global {
  interface Window {
    /** Text of the last script error that nobody caught. */
    __lastJSError?: string
  }
}

const KEY = 'rerev_error_log'
const KEPT = 50

/** Text of anything; even an object that can't be turned into text must not raise another error. */
function textOf(value: unknown): string {
  try {
    // oxlint-disable-next-line typescript/no-base-to-string -- Any trace of an odd error is better than none
    return value === undefined || value === null ? '' : String(value)
  } catch {
    return ''
  }
}

export function getErrors(): ErrorLogRecord[] {
  const stored = deviceStorage.json(KEY)
  return Array.isArray(stored) ? stored : []
}

export function clearErrors() {
  deviceStorage.remove(KEY)
}

export function recordError(source: string, error?: unknown, extra?: unknown) {
  try {
    const { message, stack } = (error ?? {}) as { message?: unknown; stack?: unknown }
    const record: ErrorLogRecord = {
      ts: new Date().toISOString(),
      source: textOf(source).slice(0, 80),
      msg: (textOf(message) || textOf(error)).slice(0, 300),
      stack: textOf(stack).slice(0, 600),
      extra: textOf(extra).slice(0, 200),
    }
    deviceStorage.setJson(KEY, [...getErrors(), record].slice(-KEPT))
  } catch {
    // Capturing an error never raises another
  }
}

/** Catches script errors, elements that fail to load and rejections that nobody handled. */
export function installGlobalHandlers() {
  window.addEventListener(
    'error',
    (event) => {
      const { target } = event
      // Elements' error events don't bubble, so they reach the window only in the capture phase
      if (target instanceof Element) {
        const { src, href } = target as Partial<Record<'src' | 'href', unknown>>
        recordError('resource', undefined, src || href || target.tagName)
      } else {
        const place = event.filename ? `${event.filename}:${event.lineno}` : ''
        recordError('window.onerror', event.error ?? event.message, place)
      }
    },
    true,
  )
  window.addEventListener('unhandledrejection', (event) => recordError('unhandledrejection', event.reason))
}

/** The page's own handler: it also tells the debugging console. */
export function installErrorHandler() {
  window.onerror = (message, source, line, _column, error) => {
    console.error('GLOBAL ERROR:', message, error)
    recordError('main.window.onerror', error ?? message, source ? `${source}:${line}` : '')
  }
}

/** Keeps the last error where the phone application can look it up. */
export function watchLastError() {
  window.addEventListener('error', (event) => {
    window.__lastJSError = textOf(event.message || event.error || event)
    console.error('GLOBAL ERR EVENT:', window.__lastJSError)
  })
}
