import type { Service } from '../service.ts'
import { HOUR_MS, MINUTE_MS } from '../time.ts'
import { ModelFailure } from './failure.ts'

const FIRST_PAUSE_MS = 15 * MINUTE_MS
const LONGEST_PAUSE_MS = 6 * HOUR_MS

interface Pause {
  from: number
  length: number
}

const pausesOf = (_store: Service['store']) => new Map<string, Pause>()

/**
 * Does work that nobody waits for. After a failure the same work pauses, twice as long each time: a model that can't do
 * it would otherwise be asked, and paid, at every occasion.
 */
export async function unlessPaused<T>(
  { store, now }: Service,
  key: string,
  work: () => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  const pauses = store.use(pausesOf)
  const last = pauses.get(key)
  // A time in the future comes from a clock that was set back since
  if (last && now() >= last.from && now() < last.from + last.length)
    throw new ModelFailure('模型刚才没有回答，过一会儿再试')
  try {
    const result = await work()
    pauses.delete(key)
    return result
  } catch (failure) {
    const length = last ? Math.min(last.length * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS
    if (!signal?.aborted) pauses.set(key, { from: now(), length })
    throw failure
  }
}
