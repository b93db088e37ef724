import { ref, shallowRef } from 'vue'
import type { StarSendKind } from '../../../contract/money/coins.ts'
import type { StarMessage } from './coins/starCard.ts'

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
      starSender.value = kind
    },
    openGiftPanel(tab: 'gift' | 'takeout') {
      giftTab.value = tab
    },
  }
}

export type Giving = ReturnType<typeof useGiving>
