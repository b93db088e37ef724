import { ref } from 'vue'
import { creditsBalanceOf } from '../../contract/money/moneyReplies.ts'
import { useLatest } from '../kit/useLatest.ts'
import { showToast } from '../shell/notices/notices.ts'
import { read } from './requests.ts'

const NOT_READ = -1

export const balanceText = (balance: number, unread = '—') => (balance < 0 ? unread : String(balance))
/** An unknown balance (below 0) blocks nothing: the service decides. */
export const isShortOf = (balance: number, cost: number) => balance >= 0 && balance < cost

export const toastInsufficient = () => showToast('积分不足，去签到或做任务赚积分吧～', 'error')

/** The activity centre keeps its own balance, and reads it again after each charge or reward. */
export function useBalance() {
  const balance = ref(NOT_READ)
  const latest = useLatest()

  async function loadBalance() {
    const isLatest = latest.begin()
    const known = creditsBalanceOf(await read('/api/user/credits', '获取积分失败:'))
    if (known && isLatest()) balance.value = known.credits
  }

  return { balance, loadBalance }
}
