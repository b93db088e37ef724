/*
 * Keeps a lottery's config, prizes, draw count and guarantee progress, and passes the draw itself
 * to useDraw. The loaders overwrite the counts with the service's figures, and each successful
 * draw moves them on in between. For the panel both loaders write the progress, so the config has
 * to be loaded first and the progress after it.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import { numberOf, recordOf } from '../../../../contract/fields.ts'
import type { LotteryConfig } from '../../../../contract/play/activities.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { activityPath, read, readSuccess } from '../../requests.ts'
import { type ActivityPrize, prizesOf } from '../prizes.ts'
import { remainingDraws, useDraw } from '../useDraw.ts'
import type { DrawBoard } from '../useSpin.ts'

/**
 * Odds are shown unless the service sends exactly false. A cost of 0 becomes 5, like a missing
 * one.
 */
function lotteryConfigOf(value?: unknown): LotteryConfig {
  const { spin_cost, max_spins, guarantee_spins, show_probability } = recordOf(value)
  return {
    spin_cost: numberOf(spin_cost) || 5,
    max_spins: numberOf(max_spins),
    guarantee_spins: numberOf(guarantee_spins),
    show_probability: show_probability !== false,
  }
}

/**
 * One lottery, for its panel or for the spin page. The panel takes its counts from the config and then corrects the
 * guarantee progress; the spin page takes both from the count reply alone.
 */
export function useLottery(
  id: string,
  variant: 'lottery' | 'spinPage',
  wheel: Readonly<Ref<DrawBoard | null>>,
  loadBalance: () => Promise<void>,
) {
  const isPanel = variant === 'lottery'
  const config = shallowRef(lotteryConfigOf())
  const prizes = shallowRef<ActivityPrize[]>([])
  const drawCount = ref(0)
  /** Draws since the last guaranteed one. */
  const progress = ref(0)

  async function loadLotteryConfig() {
    const reply = await read(activityPath(id, '/lottery-config'), '获取抽奖配置失败:')
    // Only a missing reply raises the toast, and only while the wheel is on screen; a reply
    // without success ends the load quietly and keeps the earlier state.
    if (!reply && wheel.value) showToast('无法加载转盘配置，请检查网络', 'error')
    if (!reply?.success) return
    config.value = lotteryConfigOf(reply.config)
    // The variant matters for missing odds: they stay undefined for the panel and become 0 for the
    // spin page.
    prizes.value = prizesOf(reply.prizes, variant)
    if (!isPanel) return
    drawCount.value = numberOf(reply.spin_count)
    // Holds only until loadLotteryProgress replaces it with the miss streak.
    progress.value = numberOf(reply.my_spin_count)
  }

  async function loadLotteryProgress() {
    const failureNote = isPanel ? '获取抽奖保底进度失败:' : '获取抽奖次数失败:'
    const reply = await readSuccess(activityPath(id, '/lottery/my-count'), failureNote)
    if (!reply) return
    progress.value = numberOf(reply.miss_streak)
    // The panel keeps the count it took from the config.
    if (!isPanel) drawCount.value = numberOf(reply.my_spin_count)
  }

  const { spin: spinLottery, ...draw } = useDraw({
    id,
    address: activityPath(id, '/lottery/spin'),
    board: wheel,
    prizes,
    loadBalance,
    // A forced guarantee starts the streak again: a progress of 7 becomes 0, and after any other
    // draw 8.
    onDrawn({ forced_guarantee }) {
      drawCount.value++
      progress.value = forced_guarantee ? 0 : progress.value + 1
    },
  })

  // Undefined, not 0, when max_spins is 0, which means no limit.
  const remaining = computed(() => remainingDraws(config.value.max_spins, drawCount.value))
  return { config, prizes, progress, remaining, ...draw, spinLottery, loadLotteryConfig, loadLotteryProgress }
}
