/*
 * Runs two tools whose inputs, results and running flags live in two reactive objects that the
 * page binds to. Loading the balance and adding credits both write `topup.balance`. Failures end
 * as text or a toast, so the returned functions don't reject when a request fails.
 */
import { reactive } from 'vue'
import { numberOf, recordOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { isRefusal, Refusal } from '../../shell/requests/replies.ts'
import { developerClient, reasonOf } from './developerClient.ts'
import { useNote } from './useNote.ts'

/** Credits without a payment, and the report on how avatars resolve. */
export function useDebugTools() {
  const topup = reactive({ amount: '1000', balance: 0, isRunning: false, note: useNote() })
  const diagnosis = reactive({ agentId: '', output: '', isRunning: false })

  async function loadBalance() {
    try {
      const reply = await apiClient.getCredits()
      // A refusal arrives as a value and not as a rejection; throwing it lets one catch serve
      // both.
      if (isRefusal(reply)) throw new Refusal(reply)
      topup.balance = numberOf(recordOf(reply).credits, 0)
    } catch {
      showToast('加载积分余额失败', 'error')
    }
  }

  function reportTopupFailure(reason: string) {
    // Without a duration the reason stays until the next attempt, and the timer of an earlier
    // success can't clear it.
    topup.note.show(`❌ ${reason}`)
    showToast(`添加积分失败: ${reason}`, 'error')
  }

  async function addCredits() {
    const amount = Number(topup.amount)
    // Written as a negation to turn NaN away as well: "abc" gives NaN, and NaN > 0 is false, as it
    // is for "" (0) and "-5".
    if (!(amount > 0)) return
    topup.isRunning = true
    topup.note.show('')
    try {
      const response = await developerClient.topup(amount)
      if (!response.ok)
        return reportTopupFailure(`HTTP ${response.status}: ${(await response.text()).slice(0, 100)}`)
      topup.balance = numberOf(recordOf(await response.json()).credits, 0)
      topup.note.show(`✅ 已增加 ${amount} 分，当前余额 ${topup.balance} 分`, 3000)
    } catch (failure) {
      reportTopupFailure(reasonOf(failure))
    } finally {
      topup.isRunning = false
    }
  }

  async function diagnose() {
    diagnosis.isRunning = true
    diagnosis.output = '检查中…'
    // Both outcomes become text, so a failed request still reaches the line that resets
    // `isRunning`.
    diagnosis.output = await developerClient.diagnoseAvatars(diagnosis.agentId.trim()).then(
      (report) => JSON.stringify(report, null, 2),
      (failure) => `请求失败: ${reasonOf(failure)}`,
    )
    diagnosis.isRunning = false
  }

  return { topup, diagnosis, loadBalance, addCredits, diagnose }
}
