/*
 * Tests the error log and the report built from it, through the real storage. Errors are recorded
 * directly or by events sent to the window, then read back with getErrors; the report is checked
 * with the service offline.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeService, offline } from '../testing/fakeService.ts'
import { exportDiagnostics } from './diagnostics.ts'
import { clearErrors, getErrors, installGlobalHandlers, recordError } from './errorLog.ts'

afterEach(() => vi.restoreAllMocks())

test('the newest 50 errors are kept, cut to their lengths', () => {
  recordError('first', 'lost')
  // Makes 51 records in all, so 'first' falls out and 'error 1' is the oldest.
  for (let count = 1; count <= 50; count++) recordError(`error ${count}`, 'x'.repeat(500))
  const errors = getErrors()
  expect(errors).toHaveLength(50)
  expect(errors.map(({ source }) => source)).toEqual(
    Array.from({ length: 50 }, (_, place) => `error ${place + 1}`),
  )
  // A plain string has no message or stack of its own: the text itself becomes the message, cut
  // from 500 to 300 characters, and the stack stays empty.
  expect(errors[0]).toMatchObject({ msg: 'x'.repeat(300), stack: '', extra: '' })
  clearErrors()
  expect(getErrors()).toEqual([])
})

test("an error that can't be turned into text raises no other", () => {
  // A damaged log reads as empty, so the next record starts a new one.
  localStorage.setItem('rerev_error_log', '{damaged')
  // An object without a prototype has no toString, so String() throws on it and the message ends
  // up empty.
  recordError('odd', Object.create(null), Symbol('x'))
  expect(getErrors()).toMatchObject([{ source: 'odd', msg: '' }])
})

test('a picture that fails to load and a rejection are noted with their cause', () => {
  const listen = vi.spyOn(window, 'addEventListener')
  installGlobalHandlers()
  // Kept so that the same listeners can be removed at the end; otherwise they would go on
  // recording errors in later tests.
  const listeners = [...listen.mock.calls]
  onTestFinished(() => {
    for (const listener of listeners) window.removeEventListener(...listener)
  })
  // The picture must be in the document, or its event would have no path through the window.
  const picture = document.body.appendChild(document.createElement('img'))
  picture.src = 'http://localhost/lost.png'
  picture.dispatchEvent(new Event('error'))
  picture.remove()
  // This event carries no error object, so the message is recorded instead.
  window.dispatchEvent(new ErrorEvent('error', { message: 'Oops', filename: 'main.js', lineno: 7 }))
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: new Error('late') }))
  expect(getErrors()).toMatchObject([
    { source: 'resource', msg: '', extra: 'http://localhost/lost.png' },
    { source: 'window.onerror', msg: 'Oops', extra: 'main.js:7' },
    { source: 'unhandledrejection', msg: 'late' },
  ])
})

test('the report is made also without the service', async () => {
  recordError('test', 'kept')
  // The lost connection shows up as text under backend_errors, while the metrics fall back to
  // their placeholder.
  fakeService({ '*': offline })
  const { text, ...result } = await exportDiagnostics()
  expect(result.ok).toBe(true)
  expect(JSON.parse(text)).toMatchObject({
    frontend_errors: [{ msg: 'kept' }],
    backend_errors: { error: 'TypeError: Failed to fetch' },
    llm_cache: '（暂无模型调用记录）',
  })
})
