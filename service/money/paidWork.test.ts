/*
 * Checks that paid work is charged and delivered together or not at all, through crashes,
 * refusals, repeats and readers who leave. `shop` builds a small app with one paid path, and a
 * test passes it the route to try. Delivery is a count in the usage table, so `state` can compare
 * what was paid with what was handed over. `restart` opens the same data folder anew, to see what
 * a later process makes of the leftovers.
 */
import { type Context, Hono } from 'hono'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ModelFailure } from '../engines/failure.ts'
import type { AuthEnv } from '../guards/authentication.ts'
import { answerRepeats } from '../guards/repeats.ts'
import { scheduler } from '../scheduler.ts'
import type { Service } from '../service.ts'
import { usage } from '../store/accounts/usage.ts'
import { credits } from '../store/money/credits.ts'
import { Store } from '../store/store.ts'
import { testService } from '../testService.ts'
import { refundAbandonedWork } from './charges.ts'
import { paidWork } from './paidWork.ts'

const bill = { price: 30, category: 'gift', note: '玫瑰' } as const
/**
 * Awaiting this stands for work that a kill has stopped: it neither ends nor fails.
 */
const never = new Promise<never>(() => {})

type Route = (
  pay: ReturnType<typeof paidWork>,
  c: Context,
  /** Stores the thing that is paid for. */
  deliver: () => object,
) => Response | Promise<Response>

/** One paid path. `restart` gives a service that knows only what the store holds, as after a kill. */
function shop(route: Route, balance = 100) {
  const { service, store, logIn, now } = testService()
  const { account } = logIn(balance)
  // Read from the database, so a delivery that was rolled back doesn't count.
  const delivered = () => store.use(usage).total(account, 'gift')

  function start(service: Service, route: Route) {
    const app = new Hono<AuthEnv>()
    // Hono runs these in the order they were added, so the account is set before answerRepeats and
    // the route run.
    app.use('*', (c, next) => {
      c.set('account', account)
      return next()
    })
    app.use('*', answerRepeats(service))
    app.post('/', (c) =>
      route(paidWork(service), c, () => {
        // Goes through the parameter's store, which shadows the outer one: after a restart the
        // delivery must be written in the new store's own transaction.
        service.store.use(usage).count(account, 'gift', now())
        return { success: true }
      }),
    )
    app.onError((failure, c) => c.json({ error: failure.message }, 502))
    // The key is fixed, so later posts, also those after a restart, are repeats of the first.
    return async () => app.request('/', { method: 'POST', headers: { 'idempotency-key': 'a' } })
  }

  return {
    post: start(service, route),
    state: () => ({ balance: store.use(credits).balance(account), delivered: delivered() }),
    store,
    service,
    restart: async (next = route) => {
      // The set of held charges belongs to a store. A new store on the same folder starts with an
      // empty one, so charges left open count as abandoned.
      const again = { ...service, store: new Store(service.settings.dataFolder) }
      onTestFinished(() => again.store.close())
      refundAbandonedWork(again)
      // Runs the refund that was just registered before the new app takes a request, as at a real
      // start-up.
      await scheduler(again).tick()
      return start(again, next)
    },
  }
}

/**
 * The ways to be paid, each with a delivery that succeeds. `purchase` and `json` deliver in a
 * separate step, while `audio` and `stream` deliver within the work itself.
 */
const forms: Record<string, Route> = {
  purchase: (pay, c, deliver) => pay.purchase(c, bill, deliver),
  json: (pay, c, deliver) => pay.json(c, bill, async () => 'drawn', deliver),
  audio: (pay, c, deliver) => pay.json(c, bill, async () => new Response(JSON.stringify(deliver()))),
  stream: (pay, c, deliver) => pay.stream(c, bill, async (send) => send({ type: 'done', ...deliver() })),
}

test.each(Object.entries(forms))(
  '%s: killed before its answer and repeated, it is paid and done once',
  async (_, route) => {
    let answered = (_text: string) => {}
    const lost = new Promise<string>((resolve) => {
      answered = resolve
    })
    // The route finishes and its answer is read to the end, but the handler never returns it. So
    // the work is done and paid, while the client has nothing.
    const { post, state, restart } = shop(async (...args) => {
      answered(await (await route(...args)).text())
      return never
    })
    void post()
    const text = await lost
    const repeat = await restart(route)
    // The same text from a new process, with one delivery and one price of 30 taken, shows that
    // the repeat did no work of its own.
    expect(await (await repeat()).text()).toBe(text)
    expect(state()).toEqual({ balance: 70, delivered: 1 })
  },
)

test.each(Object.entries(forms))('%s: too few credits start nothing', async (_, route) => {
  // One credit less than the price of 30.
  const { post, state } = shop(route, 29)
  const response = await post()
  expect(response.status).toBe(403)
  expect(await response.json()).toMatchObject({ error: '积分不足', need: 30, credits: 29 })
  expect(state()).toEqual({ balance: 29, delivered: 0 })
})

const fail = () => Promise.reject(new ModelFailure('模型忙'))

// Two of these cases, the refused purchase and the refused save, deliver before they refuse. A
// count of 0 then shows that the write was undone along with the charge.
test.each<[string, Route]>([
  [
    'a refused purchase',
    (pay, c, deliver) => pay.purchase(c, bill, () => ({ ...deliver(), success: false, error: '模型忙' })),
  ],
  ['failed work', (pay, c) => pay.json(c, bill, fail)],
  ['refused work', (pay, c) => pay.json(c, bill, async () => c.json({ error: '模型忙' }, 429))],
  [
    'a refused save',
    (pay, c, deliver) =>
      pay.json(
        c,
        bill,
        async () => 1,
        () => ({ ...deliver(), ok: false, error: '模型忙' }),
      ),
  ],
  ['a failed stream', (pay, c) => pay.stream(c, bill, fail)],
  [
    'a stream that waives its price',
    (pay, c) =>
      pay.stream(c, bill, async (send) => {
        send({ type: 'content_intercepted', message: '模型忙' })
        return 'refund'
      }),
  ],
])('%s costs nothing, leaves nothing and may be tried again', async (_, route) => {
  const { post, state, restart } = shop(route)
  expect(await (await post()).text()).toContain('模型忙')
  expect(state()).toEqual({ balance: 100, delivered: 0 })
  // The key is the same as in the failed try, so this also shows that a failure isn't kept as the
  // answer to repeats.
  await (await restart(forms.purchase))()
  expect(state()).toEqual({ balance: 70, delivered: 1 })
})

test('work interrupted by a crash is refunded once; running work stays charged', async () => {
  const { post, state, restart, service, store } = shop((pay, c) => pay.json(c, bill, () => never))
  void post()
  // The price is taken as the work begins: 100 - 30, though nothing is delivered yet.
  await vi.waitFor(() => expect(state().balance).toBe(70))
  // The charge is still among those held by this service, so looking for abandoned work must leave
  // it alone.
  await scheduler(service).tick()
  expect(state().balance).toBe(70)

  // Another program has the killed service's process id by now
  store.db.prepare('update open_charge set process_id = ?').run(process.ppid)
  await restart()
  // The first restart closed the open charge as it refunded it. A second refund would bring the
  // balance to 130.
  await restart()
  expect(state().balance).toBe(100)
})

test('a reader who leaves stops the work and pays nothing; the repeat waits for that and starts anew', async () => {
  let tries = 0
  const { post, state } = shop((pay, c, deliver) =>
    pay.stream(c, bill, async (send, signal) => {
      // Only the first try hangs, and it fails when its signal aborts. The second goes straight on
      // to deliver.
      if (++tries === 1) await new Promise((_, reject) => signal.addEventListener('abort', reject))
      send({ type: 'done', ...deliver() })
    }),
  )
  const first = await post()
  const repeat = post()
  // Gives the repeat time to start work of its own, which would raise `tries` to 2.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(tries).toBe(1)
  // Hanging up aborts the first try, and only then can the repeat run. Its 30 credits are the only
  // ones taken in the end.
  await first.body?.cancel()
  expect(await (await repeat).text()).toContain('"done"')
  expect(state()).toEqual({ balance: 70, delivered: 1 })
})
