/*
 * Lists the characters with paid background services, stops those services and sweeps leftovers.
 * `load` fills the list, the prices and the last sweep from one reply. Stopping and sweeping run
 * inside `whileBusy`, which counts open work for `isBusy` and turns a rejection into a toast. A
 * finished stop is marked in the local list instead of being reloaded, and the `stops` counter
 * lets a `load` that was under way notice that its reply may be outdated.
 */
import { computed, ref } from 'vue'
import { listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import {
  type PaidServiceItem,
  type PaidServiceKind,
  paidServiceItemOf,
  paidServiceKinds,
} from '../../../contract/money/paidServices.ts'
import { dailyPrices } from '../../../contract/money/prices.ts'
import { NOT_LOADED } from '../../kit/failedLoads.ts'
import { useReturn } from '../../kit/useReturn.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { checked } from '../../shell/requests/requestTable.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'

/**
 * Each entry pairs a reader for the reply with a builder for the request. Calling `stop` without
 * `service` addresses the whole character, which is how `stopAll` uses it.
 */
const servicesClient = {
  active: checked(recordOf, () => ['GET', '/api/services/active']),
  stop: checked(recordOf, (agent_id: string, service?: PaidServiceKind) => [
    'sets',
    'POST',
    '/api/services/stop',
    { agent_id, service },
  ]),
  sweep: checked(
    (reply) => listOf(recordOf(reply).closed),
    () => ['sets', 'POST', '/api/services/sweep', { dry_run: false }],
  ),
}

const accountTexts = {
  stopped: '已关闭',
  stopFailed: '取消失败',
  allStopped: '已全部关闭',
  stopAllFailed: '取消失败',
  swept: (count: number) => `已清理 ${count} 个`,
  sweepFailed: '清理失败',
}

export const hasRunningService = ({ services }: PaidServiceItem) => Object.values(services).includes(true)

/** The characters whose background services charge by the day, and how to stop them. */
export function usePaidServices(texts = accountTexts) {
  const items = ref<PaidServiceItem[]>([])
  // A copy, because `load` writes single kinds into it and would otherwise change the shared
  // `dailyPrices`.
  const prices = ref({ ...dailyPrices })
  const lastSweep = ref<{ count: number; at: string }>()
  // A count instead of a flag: when two stops overlap and one ends, 1 remains and `isBusy` stays
  // true.
  const openStops = ref(0)
  const loadState = ref<'loading' | 'failed' | 'loaded'>('loading')
  let stops = 0

  async function load() {
    // If a stop completes while this request is open, the reply may still show that service as
    // running. The counter then differs, and the list, prices and last sweep are all left as they
    // are.
    const before = stops
    const reply = await servicesClient.active().catch(() => undefined)
    loadState.value = reply ? 'loaded' : 'failed'
    if (!reply || stops !== before) return // The list stays: it may be newer
    items.value = listOf(reply.items, paidServiceItemOf).filter(({ agent_id }) => !isHiddenAgent(agent_id))
    for (const kind of paidServiceKinds)
      prices.value[kind] = numberOf(recordOf(reply.prices)[kind], prices.value[kind])
    const { closed, at } = recordOf(reply.last_sweep)
    lastSweep.value = at ? { count: listOf(closed).length, at: textOf(at) } : undefined
  }

  useReturn(load) // Another device may have started one

  // Does not pass a rejection on, so the count goes down again after a failure. The steps of
  // `work` behind the failed request are skipped, so nothing is marked off.
  async function whileBusy(failedText: string, work: () => Promise<void>) {
    openStops.value++
    await work().catch(() => showToast(failedText, 'error'))
    openStops.value--
  }

  /** Looks the entry up by id, since the list may have been reloaded meanwhile. */
  function markOff(id: string, kinds: readonly PaidServiceKind[]) {
    // Counted before the lookup, so an open `load` is outdated even if the entry is no longer
    // listed.
    stops++
    const item = items.value.find(({ agent_id }) => agent_id === id)
    if (!item) return
    for (const kind of kinds) item.services[kind] = false
    // An entry with another kind still running stays in the list.
    if (!hasRunningService(item)) items.value = items.value.filter((other) => other !== item)
  }

  async function stop({ agent_id, services }: PaidServiceItem, kind: PaidServiceKind) {
    if (!services[kind]) return
    await whileBusy(texts.stopFailed, async () => {
      await servicesClient.stop(agent_id, kind)
      markOff(agent_id, [kind])
      showToast(texts.stopped)
    })
  }

  const stopAll = ({ agent_id }: PaidServiceItem) =>
    whileBusy(texts.stopAllFailed, async () => {
      await servicesClient.stop(agent_id)
      markOff(agent_id, paidServiceKinds)
      showToast(texts.allStopped)
    })

  const sweep = () =>
    whileBusy(texts.sweepFailed, async () => {
      // Three closed entries give "已清理 3 个"; an empty list gives the fixed text.
      const { length } = await servicesClient.sweep()
      showToast(length > 0 ? texts.swept(length) : '没有需要清理的')
      // `load` catches its own failed request, so that doesn't show up as a failed sweep.
      await load()
    })

  return {
    items,
    prices,
    lastSweep,
    /** The empty-state text. "Nothing is charging" is shown only after a successful load. */
    emptyListText: (text: string) =>
      ({ loading: '加载中…', failed: NOT_LOADED, loaded: text })[loadState.value],
    isBusy: computed(() => openStops.value > 0),
    load,
    stop,
    stopAll,
    sweep,
  }
}
