import { fieldsOf, numberOf, textOf } from '../../../contract/fields.ts'

export interface PrivateStar {
  kind: 'transfer' | 'redpacket'
  amount: number
  targetId: string
  targetName: string
  note: string
  opened: boolean
  cover: { theme?: string; img?: string }
}

export function starOf(value: unknown): PrivateStar | undefined {
  const star = fieldsOf(value)
  if (!star) return
  return {
    ...star,
    kind: star.kind === 'transfer' ? 'transfer' : 'redpacket',
    amount: numberOf(star.amount, 100),
    targetId: textOf(star.targetId),
    targetName: textOf(star.targetName),
    note: textOf(star.note),
    opened: star.opened === true,
    cover: fieldsOf(star.cover) ?? {},
  }
}

/** The card of a message that has lost it. Only a text that begins as a card is one. */
export function starFromText(text: string, target: { id: string; name: string }): PrivateStar | undefined {
  const form = /^(?:⭐ (摘星转账)|[✨⭐] 撒星红包)/.exec(text)
  if (!form) return
  const [head = '', ...note] = text.split('：')
  return {
    kind: form[1] ? 'transfer' : 'redpacket',
    amount: Number(/(?<![\d.])(\d+(?:\.\d+)?)\s*星币/.exec(head)?.[1] ?? 100),
    targetId: target.id || 'private',
    targetName: target.name || '角色',
    note: note.join('：'),
    opened: Boolean(form[1]),
    cover: {},
  }
}

/** The text of a message in the history of a request, where a card has to read as a sentence. */
export function historyText({ content, star }: { content: string; star?: PrivateStar }, userName: string): string {
  if (!star) return content
  const user = userName || '用户'
  if (star.kind === 'transfer') return `${user}给你转了一笔 ⭐${star.amount} 星币${star.note ? `（附言:${star.note}）` : ''}`
  return `${user}发了一个红包（⭐${star.amount} 星币），${star.opened ? '你已领取了全部金额' : '还没拆'}`
}
