// Feeding, revival and time rewind: the service takes the credits first, then the pet core is told.
import { computed, ref, watch } from 'vue'
import { deductReplyOf } from '../../../../contract/money/moneyReplies.ts'
import { anyOf } from '../../../kit/chance.ts'
import { useEvery } from '../../../kit/useEvery.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { tellOfLostChange } from '../../../shell/notices/lostChanges.ts'
import { buys, LOST_PURCHASE, MAYBE_PAID, openRequests } from '../../../shell/requests/openRequests.ts'
import { json } from '../../../shell/requests/requestTable.ts'
import { reloadCredits, userStore } from '../../../shell/stores/userStore.ts'
import { rewindPet } from '../petCore.ts'
import {
  adoptNewPet,
  feed,
  PET_COST,
  PET_TUNING,
  petSay,
  petState,
  revive,
  tickSatiety,
  timeRewind,
} from '../petState.ts'
import { canAfford, FEED_THANKS_LINES, type PetFoodItem, priceOf } from './foods.ts'

const TOO_FULL = '吃不下了，再吃要撑坏啦~'

const REVIVAL = '桌宠复活卡'

const LONG_NOTE_MS = 8000

const purposeOf = (note: string) => `pet_${note}`

const deduct = json((purpose: string, amount: number, note: string) => [
  buys(purpose, { about: note }),
  'POST',
  '/api/user/credits/deduct',
  { amount, note },
])

type Tell = (text: string, ms?: number) => void

/** A line of text that clears itself. */
function usePassingLine(usualMs: number) {
  const text = ref('')
  const timer = useTimeout()
  function tell(line: string, ms = usualMs) {
    text.value = line
    timer.start(ms, () => (text.value = ''))
  }
  return [text, tell] as const
}

export function usePetCare() {
  const [talk, say] = usePassingLine(2200)
  const [deathNote, noteInDialog] = usePassingLine(2600)
  const isCharging = ref(false)
  const isFoodOpen = ref(false)
  const isDeathOpen = ref(false)
  const isRevivedHere = ref(false)
  const isRewound = ref(false)
  const closing = useTimeout()

  /** A charge without an answer may have been taken already, so the service decides. */
  const isShort = (price: number, note: string) =>
    !openRequests.find(purposeOf(note)) && !canAfford(userStore.credits, price)

  /** One charge at a time. `deliver` runs once the credits are taken, also when the page was left meanwhile. */
  async function charge(amount: number, note: string, tell: Tell, deliver: () => void) {
    const purpose = purposeOf(note)
    openRequests.open(purpose, note)
    if (!openRequests.isStored(purpose)) {
      openRequests.close(purpose)
      return tellOfLostChange() // Nor would there be room for what is bought
    }
    isCharging.value = true
    try {
      const reply = deductReplyOf(await deduct(purpose, amount, note))
      if (!reply.ok) return tell(reply.error ?? '扣积分失败')
      userStore.credits = reply.credits ?? userStore.credits
      deliver()
    } catch {
      // Who took it for unpaid would adopt another pet, and lose the revival
      tell(`没有收到结果，${MAYBE_PAID}`, LONG_NOTE_MS)
    } finally {
      isCharging.value = false
      void reloadCredits() // After a failure too: the credits may have been taken
    }
  }

  async function feedFood(food: PetFoodItem) {
    if (isCharging.value) return
    const price = priceOf(food)
    const note = `桌宠喂食-${food.name}`
    if (food.lock) return say(`${food.name} 需满足：${food.lock}`)
    if (!petState.alive) return say('它已经离开了……')
    if (isShort(price, note)) return say('积分不足，先去充值吧')
    if (petState.satiety > PET_TUNING.fullThreshold) {
      say(TOO_FULL)
      return petSay(TOO_FULL)
    }
    await charge(price, note, say, () => {
      feed(food.affinity)
      say(`吃了 ${food.name}：好感度 +${food.affinity}，已扣 ${price.toFixed(1)} 积分`)
      petSay(anyOf(FEED_THANKS_LINES))
      isFoodOpen.value = false
    })
  }

  async function buyInDialog(price: number, note: string, deliver: () => void) {
    if (isShort(price, note)) return noteInDialog(`积分不足（需 ${price} 积分）`)
    await charge(price, note, noteInDialog, deliver)
  }

  async function buyRevival() {
    if (isCharging.value || petState.alive) return
    await buyInDialog(PET_COST.revive, REVIVAL, () => {
      revive()
      isRevivedHere.value = true
      noteInDialog('✅ 复活成功！好感度尚未恢复')
    })
  }

  async function buyRewind() {
    if (isCharging.value || isRewound.value) return
    if (!petState.alive) return noteInDialog('它还没复活，不能时间回溯。先用复活卡吧~')
    const { ok, msg } = rewindPet(petState).result
    if (!ok) return noteInDialog(msg)
    await buyInDialog(PET_COST.timewind, '桌宠时间回溯', () => {
      noteInDialog(`✅ ${timeRewind().msg}`)
      isRewound.value = true
      closing.start(1500, closeDeath)
    })
  }

  function closeDeath() {
    isDeathOpen.value = false
    isRevivedHere.value = false
    deathNote.value = ''
  }

  function adopt() {
    if (isCharging.value) return
    say(adoptNewPet().msg)
    closeDeath()
  }

  /** A revived pet's earlier affection can still be bought back, also after a visit to the top-up page. */
  const canRewind = computed(() => petState.alive && petState.affinitySnapshot > petState.affinity)
  function offerRewind() {
    isRewound.value = false
    isRevivedHere.value = isDeathOpen.value = true
  }

  function mournIfDead() {
    if (petState.alive) return
    isDeathOpen.value = true
    isRevivedHere.value = false
    isRewound.value = false
    if (openRequests.find(purposeOf(REVIVAL))) noteInDialog(LOST_PURCHASE, LONG_NOTE_MS)
  }

  function settle() {
    if (isCharging.value) return // The pet's state must not change between the check and the charge's reply
    tickSatiety()
    mournIfDead()
  }

  void reloadCredits()
  settle()
  useEvery(60_000, settle)
  watch(() => petState.alive, mournIfDead)

  return {
    talk,
    say,
    deathNote,
    isCharging,
    isFoodOpen,
    isDeathOpen,
    isRevivedHere,
    isRewound,
    feedFood,
    buyRevival,
    buyRewind,
    canRewind,
    offerRewind,
    closeDeath,
    adopt,
  }
}

export type PetCare = ReturnType<typeof usePetCare>
