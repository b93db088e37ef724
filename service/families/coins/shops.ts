/*
 * Serves the gift shop and the takeout menu and takes orders from both. What a character's shop
 * offers is worked out afresh for each request, and sending a gift looks it up in that same offer,
 * so prices come from the catalogue and not from the client. Both order routes settle receiver,
 * goods and value first, then pay and deliver in one pay.once callback. The steps from giving rely
 * on that, as they run inside their caller's transaction.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { GiftShop } from '../../../contract/money/coins.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import { birthdayGift, DELIVERY_MINUTES, dishes, gifts, shops } from '../../seeds/catalogue.ts'
import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { presents } from '../../store/chats/presents.ts'
import { localDay } from '../../store/localTime.ts'
import { starWallets } from '../../store/money/starWallets.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { giving, withNote } from './giving.ts'
import { occasionOn, weekStart, wishesOf } from './occasions.ts'

const quantity = (most: number) => v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(most))
/**
 * Without confirm, an order that lacks coins but could be covered by credits is answered with
 * require_convert, and nothing is exchanged. With confirm set to true, the missing coins are
 * bought with credits.
 */
const purchase = { agent_id: v.string(), confirm: v.optional(v.boolean(), false) }

const GiftOrder = v.object({
  ...purchase,
  gift_id: v.string(),
  qty: v.optional(quantity(9), 1),
  note: v.optional(textUpTo(40), ''),
})
const TakeoutOrder = v.object({
  ...purchase,
  mode: v.literal('takeout'),
  items: v.pipe(
    v.array(v.object({ id: v.string(), qty: quantity(100_000) })),
    v.minLength(1),
    v.maxLength(100),
  ),
})

/** The gift shop and the takeout menu. Paths are below /api. */
export function coinShops(service: Service) {
  const { store, now } = service
  const wallets = store.use(starWallets)
  const pay = paidWork(service)
  const give = giving(service)
  const lives = lifeKeeper(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  function shopFor({ id, account, key }: StoredCharacter): GiftShop {
    const today = new Date(now())
    const birthday = lives.open(account, key)?.life.birthday
    // getMonth counts from 0, hence the + 1. Without a life or a birthday the first comparison is
    // false, so birthday.day is not reached.
    const isBirthday = birthday?.month === today.getMonth() + 1 && birthday.day === today.getDate()
    const occasion = occasionOn(localDay(now()))
    const week = weekStart(now())
    // A wish that was given since Monday drops out of wish_ids, so the same gift sent again this
    // week no longer counts double as a wish.
    const granted = store.use(presents).giftIdsSince(id, week)
    return {
      gifts,
      festival_gifts: occasion?.gifts ?? [],
      festival_name: occasion?.name ?? '',
      birthday_gift: isBirthday ? birthdayGift : null,
      wish_ids: wishesOf(id, week).filter((wish) => !granted.includes(wish)),
      wallet: { balance_coin: wallets.balance(account) },
    }
  }

  routes.get('/gift/shop', loggedIn, (c) =>
    c.json({ success: true, ...shopFor(give.receiver(c.get('account'), c.req.query('agent_id') ?? '')) }),
  )

  routes.post('/gift/send', loggedIn, async (c) => {
    const account = c.get('account')
    const { agent_id, gift_id, qty, note, confirm } = await checkedBody(c, GiftOrder)
    const receiver = give.receiver(account, agent_id)
    const shop = shopFor(receiver)
    // The birthday gift is null on other days, which is why the search uses one?.id.
    const gift = [...shop.gifts, ...shop.festival_gifts, shop.birthday_gift].find(
      (one) => one?.id === gift_id,
    )
    if (!gift) throw new Refusal(404, '这件礼物已经下架了')
    // The shop was read before the delivery, which stores the gift's id. Read afterwards, the wish
    // would already count as granted.
    const isWish = shop.wish_ids.includes(gift.id)
    const what = `${gift.name}×${qty}`
    const value = gift.price * qty

    return pay.once(c, () => {
      const label = { type: 'gift', note: withNote(`送给${receiver.name}：${what}`, note) }
      // A refusal is returned as an ordinary reply, before anything is delivered.
      const refusal = give.payForPurchase(account, value, label, confirm)
      if (refusal) return refusal
      // The value sets the closeness gained: 2 gifts at 300 coins make 600, which gives 6, or 12
      // when special. From 1000 coins a special gift reaches the limit of 20.
      give.deliver(receiver, {
        title: '收到你的礼物',
        what: isWish ? `正想要的${what}` : what,
        note,
        value,
        giftId: gift.id,
        isSpecial: isWish || gift === birthdayGift,
      })
      // The character's own words follow in the chat, as its reply to the card
      const reaction = `${receiver.name}收下了${gift.name}${isWish ? '，这正是 ta 想要的' : ''}`
      return { success: true, balance_coin: wallets.balance(account), reaction }
    })
  })

  routes.get('/shop/menu', loggedIn, (c) =>
    c.json({ success: true, shops, items: dishes, takeout_display_min: DELIVERY_MINUTES }),
  )

  routes.post('/shop/order', loggedIn, async (c) => {
    const account = c.get('account')
    const { agent_id, items, confirm } = await checkedBody(c, TakeoutOrder)
    const receiver = give.receiver(account, agent_id)
    // An unknown dish throws here, before the payment, so an order is taken whole or not at all.
    // The same dish on two lines stays two lines, and both are added to the sum.
    const lines = items.map(({ id, qty }) => {
      const dish = dishes.find((one) => one.id === id)
      if (!dish) throw new Refusal(404, '有菜品已经下架了')
      return { text: `${dish.name}×${qty}`, price: dish.price * qty }
    })
    const what = lines.map(({ text }) => text).join('、')
    const value = lines.reduce((sum, { price }) => sum + price, 0)

    return pay.once(c, () => {
      const label = { type: 'takeout', note: `给${receiver.name}点的${what}` }
      const refusal = give.payForPurchase(account, value, label, confirm)
      if (refusal) return refusal
      // Without a giftId or isSpecial, takeout fulfils no wish and doesn't count double. The
      // present is recorded at once; this step doesn't wait for DELIVERY_MINUTES.
      give.deliver(receiver, { title: '你点的外卖到了', what: `外卖：${what}`, value })
      return { success: true, balance_coin: wallets.balance(account) }
    })
  })
  return routes
}
