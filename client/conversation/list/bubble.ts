import type { SkillMessage } from '../../../contract/chat/chat.ts'
import { clamp } from '../../kit/numbers.ts'
import { isRedPacketText, isStarCardText } from '../chatkit/coins/starCard.ts'
import { isGiftCardText } from '../chatkit/gifts/giftCard.ts'

const isReply = ({ role }: SkillMessage) => role === 'assistant'

export const isStarCard = ({ role, content }: SkillMessage) => role === 'user' && isStarCardText(content)

export const isGiftCard = ({ role, content }: SkillMessage) => role === 'user' && isGiftCardText(content)

/** What the character does rather than says. */
export const isAction = (message: SkillMessage) =>
  isReply(message) && /^[（(]|[）)]$/.test(message.content.trim())

/** Drawing a picture failed; it can be asked for again. */
export const lacksPicture = (message: SkillMessage) =>
  isReply(message) && message.content.includes('（图片生成失败）')

/** The longer a voice message, the wider its bubble. */
export function voiceWidth(duration = 1): number {
  const seconds = clamp(duration || 1, 1, 60)
  return Math.min(240, 64 + 7 * seconds)
}

export interface StarCard {
  isRedPacket: boolean
  amount: string
  note: string
}

/** A transfer or a red packet, read back from its text. */
export function starCardOf(text: string): StarCard {
  const [, note = ''] = /：([\s\S]*)/.exec(text) ?? []
  return {
    isRedPacket: isRedPacketText(text),
    amount: /(?<!\d)(\d+)\s*星币/.exec(text)?.[1] ?? '',
    note: note.trim(),
  }
}
