/*
 * Converts star cards between their forms: stored data or plain message text becomes a card, and a
 * card becomes a sentence for the request's history or an instruction for the agent's answer.
 * Gifts only get the check of a message and the instruction. Nothing here keeps state or changes
 * its input, so the functions can be called in any order.
 */
import { fieldsOf, listOf, numberOf, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import {
  isStarCardText,
  readStarText,
  type StarCard,
  type StarResult,
} from '../../conversation/chatkit/coins/starCard.ts'
import { type GiftSent, isGiftCardText } from '../../conversation/chatkit/gifts/giftCard.ts'

function resultOf(value: unknown): StarResult {
  const { mid, amount, miss, ts, unreported } = recordOf(value)
  return {
    mid: textOf(mid),
    amount: numberOf(amount, 0),
    miss: miss === true,
    ts: numberOf(ts, 0),
    unreported: optionalText(unreported),
  }
}

/** A stored card. */
export function starOf(value: unknown): StarCard | undefined {
  // Damaged fields don't lose the card: any kind but "transfer" becomes a red packet, and an
  // amount that can't be read becomes 100.
  const star = fieldsOf(value)
  if (!star) return
  const cover = recordOf(star.cover)
  return {
    kind: star.kind === 'transfer' ? 'transfer' : 'redpacket',
    amount: numberOf(star.amount, 100),
    targetId: optionalText(star.targetId),
    targetName: optionalText(star.targetName),
    note: textOf(star.note),
    opened: star.opened === true,
    cover: { theme: optionalText(cover.theme), img: optionalText(cover.img) },
    results: star.results ? listOf(star.results, resultOf) : undefined,
  }
}

/** Rebuilds the card of a message that has only its text. Undefined unless the text begins like a card. */
export function starFromText(text: string, targetId: string, targetName: string): StarCard | undefined {
  if (!isStarCardText(text)) return
  // The prefix decides both kind and state, since a transfer needs no opening. Text that begins
  // with it gives an opened transfer; other card text gives an unopened red packet.
  const isTransfer = text.startsWith('⭐ 摘星转账')
  const { amount, note } = readStarText(text)
  const kind = isTransfer ? 'transfer' : 'redpacket'
  return { kind, amount, targetId, targetName: targetName || '角色', note, opened: isTransfer, cover: {} }
}

/**
 * The role is checked too, so an agent's message that merely reads like a gift isn't taken for
 * one.
 */
export const isGiftMessage = ({ role, content }: { role: string; content: string }) =>
  role === 'user' && isGiftCardText(content)

/** The text of a message in the history of a request, where a card has to read as a sentence. */
export function historyText(
  { content, star }: { content: string; star?: StarCard },
  userName: string,
): string {
  if (!star) return content
  const user = userName || '用户'
  // With the name "Lin", amount 20 and no note, this gives "Lin给你转了一笔 ⭐20 星币"; the bracketed part
  // appears only with a note.
  if (star.kind === 'transfer')
    return `${user}给你转了一笔 ⭐${star.amount} 星币${star.note ? `（附言:${star.note}）` : ''}`
  return `${user}发了一个红包（⭐${star.amount} 星币），${star.opened ? '你已领取了全部金额' : '还没拆'}`
}

/** Tells the agent how to answer a card; it never shows in the chat. */
export function starInstruction({ kind, amount, note }: StarCard, userName: string): string {
  const user = userName || '我'
  const notePart = note ? `，附言「${note}」` : ''
  if (kind === 'transfer')
    return `是${user}刚给你转了一笔 ⭐${amount} 星币${notePart}。按你的性格自然回应（真诚道谢或傲娇调侃都可以），简短一两句。`
  // The card's opened flag isn't consulted here, unlike in historyText: the agent is told outright
  // that it has taken the full amount.
  return `是${user}刚给你发了一个红包（⭐${amount} 星币）${notePart}。红包是单对单给你的，你已经领取收下了全部 ${amount} 星币。按你的性格自然地回应（开心道谢、傲娇炫耀都可以），可以说"我领到了 ${amount} 星币"，但不要说"我没领/还没拆/不知道"这种话，简短一两句即可。`
}

export function giftInstruction(sent: GiftSent, userName: string): string {
  const user = userName || '我'
  if (sent.kind === 'takeout')
    return `是${user}刚刚给你点了外卖。按你的性格自然回应（期待、开心、感谢都可以），简短一两句。`
  // A missing emoji becomes 🎁, and a quantity that is missing or 0 becomes 1, so "玫瑰" alone reads
  // "🎁玫瑰×1".
  return `是${user}刚刚送了你礼物（${sent.emoji || '🎁'}${sent.name}×${sent.qty || 1}）。按你的性格自然回应（开心、道谢、傲娇都可以），简短一两句。`
}
