const IDLE_LIMIT = 90_000

declare global {
  interface Window {
    /** Readers of streamed bodies: how many are open, how many were cancelled because nothing came. */
    __streamStat?: { open: number; idleCancel: number }
  }
}

/** A read may last 90 s. A stream that is silent for longer, or breaks, ends for its reader like any other. */
function streamIdleWatchdog(reader: ReadableStreamDefaultReader, stat: { open: number; idleCancel: number }) {
  const read = reader.read.bind(reader)
  const cancel = reader.cancel.bind(reader)
  const end = { done: true, value: undefined } as const
  let isFinished = false

  const finish = () => {
    if (!isFinished) stat.open--
    isFinished = true
    return end
  }

  reader.cancel = (reason) => {
    finish()
    return cancel(reason)
  }
  reader.read = async () => {
    if (isFinished) return end
    let timer: ReturnType<typeof setTimeout> | undefined
    const idle = new Promise<typeof end>((resolve) => {
      timer = setTimeout(() => {
        isFinished = true
        stat.idleCancel++
        cancel().catch(() => {}) // The stream has failed already
        console.warn(`[stream] idle ${IDLE_LIMIT}ms, cancelled`)
        resolve(end)
      }, IDLE_LIMIT)
    })
    const next = read().then((result) => (result.done ? finish() : result), finish)
    try {
      return await Promise.race([next, idle])
    } finally {
      clearTimeout(timer)
    }
  }
}

export function installStreamWatchdog() {
  window.__streamStat ??= { open: 0, idleCancel: 0 }
  const stat = window.__streamStat
  const { prototype } = ReadableStream
  const platformReader = Reflect.get(prototype, 'getReader') as (
    options?: ReadableStreamGetReaderOptions,
  ) => unknown
  prototype.getReader = function getReader(this: ReadableStream, options?: ReadableStreamGetReaderOptions) {
    const reader = platformReader.call(this, options)
    if (reader instanceof ReadableStreamDefaultReader) {
      stat.open++
      streamIdleWatchdog(reader, stat)
    }
    return reader
  } as typeof prototype.getReader
}
