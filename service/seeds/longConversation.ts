import type { Service } from '../service.ts'
import { messages } from '../store/chats/messages.ts'
import { MINUTE_MS } from '../time.ts'

const said = [
  '今天的雨下了一整天，路口的灯看起来都软了。',
  '嗯。',
  '刚才路过那家店，门口换了一盆新的花，颜色有点像你上次说的那种橘。',
  '哈哈哈哈哈哈',
  '你说得对，我后来想了想，确实不用那么着急。先把手上这一件做完，剩下的明天再看。',
  '吃饭了吗？',
  '窗外有人在练琴，同一句弹了很多遍。\n快对了。',
  '[表情：微笑]',
  '那就这么定了，周六下午，老地方见。记得带上那本书，我想再看一眼最后那一页。',
  '晚安。',
]

const cards = [
  '🎁 送出了 🌹玫瑰×3：今天也辛苦了',
  '✨ 撒星红包 500 星币：开开心心',
  '🍜 给你点了外卖：🧋珍珠奶茶×1、🍰草莓蛋糕×2',
]
/** Even, so that a card is always the user's message. */
const CARD_EVERY = 14

/** A conversation of years, for measurements: so many messages, one a minute, up to a week ago. */
export function tellLongConversation({ store, now }: Service, skill: number, count: number) {
  const history = store.use(messages)
  const begin = now() - (count + 7 * 24 * 60) * MINUTE_MS
  for (let place = 0; place < count; place++) {
    const card = place % CARD_EVERY === 0 ? cards[place % cards.length] : undefined
    const text = card ?? said[(place * 7) % said.length] ?? ''
    history.add(skill, place % 2 ? 'assistant' : 'user', text, {}, begin + place * MINUTE_MS)
  }
}
