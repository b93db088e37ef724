/*
 * Loads the badge wall and the characters' names once the component is mounted, as two separate
 * tasks, so slow or missing names don't hold up the badges. `isLoading` and `error` speak of the
 * wall alone, and the counts are derived from whatever has arrived.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import { type Fields, listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { type Achievement, achievementOf, countBadges } from '../../../contract/play/badges.ts'
import { once } from '../../shell/requests/requestTable.ts'
import { namesIn, walletClient } from '../wallet/walletClient.ts'

const fetchWall = once(() => ['GET', '/api/achievements/wall'])

export function useBadges() {
  // Shallow refs react to a new value, not to changes inside it, so replace the list whole.
  const badges = shallowRef<Achievement[]>([])
  const stats = shallowRef<Fields>({})
  const names = shallowRef(new Map<string, string>())
  const isLoading = ref(true)
  const error = ref('')

  /** The service's counts win where it sends them. */
  const counts = computed(() => {
    const counted = countBadges(badges.value)
    return {
      unlocked: numberOf(stats.value.unlocked, counted.unlocked),
      in_progress: numberOf(stats.value.in_progress, counted.in_progress),
      locked: numberOf(stats.value.locked, counted.locked),
    }
  })

  onMounted(async () => {
    try {
      const reply = recordOf(await fetchWall())
      if (reply.success) {
        badges.value = listOf(reply.achievements, achievementOf)
        stats.value = recordOf(reply.stats)
      } else error.value = textOf(reply.error) || '加载失败'
    } catch (failure) {
      error.value = `无法连接：${failure instanceof Error ? failure.message : ''}`
    }
    // Reached after a refusal and a thrown error too, since the catch doesn't rethrow.
    isLoading.value = false
  })

  onMounted(async () => {
    const pairs = await namesIn(walletClient.characters(), 'agent_id')
    // A pair whose name merely repeats the id is dropped; otherwise a lookup would return the raw
    // id as if it were a name.
    names.value = new Map(pairs.filter(([id, name]) => id !== name))
  })

  return { badges, counts, names, isLoading, error }
}
