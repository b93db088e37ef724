import { optionalText, recordOf } from '../../../contract/fields.ts'
import { newKey } from '../../kit/ids.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { HOUR_MS, localDate, toMillis } from '../../kit/time.ts'
import type { Purchase } from './writeKeys.ts'

interface OpenRequest {
  about: string
  key: string
}

/** The service gives an answer again for this long. */
const ANSWER_KEPT_MS = 72 * HOUR_MS

export const NOT_PAID_TWICE = '上次的结果没有收到，再点一次就能取回，不会重复扣积分'

/** For a purchase that leaves no trace where the user is until its answer has come. */
export const MAYBE_PAID = '可能已经付了，原样再点一次就清楚，不会重复扣'

/** For the form of such a purchase that is opened again, filled in as it was. */
export const LOST_PURCHASE = `上一笔没有收到结果，${MAYBE_PAID}`

/** Those that didn't fit on the device. They last as long as the page. */
const unstored = new Map<string, OpenRequest>()

const storedAs = (purpose: string) => `rerev_open_request_${purpose}` as const

/**
 * Paid requests whose result is nowhere but in the answer. Each is stored before it is sent, so that the user who
 * reloads or leaves meanwhile can ask for the same again without paying twice.
 */
export const openRequests = {
  /** What was asked for the purpose, when no answer has come. */
  find(purpose: string): OpenRequest | undefined {
    const { about, key } = recordOf(deviceStorage.stamped(storedAs(purpose), ANSWER_KEPT_MS)?.data)
    const [wanted, known] = [optionalText(about), optionalText(key)]
    return wanted !== undefined && known !== undefined ? { about: wanted, key: known } : unstored.get(purpose)
  },
  /** The key to send: the same one as long as the same is asked and no answer has come. */
  open(purpose: string, about: string): string {
    const lost = openRequests.find(purpose)
    if (lost?.about === about) return lost.key
    const key = newKey('w-')
    unstored.delete(purpose)
    if (!deviceStorage.setStamped(storedAs(purpose), { about, key })) {
      deviceStorage.remove(storedAs(purpose))
      unstored.set(purpose, { about, key })
    }
    return key
  },
  /** False for one that lasts only as long as the page, since the device has no room. */
  isStored: (purpose: string) => !unstored.has(purpose),
  close(purpose: string) {
    unstored.delete(purpose)
    deviceStorage.remove(storedAs(purpose))
  },
  /** For a screen that shows what was bought until `time`: closes `purpose`, and `purpose_…`, if opened before. */
  closeSeen(purpose: string, time: string) {
    const seen = toMillis(time) + 10_000 // By the service's clock, which may be seconds behind
    for (const key of deviceStorage.keys())
      if (`${key}_`.startsWith(`${storedAs(purpose)}_`) && (deviceStorage.stamped(key)?.ts ?? 0) < seen)
        deviceStorage.remove(key)
  },
}

/**
 * What the row of a purchase says it does. The same is bought as long as `about` is the same, which is the body unless it is
 * given. `isKept`: the answer alone holds what was bought, and the caller closes the purchase once that is in its place.
 */
export const buys = (purpose: string, { about = '', isKept = false } = {}): Purchase => ({
  keyFor: (asked) => openRequests.open(purpose, about || asked),
  answered: () => {
    if (!isKept) openRequests.close(purpose)
  },
})

/** For what can be done once a day, such as a check-in: after midnight it is a new day's, and no repeat of yesterday's. */
export const onceToday = (purpose: string) => buys(purpose, { about: localDate() })

/** What was asked in a purchase whose answer hasn't come; empty when there is none. */
export const lostPurchase = (purpose: string) =>
  recordOf(JSON.parse(openRequests.find(purpose)?.about ?? '{}'))
