/*
 * Runs the watchdog on real streams and checks what a reader sees when a stream falls silent or
 * breaks, along with the counts in `window.__streamStat`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { installStreamWatchdog } from './streamWatchdog.ts'

/**
 * Taken before any install: each install wraps the `getReader` it finds, so without putting this
 * one back the second test would read through two watchdogs.
 */
const platformReader = Reflect.get(ReadableStream.prototype, 'getReader')
afterEach(() => {
  ReadableStream.prototype.getReader = platformReader
  // An install keeps counts that exist already; only without them does it start from 0.
  delete window.__streamStat
  vi.useRealTimers()
})

const end = { done: true, value: undefined }

test('a silent stream ends for its reader after 90 s', async () => {
  vi.useFakeTimers()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  installStreamWatchdog()
  const cancelled = vi.fn<() => void>()
  const stream = new ReadableStream({ start: (stream) => stream.enqueue('first'), cancel: cancelled })
  const reader = stream.getReader()
  expect(await reader.read()).toEqual({ done: false, value: 'first' })
  const next = reader.read()
  // The first read's timer went when that read ended, so these 90 s belong to `next` alone.
  await vi.advanceTimersByTimeAsync(90_000)
  expect(await next).toEqual(end)
  expect(await reader.read()).toEqual(end)
  expect(cancelled).toHaveBeenCalledOnce()
  expect(warn).toHaveBeenCalledWith('[stream] idle 90000ms, cancelled')
  expect(window.__streamStat).toEqual({ open: 1, idleCancel: 1 })
})

test('a broken stream ends like a complete one', async () => {
  installStreamWatchdog()
  const stream = new ReadableStream({ pull: (stream) => stream.error(new TypeError('network error')) })
  const reader = stream.getReader()
  expect(window.__streamStat?.open).toBe(1)
  expect(await reader.read()).toEqual(end)
  expect(window.__streamStat).toEqual({ open: 0, idleCancel: 0 })
})
