/*
 * Lists the first goods of the mall: chat cards made by `card`, and one bag of star coins.
 */
import type { StoredGoods } from '../../store/activities/mallGoods.ts'

type Goods = Omit<StoredGoods, 'id'>

/**
 * Stock is null unless given. A card of three days still gets 30 shelf days; longer ones get 60.
 */
const card = (
  name: string,
  description: string,
  days: number,
  cost: number,
  stock: number | null = null,
): Goods => ({
  type: 'chatcard',
  name,
  emoji: '🎟️',
  description,
  cost,
  stock,
  amount: days,
  shelf_days: days > 3 ? 60 : 30,
})

export const goods: Goods[] = [
  card('畅聊日卡', '留给有很多话想说的一天', 1, 100),
  card('畅聊三日卡', '一个周末，聊个尽兴', 3, 260),
  card('畅聊周卡', '整整七天，不用看余额', 7, 560, 200),
  {
    type: 'star_coins',
    name: '星币小袋',
    emoji: '⭐',
    description: '2200 星币，比直接兑换多一成',
    cost: 20,
    stock: 500,
    amount: 2200,
    shelf_days: 0,
  },
]
