import { askConfirm } from '../../../shell/notices/notices.ts'
import { isGiftCardText } from '../gifts/giftCard.ts'
import { groupStarKindOf, isStarCardText } from './starCard.ts'

export const KEEPS_COINS = '只会移除这张卡片，已付的星币不会退回。'

/** True for a transfer, a red packet, a gift or takeout in any chat. Characters only imitate them. */
export const isPaidCard = (text: string, isOwn: boolean) =>
  isOwn && (isStarCardText(text) || groupStarKindOf({ text }) !== undefined || isGiftCardText(text))

/** Asks before a paid card is taken back. True at once for any other message. */
export const mayTakeBack = async (text: string, isOwn: boolean) =>
  !isPaidCard(text, isOwn) || askConfirm(KEEPS_COINS, { icon: '⭐', title: '移除卡片' })
