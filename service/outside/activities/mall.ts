/*
 * Sells goods for credits, and lets an account see and activate its chat cards. An exchange looks
 * up the stored goods, charges their cost, takes one from stock and delivers a chat card or an
 * amount for the star wallet. These goods aren't tied to an activity, so no start or end time is
 * checked.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { MallGoods } from '../../../contract/chat/chatCards.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { cardBag } from '../../money/cardBag.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { mallGoods, type StoredGoods } from '../../store/activities/mallGoods.ts'
import { starWallets } from '../../store/money/starWallets.ts'
import type { ActivityEnv } from './books.ts'

/**
 * A client may send `count`, but only 1 is accepted: an exchange is always for one piece.
 */
const Exchange = v.object({ goods_id: v.number(), count: v.optional(v.literal(1)) })
const Activation = v.object({ card_id: v.number() })

/**
 * `amount` means days only for a chat card, so other goods list 0 `usage_days`. A null stock goes
 * out as 0.
 */
const listed = ({ stock, amount, shelf_days, ...goods }: StoredGoods): MallGoods => ({
  ...goods,
  stock: stock ?? 0,
  usage_days: goods.type === 'chatcard' ? amount : 0,
  duration_days: shelf_days,
})

/** The points mall and the bag of chat cards. */
export function mall(service: Service) {
  const shelf = service.store.use(mallGoods)
  const bag = cardBag(service)
  const pay = paidWork(service)

  // For a chat card, `amount` is its days of use and `shelf_days` goes along as `shelfDays`; for
  // other goods, `amount` is what the star wallet gains.
  function deliver(account: number, { type, name, amount, shelf_days }: StoredGoods) {
    if (type === 'chatcard') bag.grant(account, { days: amount, shelfDays: shelf_days, source: 'exchange' })
    else
      service.store
        .use(starWallets)
        .add(account, amount, { type: 'exchange', note: `积分商城：${name}` }, service.now())
  }

  return new Hono<ActivityEnv>()
    .get('/exchange-goods', loggedIn, (c) => c.json({ success: true, items: shelf.inStock().map(listed) }))
    .post('/exchange', loggedIn, async (c) => {
      const goods = shelf.find((await checkedBody(c, Exchange)).goods_id)
      if (!goods) throw new Refusal(404, '没有这件商品')
      // Price and name come from the stored goods; the client chooses only the id.
      return pay.purchase(
        c,
        { price: goods.cost, category: 'other', note: `积分商城：${goods.name}` },
        () => {
          // Finding the goods reserved nothing, and the last piece may have gone since. Taking it
          // inside the purchase, before delivery, settles who gets it.
          if (!shelf.takeOne(goods.id)) throw new Refusal(409, '已经兑完了')
          deliver(c.get('account'), goods)
          return { success: true }
        },
      )
    })
    .get('/chatcard-status', loggedIn, (c) => c.json(bag.status(c.get('account'))))
    .get('/chatcard/my-cards', loggedIn, (c) => c.json({ success: true, cards: bag.list(c.get('account')) }))
    .post('/chatcard/activate', loggedIn, async (c) => {
      const { card_id } = await checkedBody(c, Activation)
      return pay.once(c, () => ({ success: true, ...bag.activate(c.get('account'), card_id) }))
    })
}
