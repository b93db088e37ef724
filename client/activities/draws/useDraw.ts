import { nextTick, type Ref, ref } from 'vue'
import { type Fields, recordOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { buys } from '../../shell/requests/openRequests.ts'
import { toastInsufficient } from '../balance.ts'
import { post, toastFailure, toastRefusal } from '../requests.ts'
import type { ActivityPrize } from './prizes.ts'
import type { DrawBoard } from './useSpin.ts'

const FAILED = '抽奖失败'
/** Draws are sent with it, though they have no body. */
const jsonHeader = { 'Content-Type': 'application/json' }

interface DrawOptions {
  /** Of the activity. */
  id: string
  address: string
  /** Null once the wheel or grid has left the screen. */
  board: Readonly<Ref<DrawBoard | null>>
  prizes: Ref<ActivityPrize[]>
  loadBalance: () => Promise<void>
  onDrawn: (reply: Fields) => void
}

/** The name decides: the prize list may have been reordered since it was loaded. */
function wonIndex({ prize, prize_index }: Fields, prizes: ActivityPrize[]) {
  const { name } = recordOf(prize)
  const named = name ? prizes.findIndex((listed) => listed.name === name) : -1
  if (named >= 0) return named
  return typeof prize_index === 'number' && Number.isInteger(prize_index) ? prize_index : undefined
}

/** Undefined when the draws aren't limited. */
export const remainingDraws = (limit: number, made: number) =>
  limit > 0 ? Math.max(0, limit - made) : undefined

/** Sends the draw that a wheel or grid has begun to show. `listeners` are for that component's other events. */
export function useDraw({ id, address, board, prizes, loadBalance, onDrawn }: DrawOptions) {
  const isBusy = ref(false)

  function done() {
    isBusy.value = false
  }

  function cancel() {
    board.value?.cancelSpin()
    done()
  }

  async function showReply(reply: Fields) {
    if (!reply.success) {
      cancel()
      return toastRefusal(reply, FAILED)
    }
    onDrawn(reply)
    const index = wonIndex(reply, prizes.value)
    if (index === undefined) {
      cancel()
      return showToast(FAILED, 'error')
    }
    await nextTick()
    board.value?.setResult(index)
  }

  async function spin() {
    isBusy.value = true
    try {
      const reply = await post(buys(`draw_${id}`), address, undefined, jsonHeader)
      if (board.value) await showReply(reply)
    } catch (failure) {
      if (board.value) toastFailure(failure, FAILED)
      cancel()
    }
    // Also after a failure: a time-out can follow the charge
    await loadBalance()
  }

  /** The prize was granted with the draw, so there is nothing to send. */
  function claim({ name, isBlank }: ActivityPrize) {
    done()
    if (isBlank) return
    showToast(`🎉 获得 ${name || '奖品'}！`, 'success')
    void loadBalance()
  }

  return {
    isBusy,
    spin,
    listeners: { onClaim: claim, onDone: done, onInsufficient: toastInsufficient },
  }
}
