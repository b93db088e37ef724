// The odds of each game add up to 1, and on average it pays back fewer credits than it costs.
import type { SentPrize } from '../../../contract/play/activities.ts'
import type { Activity } from '../../store/activities/activities.ts'

/**
 * Name and amount come from the same number, so the label cannot differ from what is paid.
 */
export const credits = (amount: number, probability: number): SentPrize => ({
  name: `${amount} 积分`,
  type: 'credit',
  amount,
  probability,
})

/**
 * The size of the prize is in `hours`, not in `amount` as for credits.
 */
export const hourCard = (hours: number, probability: number): SentPrize => ({
  name: `${hours}小时畅聊`,
  type: 'chatcard_h',
  hours,
  probability,
  rarity: 'rare',
  icon: '🎟️',
  desc: '已放入畅聊卡背包，启用后聊天免扣积分',
})

/**
 * The credits average 3.51 a spin against a cost of 5: 0.25 + 0.7 + 0.66 + 0.5 + 0.6 + 0.8.
 * Raising one probability means lowering another.
 */
export const wheel: Activity = {
  id: 'lucky-wheel',
  type: 'lottery',
  status: 'published',
  title: '幸运转盘',
  description: '转一下，看看今天的手气。',
  config: { spin_cost: 5, max_spins: 0, guarantee_spins: 20, show_probability: true },
  prizes: [
    {
      name: '徽章·点幸运',
      type: 'badge',
      probability: 0.01,
      rarity: 'epic',
      guarantee: true,
      desc: '已记入你的中奖纪录',
    },
    credits(1, 0.25),
    credits(10, 0.07),
    credits(3, 0.22),
    { ...credits(50, 0.01), rarity: 'rare' },
    { name: '不高兴参与', type: 'none', probability: 0.25 },
    credits(20, 0.03),
    credits(5, 0.16),
  ],
}

/**
 * The order is the layout: nine entries fill three rows of three, and the fifth, the button, sits
 * in the middle without a probability. The other eight add up to 1 and pay 6.14 credits on average
 * against a cost of 10.
 */
export const grid: Activity = {
  id: 'lucky-grid',
  type: 'grid',
  status: 'published',
  title: '好运九宫格',
  description: '灯停在哪一格，哪一格就是你的。',
  config: { cost: 10, max_spins: 100, rows: 3, cols: 3, button_text: '开始' },
  prizes: [
    credits(2, 0.26),
    hourCard(1, 0.05),
    credits(8, 0.2),
    credits(20, 0.08),
    { name: '', type: 'none', is_button: true },
    { name: '谢谢参与', type: 'none', probability: 0.16 },
    {
      name: '1天畅聊',
      type: 'chatcard',
      amount: 1,
      probability: 0.01,
      rarity: 'epic',
      icon: '🎟️',
      desc: '已放入畅聊卡背包',
    },
    credits(5, 0.22),
    { ...credits(66, 0.02), rarity: 'rare' },
  ],
}
