/*
 * Joins the day's task progress and the claim flags, which come from two requests, into one
 * status, and claims the reward of a single task. Progress is read first, and without it the flags
 * aren't asked for. While the tab is shown a timer repeats the load; the first load is left to the
 * caller.
 */
import { shallowRef, watchEffect } from 'vue'
import { numberOf } from '../../../contract/fields.ts'
import type { DailyTaskKey } from '../../../contract/play/dailyTasks.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { accepted, cloud, post, read, readSuccess } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'
import { dailyTaskStatusOf } from './dailyTasks.ts'

const RELOAD_MS = 30_000

export function useDailyTasks(isTabShown: () => boolean, loadBalance: () => Promise<void>) {
  const status = shallowRef(dailyTaskStatusOf({}))
  const claiming = useInFlight()

  async function loadDailyTasks() {
    const progress = await read('/api/afdian/daily-task-status', '获取每日任务失败:')
    if (!progress) return
    const flags = await readSuccess(cloud('/api/credits/daily-task/status'), '获取任务领取状态失败:')
    // Missing flags don't stop the update; the previous status is handed over along with whatever
    // has come.
    if (progress.success) status.value = dailyTaskStatusOf(progress, flags, status.value)
  }

  const claimDailyTask = (task: DailyTaskKey) =>
    claiming.run(async () => {
      // The key names the task, so claims for different tasks on one day stay apart.
      const reply = await accepted(
        post(onceToday(`daily-task_${task}`), cloud('/api/credits/daily-task/claim'), { task }),
        '领取失败',
      )
      if (reply) {
        showToast(`🎉 领取成功：+${numberOf(reply.reward)} 积分！`, 'success')
        // The button must not offer the claim again while the reload is under way
        status.value = { ...status.value, [task]: { ...status.value[task], claimed: true, can_claim: false } }
      }
      // Reloads after a refusal too, while the balance is read again only after an accepted claim.
      void loadDailyTasks()
      if (reply) void loadBalance()
    }, task)

  // Vue runs the cleanup before each rerun and when the scope ends, so hiding the tab stops the
  // timer and two never run side by side.
  watchEffect((onCleanup) => {
    if (!isTabShown()) return
    const timer = setInterval(() => void loadDailyTasks(), RELOAD_MS)
    onCleanup(() => clearInterval(timer))
  })

  return { status, claiming, loadDailyTasks, claimDailyTask }
}
