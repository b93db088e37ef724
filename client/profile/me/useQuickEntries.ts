/*
 * Fetches two short status texts when the page mounts, one for the context tier and one for the
 * backup plan. The loads run independently, so a slow or failed one doesn't hold up the other.
 */
import { onMounted, ref } from 'vue'
import { type Fields, fieldsOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { tierName } from '../../account/flows/tierOptions.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { isRefusal } from '../../shell/requests/replies.ts'
import { loadQuietly } from '../creditsRequest.ts'

function tierLineOf(config: Fields) {
  const id = textOf(config.default) || 'free'
  // The tier's own count wins over the shared table, and `||` lets a 0 fall through as well: 0 in
  // the tier and 20 in the table give 20.
  const rounds = numberOf(recordOf(recordOf(config.tiers)[id]).rounds || recordOf(config.rounds)[id], 0)
  return rounds > 0 ? `${tierName(id)} · ${rounds} 轮` : tierName(id)
}

function backupLineOf({ success, plan, manual_allowed }: Fields) {
  if (!success) return ''
  if (plan === 'member') return '会员版已开'
  // Only an explicit `false` reads as not opened; a missing field doesn't.
  return manual_allowed === false ? '未开通' : '积分版 · 手动'
}

/** The status lines beside the me page's entries for context tiers and backup. */
export function useQuickEntries() {
  const tierLine = ref('')
  const backupLine = ref('')

  onMounted(async () => {
    const config = fieldsOf(await apiClient.getContextTier().catch(() => undefined))
    if (config && !isRefusal(config)) tierLine.value = tierLineOf(config)
  })
  onMounted(async () => {
    backupLine.value = backupLineOf(await loadQuietly('/api/backup/plan'))
  })
  return { tierLine, backupLine }
}
