import { bulkWork } from './bulkWork.ts'
import type { Service } from './service.ts'
import { diagnostics } from './store/diagnostics.ts'
import type { Store } from './store/store.ts'

const TICK_MS = 5000

interface Job {
  everyMs: number
  run: (now: number, signal: AbortSignal) => unknown
  lastRun?: number
}

interface SchedulerState {
  jobs: Map<string, Job>
  running: Set<string>
}

const stateOf = (_store: Store): SchedulerState => ({ jobs: new Map(), running: new Set() })

/**
 * Runs the jobs of all features on the service's clock. It remembers nothing over a restart: a job looks up in the
 * store what is due, and notes there what it has done.
 */
export function scheduler(service: Service) {
  const { jobs, running } = service.store.use(stateOf)

  function report(name: string, failure: unknown) {
    console.error(`The job "${name}" failed:`, failure)
    try {
      const error = failure instanceof Error ? failure : new Error(String(failure))
      service.store.use(diagnostics).noteFailure(undefined, `job ${name}`, error, service.now())
    } catch {
      // The store may be what failed; the console has it
    }
  }

  async function runIfDue(name: string, job: Job, signal: AbortSignal) {
    const now = service.now()
    // A clock that was set back makes the job due, too
    const isDue = job.lastRun === undefined || Math.abs(now - job.lastRun) >= job.everyMs
    if (!isDue || running.has(name)) return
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

  /** Runs the due jobs side by side and resolves when they have ended. A job never runs twice at once. */
  async function tick(signal = new AbortController().signal) {
    // A job would treat half-restored data as complete, and charge a day that has been paid
    if (service.store.use(bulkWork).isRunning()) return
    await Promise.all([...jobs].map(([name, job]) => runIfDue(name, job, signal)))
  }

  return {
    /** The job runs at the first tick and then every `everyMs`. A second job of the same name replaces the first. */
    every: (name: string, everyMs: number, run: Job['run']) => void jobs.set(name, { everyMs, run }),
    tick,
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
      const timer = setInterval(() => void tick(stopping.signal), TICK_MS).unref()
      void tick(stopping.signal)
      return () => {
        clearInterval(timer)
        stopping.abort()
      }
    },
  }
}
