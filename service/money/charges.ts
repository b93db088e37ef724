import { scheduler } from '../scheduler.ts'
import type { Service } from '../service.ts'
import { credits, type LedgerLabel } from '../store/money/credits.ts'
import { openCharges } from '../store/money/openCharges.ts'
import type { Store } from '../store/store.ts'

/** A price with its line in the ledger. A price of 0 is free and leaves no line. */
export interface Bill extends LedgerLabel {
  price: number
}

/** A price that is taken while its work runs. */
export interface Hold {
  /** Makes the charge final, in one transaction with whatever `save` writes. */
  settle<T>(save: () => T): T
  /** Ends the hold; the price goes back unless it was settled. */
  release(): void
}

/** The open charges whose work is running. */
const heldNow = (_store: Store) => new Set<number>()

export function charges(service: Service) {
  const { store } = service
  const money = store.use(credits)
  const open = store.use(openCharges)
  const held = store.use(heldNow)

  const charge = (account: number, bill: Bill) =>
    bill.price === 0 || money.charge(account, bill.price, bill, service.now())

  function refund(account: number, bill: Bill) {
    if (bill.price !== 0) money.refund(account, bill.price, bill, service.now())
  }

  const refundOpen = (id: number) =>
    store.transaction(() => {
      const charge = open.close(id)
      if (charge) refund(charge.account_id, charge)
    })

  /** Undefined, and nothing taken, when the balance is too low. */
  function hold(account: number, bill: Bill): Hold | undefined {
    if (bill.price === 0) return { settle: (save) => store.transaction(save), release() {} }
    const id = store.transaction(() =>
      charge(account, bill) ? open.add(account, bill.price, bill, service.now()) : undefined,
    )
    if (id === undefined) return
    held.add(id)
    return {
      settle: (save) =>
        store.transaction(() => {
          open.close(id)
          return save()
        }),
      release() {
        held.delete(id)
        refundOpen(id)
      },
    }
  }

  /** No other service holds any, since a data folder serves one at a time. */
  function refundAbandoned() {
    for (const { id } of open.all()) if (!held.has(id)) refundOpen(id)
  }

  return { charge, refund, hold, refundAbandoned }
}

/** Refunds work that was interrupted by the death of its process: at start-up, then every minute. */
export const refundAbandonedWork = (service: Service) =>
  scheduler(service).every('refund abandoned work', 60_000, charges(service).refundAbandoned)
