/*
 * Holds what the client knows of one grid draw: its config, its prizes and the number of draws
 * made, from which the remaining draws follow. The two loaders overwrite this state from the
 * service's replies and leave it alone when there is none. The draw itself goes through useDraw,
 * which looks up the winner in the same prize list and calls back to count it.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import { idOf, numberOf, optionalText, recordOf } from '../../../../contract/fields.ts'
import type { GridConfig } from '../../../../contract/play/activities.ts'
import { activityPath, readSuccess } from '../../requests.ts'
import { type ActivityPrize, prizesOf } from '../prizes.ts'
import { remainingDraws, useDraw } from '../useDraw.ts'
import type { DrawBoard } from '../useSpin.ts'

/**
 * Without a value it gives the defaults that stand until a config loads. A cost of 0 becomes 5
 * too, because `||` treats it as missing.
 */
function gridConfigOf(value?: unknown): GridConfig {
  const { cost, max_spins, rows, cols, active_color, background, button_text } = recordOf(value)
  return {
    cost: numberOf(cost) || 5,
    max_spins: numberOf(max_spins),
    rows: idOf(rows),
    cols: idOf(cols),
    active_color: optionalText(active_color),
    background: optionalText(background),
    button_text: optionalText(button_text),
  }
}

export function useGrid(
  id: string,
  board: Readonly<Ref<DrawBoard | null>>,
  loadBalance: () => Promise<void>,
) {
  const config = shallowRef(gridConfigOf())
  const prizes = shallowRef<ActivityPrize[]>([])
  const drawCount = ref(0)

  async function loadGridConfig() {
    const reply = await readSuccess(activityPath(id, '/grid-config'), '获取九宫格配置失败:')
    if (!reply) return
    config.value = gridConfigOf(reply.config)
    prizes.value = prizesOf(reply.prizes, 'grid')
    drawCount.value = numberOf(reply.spin_count)
  }

  async function loadGridCount() {
    const reply = await readSuccess(activityPath(id, '/grid/my-count'), '获取九宫格次数失败:')
    if (reply) drawCount.value = numberOf(reply.my_spin_count)
  }

  const { spin: playGrid, ...draw } = useDraw({
    id,
    address: activityPath(id, '/grid/play'),
    board,
    prizes,
    loadBalance,
    // Runs for each successful reply, even when no winning index can be found: with a limit of 10
    // and 3 made, remaining goes from 7 to 6 without a reload.
    onDrawn: () => drawCount.value++,
  })

  const remaining = computed(() => remainingDraws(config.value.max_spins, drawCount.value))
  return { config, prizes, remaining, ...draw, playGrid, loadGridConfig, loadGridCount }
}
