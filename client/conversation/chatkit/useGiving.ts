import { ref, shallowRef } from 'vue'
import type { StarSendKind } from '../../../contract/money/coins.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { StarMessage } from './coins/starCard.ts'

/** A payment is under way. It may outlast the screen that it began on. */
export const isPaying = ref(false)

/** A form that opens before the answer to the last one has come would pay for the same again. */
function mayOpenForm() {
  if (isPaying.value) showToast('上一笔还没付完，请稍等')
  return !isPaying.value
}

/** Which of the pages of `GivingLayers` is open. */
export function useGiving() {
  const starSender = ref<StarSendKind>()
  const giftTab = ref<'gift' | 'takeout'>()
  /** The card in the opener. `save` stores what the opener has written into `msg`. */
  const openedStar = shallowRef<{ msg: StarMessage; save: () => void }>()

  return {
    starSender,
    giftTab,
    openedStar,
    openStarSender(kind: StarSendKind) {
      if (mayOpenForm()) starSender.value = kind
    },
    openGiftPanel(tab: 'gift' | 'takeout') {
      if (mayOpenForm()) giftTab.value = tab
    },
  }
}

export type Giving = ReturnType<typeof useGiving>
