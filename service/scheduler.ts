import { bulkWork } from './bulkWork.ts'
import type { Service } from './service.ts'
import { diagnostics } from './store/diagnostics.ts'
import type { Store } from './store/store.ts'
import { logFailure } from './wrongSetting.ts'

const TICK_MS = 5000

interface Job {
  everyMs: number
  run: (now: number, signal: AbortSignal) => unknown
  lastRun?: number
  /** May begin while its last run goes on. */
  overlaps?: boolean
}

interface SchedulerState {
  jobs: Map<string, Job>
  running: Set<string>
  /** Undefined while the service doesn't run its jobs by itself. */
  stopping?: AbortSignal
}

const stateOf = (_store: Store): SchedulerState => ({ jobs: new Map(), running: new Set() })

/**
 * Runs the jobs of all features on the service's clock. It remembers nothing over a restart: a job looks up in the
 * store what is due, and notes there what it has done.
 */
export function scheduler(service: Service) {
  const state = service.store.use(stateOf)
  const { jobs, running } = state

  function report(name: string, failure: unknown) {
    logFailure(`The job "${name}" failed:`, failure)
    try {
      service.store.use(diagnostics).noteFailure(undefined, `job ${name}`, failure, service.now())
    } catch {
      // The store may be what failed; the console has it
    }
  }

  async function runIfDue(name: string, job: Job, signal: AbortSignal) {
    const now = service.now()
    // A clock that was set back makes the job due, too
    const isDue = job.lastRun === undefined || Math.abs(now - job.lastRun) >= job.everyMs
    if (!isDue || (running.has(name) && !job.overlaps)) return
    job.lastRun = now
    running.add(name)
    try {
      await job.run(now, signal)
    } catch (failure) {
      if (!signal.aborted) report(name, failure)
    } finally {
      running.delete(name)
    }
  }

  /** Runs the due jobs side by side and resolves when they have ended. No work runs twice at once. */
  async function tick(signal = new AbortController().signal) {
    // A job would treat half-restored data as complete, and charge a day that has been paid
    if (service.store.use(bulkWork).isRunning()) return
    await Promise.all([...jobs].map(([name, job]) => runIfDue(name, job, signal)))
  }

  return {
    /** The job runs at the first tick and then every `everyMs`. A second job of the same name replaces the first. */
    every: (name: string, everyMs: number, run: Job['run']) => void jobs.set(name, { everyMs, run }),
    /**
     * A job for slow items, such as those that wait for a model. The items of one queue go one after another and the queues
     * side by side. A queue that is still busy skips the round, so it never holds up another.
     */
    everyInQueues<Item>(
      name: string,
      everyMs: number,
      items: {
        due: () => Item[]
        queueOf: (item: Item) => number
        work: (item: Item, signal: AbortSignal) => Promise<void>
      },
    ) {
      async function workThrough(queue: string, due: Item[], signal: AbortSignal) {
        running.add(queue)
        for (const item of due) {
          if (signal.aborted) break
          await items.work(item, signal).catch((failure) => signal.aborted || report(name, failure))
        }
        running.delete(queue)
      }
      function run(_now: number, signal: AbortSignal) {
        const queues = new Map<string, Item[]>()
        for (const item of items.due()) {
          const queue = `${name}/${items.queueOf(item)}`
          if (!running.has(queue)) queues.set(queue, [...(queues.get(queue) ?? []), item])
        }
        return Promise.all([...queues].map(([queue, due]) => workThrough(queue, due, signal)))
      }
      jobs.set(name, { everyMs, run, overlaps: true })
    },
    tick,
    /** Has a job look for its due items at once, not only at its next time. */
    hurry(name: string) {
      const job = jobs.get(name)
      if (!job || !state.stopping) return
      job.lastRun = undefined
      void tick(state.stopping)
    },
    /** For the failure of one item, after which its job goes on with the others. */
    report,
    /** Works through a job's items. One that throws is reported, and the other accounts still get their turn. */
    forEach<Item>(name: string, items: Item[], work: (item: Item) => void) {
      for (const item of items) {
        try {
          work(item)
        } catch (failure) {
          report(name, failure)
        }
      }
    },
    /** Ticks until the returned function is called, which also aborts the signal of the running jobs. */
    start() {
      const stopping = new AbortController()
      state.stopping = stopping.signal
      const timer = setInterval(() => void tick(stopping.signal), TICK_MS).unref()
      void tick(stopping.signal)
      return () => {
        clearInterval(timer)
        stopping.abort()
      }
    },
  }
}
