/*
 * Keeps the coin count, the panel's open state and the styles of falling coins. `insert` and
 * `insertOneMore` check the credits and emit a request, but leave the count alone. The count moves
 * when `setCoins` is handed a new total, and the rise over the old total decides how many coins
 * fall.
 */
import { ref } from 'vue'
import { between } from '../../kit/chance.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { isShortOf } from '../balance.ts'
import type { CabinetEvents, CabinetProps } from './cabinet.ts'
import { playCoinChime, playCoinClink } from './cabinetSounds.ts'

const COOL_DOWN_MS = 500
const DROP_MS = 900
const MOST_DROPPED = 20

export const isCoinCount = (count: number) => Number.isInteger(count) && count >= 1 && count <= 99

const fallingCoin = (order: number) => ({
  '--x': `${between(-11, 11) - 13}px`,
  '--turn': `${between(0, 360)}deg`,
  animationDelay: `${0.09 * order + between(0, 0.05)}s`,
  animationDuration: `${0.55 + between(0, 0.15)}s`,
})

export function useCoinSlot(props: CabinetProps, emit: CabinetEvents) {
  const coins = ref(0)
  const isPanelOpen = ref(false)
  /** The styles of the coins that are dropping into the slot. */
  const falling = ref<ReturnType<typeof fallingCoin>[]>([])
  const [coolDown, dropping] = [useTimeout(), useTimeout()]
  let isCooling = false

  function setCoins(count: unknown) {
    const before = coins.value
    // Text such as 'abc' gives NaN and so 0, 2.7 gives 2, and -3 gives 0.
    coins.value = Math.max(0, Math.trunc(Number(count)) || 0)
    const added = coins.value - before
    // A lower, equal or far higher total still updates the count, just without coins or sound.
    if (added < 1 || added > MOST_DROPPED) return
    falling.value = Array.from({ length: added }, (_, order) => fallingCoin(order))
    playCoinClink()
    playCoinChime()
    dropping.start(DROP_MS, () => (falling.value = []))
  }

  function insert(count: number) {
    if (isCooling || !isCoinCount(count)) return
    if (isShortOf(props.credits, props.cost * count)) return emit('insufficient')
    // Set before the emit, so a handler that calls `insert` again at once is turned away. A
    // request refused above starts no cool-down.
    isCooling = true
    coolDown.start(COOL_DOWN_MS, () => (isCooling = false))
    emit('coin', count)
    isPanelOpen.value = false
  }

  function insertOneMore() {
    if (isShortOf(props.credits, props.cost)) isPanelOpen.value = true
    else insert(1)
  }

  return { coins, isPanelOpen, falling, setCoins, insert, insertOneMore }
}
