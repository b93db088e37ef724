import type { Context } from 'hono'
import { type Shortfall, TOO_FEW_CREDITS } from '../../contract/money/moneyReplies.ts'
import {
  dataLine,
  dataLineHeaders,
  END_LINE,
  type StreamEvent,
  type StreamOptions,
  sendDataLines,
} from '../dataLines.ts'
import { isRefusal, receiptOf, storableResponse } from '../guards/repeats.ts'
import type { Service } from '../service.ts'
import { credits, type LedgerLabel } from '../store/money/credits.ts'
import { type Bill, charges, type Hold } from './charges.ts'

export type { Bill }

/** A bill for a request of a logged-in user. */
export interface RequestBill extends Bill {
  /** The answer to a balance that is too low, where it isn't the usual one with status 403. */
  whenShort?: (shortfall: Shortfall) => Response
}

/** The body of a JSON answer, or a refusal: `{ success: false }`, `{ ok: false }` or a response with a failure status. */
type Answer = object | Response

/**
 * Writes a part of a stream. The function that it may return stores the result in the transaction that makes the charge
 * final; 'refund' waives the price.
 */
type WritePart<Event> = (send: (event: Event) => void, signal: AbortSignal) => Promise<unknown>

type StreamPart<Event> = (
  bill: Bill | Hold,
  write: WritePart<Event>,
) => Promise<'paid' | 'refunded' | undefined>

interface PaidStreamOptions<Event> extends StreamOptions<Event> {
  /** Whether an event holds words of the reply. By default those of type "content" do. */
  isReply?: (event: Event) => boolean
}

/** Thrown to roll a transaction back. */
class Refused extends Error {
  readonly response: Response
  constructor(response: Response) {
    super('refused')
    this.response = response
  }
}

const receiptWith = (headers: Record<string, string>, body: string) => ({
  status: 200,
  headers: JSON.stringify(Object.entries(headers)),
  body: Buffer.from(body),
})

/** Writes the receipt within the running transaction, or rolls that back when the answer is a refusal. */
function commitAnswer(c: Context, answer: Answer): Response {
  if (answer instanceof Response) {
    // Its body can't be read before the transaction ends
    if (answer.ok) throw new TypeError('Within a transaction, give the body of a success and not a response')
    throw new Refused(answer)
  }
  if (isRefusal(answer)) throw new Refused(c.json(answer))
  receiptOf(c)?.write(receiptWith({ 'content-type': 'application/json' }, JSON.stringify(answer)))
  return c.json(answer)
}

function orRefusal(transaction: () => Response): Response {
  try {
    return transaction()
  } catch (failure) {
    if (failure instanceof Refused) return failure.response
    throw failure
  }
}

/**
 * Every paid path goes through here. The price is charged first and refunded when the work fails or refuses, or the
 * process dies. The transaction that makes a charge final also writes the receipt for the request's `Idempotency-Key`,
 * so that a repeat is never charged or carried out twice.
 */
export function paidWork(service: Service) {
  const { store } = service
  const money = store.use(credits)
  const { charge, refund, hold } = charges(service)
  const accountOf = (c: Context): number => c.get('account')

  function tooFewCredits(c: Context, { price, whenShort }: RequestBill) {
    const shortfall: Shortfall = { error: TOO_FEW_CREDITS, need: price, credits: money.balance(accountOf(c)) }
    return whenShort?.(shortfall) ?? c.json({ success: false, ok: false, ...shortfall }, 403)
  }

  /** A write and its receipt in one transaction; a refusal takes back all that `write` has written. */
  const once = (c: Context, write: () => Answer) =>
    orRefusal(() => store.transaction(() => commitAnswer(c, write())))

  /** Slow work whose result is the answer: a JSON body, or a whole response such as audio. */
  function json(c: Context, bill: RequestBill, work: () => Promise<Answer>): Promise<Response>
  /** Slow work, then `save`, which stores its result in the transaction that makes the charge final. */
  function json<T>(
    c: Context,
    bill: RequestBill,
    work: () => Promise<T>,
    save: (result: T) => Answer,
  ): Promise<Response>
  async function json<T>(
    c: Context,
    bill: RequestBill,
    work: () => Promise<T>,
    save?: (result: T) => Answer,
  ) {
    const held = hold(accountOf(c), bill)
    if (!held) return tooFewCredits(c, bill)
    try {
      const result = await work()
      if (!save && result instanceof Response) {
        const receipt = await storableResponse(result)
        if (receipt) held.settle(() => receiptOf(c)?.write(receipt))
        return result
      }
      return orRefusal(() => held.settle(() => commitAnswer(c, save ? save(result) : (result as Answer))))
    } finally {
      held.release()
    }
  }

  /**
   * A stream whose parts are paid for one by one, such as the answers of a group. `part` holds a price while that part
   * is written, and gives undefined when the balance is too low. A part is free when it throws.
   * It is stopped, and free, when the reader leaves before its first words; whoever has begun to read it has bought it,
   * so it is then written to its end. A repeat gets all that was sent up to the last paid part, and pays nothing.
   */
  function streamParts<Event extends StreamEvent>(
    c: Context,
    produce: (part: StreamPart<Event>, send: (event: Event) => void, reader: AbortSignal) => Promise<unknown>,
    { isReply = ({ type }) => type === 'content', ...options }: PaidStreamOptions<Event> = {},
  ): Response {
    const receipt = receiptOf(c)
    let lines = ''
    return sendDataLines<Event>(
      c,
      (sendEvent, reader) => {
        const part: StreamPart<Event> = async (bill, write) => {
          const held = 'settle' in bill ? bill : hold(accountOf(c), bill)
          if (!held) return
          const writing = new AbortController()
          let isBought = false
          const leave = () => {
            if (!isBought) writing.abort(reader.reason)
          }
          if (reader.aborted) leave()
          else reader.addEventListener('abort', leave)
          let written = ''
          const send = (event: Event) => {
            isBought ||= isReply(event) && !reader.aborted
            if (receipt) written += dataLine(event)
            sendEvent(event)
          }
          try {
            const save = await write(send, writing.signal)
            if (save === 'refund') return 'refunded'
            held.settle(() => {
              if (typeof save === 'function') save()
              lines += written
              receipt?.write(receiptWith(dataLineHeaders, lines + END_LINE))
            })
            return 'paid'
          } finally {
            reader.removeEventListener('abort', leave)
            held.release()
          }
        }
        const work = produce(part, sendEvent, reader)
        receipt?.holdUntil(work)
        return work
      },
      options,
    )
  }

  /** Streamed work with one price; see `streamParts`. A balance that is too low is refused before the stream begins. */
  function stream<Event extends StreamEvent = StreamEvent & Record<string, unknown>>(
    c: Context,
    bill: RequestBill,
    write: WritePart<Event>,
    options?: PaidStreamOptions<Event>,
  ): Response {
    const held = hold(accountOf(c), bill)
    if (!held) return tooFewCredits(c, bill)
    return streamParts<Event>(c, (part) => part(held, write), options)
  }

  /** Slow work that no request waits for, such as a scheduled job; undefined when the balance is too low. */
  async function inBackground<T>(
    account: number,
    bill: Bill,
    work: () => Promise<T>,
    save?: (result: T) => void,
  ) {
    const held = hold(account, bill)
    if (!held) return
    try {
      const result = await work()
      held.settle(() => save?.(result))
      return { result }
    } finally {
      held.release()
    }
  }

  return {
    json,
    stream,
    streamParts,
    inBackground,
    once,
    /** The price, what it buys and the receipt in one transaction. */
    purchase: (c: Context, bill: RequestBill, deliver: () => Answer) =>
      once(c, () => {
        if (!charge(accountOf(c), bill)) throw new Refused(tooFewCredits(c, bill))
        return deliver()
      }),
    /** For work that keeps its own record in the caller's transaction; false when the balance is too low. */
    charge,
    refund,
    give: (account: number, amount: number, label: LedgerLabel) =>
      money.give(account, amount, label, service.now()),
    balance: money.balance,
  }
}
