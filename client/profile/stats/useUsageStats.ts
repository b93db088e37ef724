/*
 * Loads the usage statistics for a view: the service's counts, the account's agents and the chats
 * stored on the device go through mergeStats into one ref. Nothing is loaded until the caller runs
 * loadUsageStats, and without the service's counts the other sources aren't read at all.
 */
import { ref, shallowRef } from 'vue'
import { usageStatsOf } from '../../../contract/account/usageStats.ts'
import { fieldsOf, listOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { dayStart, localDate } from '../../kit/time.ts'
import { checked } from '../../shell/requests/requestTable.ts'
import { privateChatKey, storedPrivateChats } from '../../shell/stores/privateChats.ts'
import { type LocalChats, mergeStats } from './usageStats.ts'

const statsClient = {
  stats: checked(usageStatsOf, () => ['GET', '/api/user/stats']),
  agents: checked(
    (reply) => listOf(recordOf(reply).agents, fieldsOf),
    () => ['GET', '/api/agent/profile/list'],
  ),
}

const storedHistories = (): LocalChats['histories'] =>
  storedPrivateChats().map((id) => [id, listOf(deviceStorage.json(privateChatKey(id)))])

export function useUsageStats() {
  // Parsing an empty reply gives the view an object to read before the first load. The ref is
  // shallow, so new figures must replace the whole object, as the load does.
  const stats = shallowRef(usageStatsOf({}))
  /** The day of the last load, as YYYY-MM-DD. */
  const dateLabel = ref(localDate())

  /** Never rejects; a failure keeps the last statistics. */
  async function loadUsageStats() {
    // Set ahead of the request, so the date moves on even when the statistics stay as they were.
    dateLabel.value = localDate()
    const counted = await statsClient.stats().catch(() => undefined)
    if (!counted) return
    // A failed agent list counts as empty, and the merge goes on with what the device knows.
    const local = {
      agents: await statsClient.agents().catch(() => []),
      olderAgents: listOf(deviceStorage.json('wx_my_agents'), fieldsOf),
      histories: storedHistories(),
    }
    stats.value = mergeStats(counted, local, dayStart(Date.now()))
  }
  return { stats, dateLabel, loadUsageStats }
}
