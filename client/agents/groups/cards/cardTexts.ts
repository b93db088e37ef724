// What a card says, and the hidden prompts that make the members answer it.
import { readStarText, type StarSent } from '../../../conversation/chatkit/coins/starCard.ts'
import type { GroupMessage } from '../groupRecord.ts'

/**
 * Needs the amount and the bracketed count together: "⭐50 星币（5 个）" gives "50" and "5", while a
 * text with the amount alone doesn't match at all.
 */
const packetFigures = /⭐(\d+)\s*星币（(\d+)\s*个）/

/**
 * The pattern is looser than `packetFigures`, so it also reads a card without a count. Because of
 * `||`, a stored amount of 0 falls through to the text, and 100 is the last resort.
 */
export const amountOf = ({ rp, text }: GroupMessage) =>
  rp?.amount || Number(/⭐(\d+)\s*星币/.exec(text)?.[1] ?? 100)

export function packetLineOf({ rp, text }: GroupMessage) {
  if (rp?.opened) return '已拆开，看看谁抢到了'
  const [, amount, count] = packetFigures.exec(text) ?? []
  return amount ? `⭐${amount} · ${count}个 · 点击拆开` : '点击拆开'
}

/** The payload of a card that is known by its text alone. */
export function packetFromText(text: string, members: string[]) {
  // A text that doesn't match leaves an empty list, so both defaults apply and the packet holds
  // 100 coins in 1 share.
  const [, amount = 100, count = 1] = packetFigures.exec(text) ?? []
  return { amount: Number(amount), count: Number(count), members: [...members], opened: false }
}

export const transferFromText = (text: string, targetId: string) => ({
  amount: readStarText(text).amount,
  targetId,
  opened: false,
})

/**
 * A blank note adds nothing, so the prompt never carries empty quotation marks.
 */
const notePart = (note: string) => (note.trim() ? `，附言「${note.trim()}」` : '')

export const redPacketPrompt = (owner: string, { amount, count, note }: StarSent) =>
  `是${owner}（你的群主）刚发了一个群红包（共 ${amount} 星币，${count} 个）${notePart(note)}。红包还没拆，谁抢到多少还不知道。大家按各自性格自然地回应（有人开心起哄、有人淡定、有人好奇谁手气好，但不要说"我抢到了多少"这种话——还没拆呢，不要互相抢话，每人简短一两句即可）。`

export const transferPrompt = (owner: string, target: string, { amount, note }: StarSent) =>
  `是${owner}（你的群主）刚给 ${target} 转了一笔 ⭐${amount} 星币${notePart(note)}。大家按各自性格自然地回应：收到转账的角色向${owner}开心地道谢（按自己的性格，比如真诚感谢或傲娇调侃都可以），其他角色或羡慕或调侃或无所谓。不要互相抢话，每人简短一两句即可。`

export function giftPrompt(owner: string, target: string, kind: 'gift' | 'takeout') {
  const action = kind === 'gift' ? `送了一份礼物给 ${target}` : `给 ${target} 点了外卖`
  return `是${owner}（你的群主）刚${action}。大家按各自性格自然地回应（被送的人开心道谢/意外，其他人或羡慕或起哄或调侃，不要互相抢话，每人简短一两句即可）。`
}
