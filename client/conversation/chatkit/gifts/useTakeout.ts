/*
 * Keeps the takeout cart and leads it through shop, review and order. The cart stores quantities
 * only; names, pictures and prices are looked up in the current menu whenever the lines are
 * computed, and the total follows from them. When a menu arrives, an order whose answer was lost
 * is put back into the cart and opened for review. Ordering sends the lines through the panel's
 * payment and hands the card to the caller on success, or shows the error as the message.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { fieldsOf, listOf, numberOf, textOf } from '../../../../contract/fields.ts'
import type { TakeoutShop } from '../../../../contract/money/coins.ts'
import { LOST_PURCHASE } from '../../../shell/requests/openRequests.ts'
import { type CartLine, type GiftSent, takeoutSent, totalOf } from './giftCard.ts'
import { shopClient } from './shopClient.ts'
import type { ShopPanel } from './useShopPanel.ts'

export function useTakeout(
  { menu, isPaying, receiver, receiverName, pay }: ShopPanel,
  onSent: (sent: GiftSent) => void,
) {
  /** Quantities by dish id, in the order in which the dishes were first added. */
  const cart = reactive(new Map<string, number>())
  const openShop = shallowRef<TakeoutShop>()
  const isReviewing = ref(false)
  const message = ref('')

  const shops = computed(() => menu.value.shops.filter(({ mode }) => mode === 'takeout'))
  const dishesOf = (shop: TakeoutShop) => menu.value.items.filter(({ shop_id }) => shop_id === shop.id)

  const lines = computed(() =>
    [...cart].flatMap(([id, qty]): CartLine[] => {
      // A dish that has left the menu or has no positive price gives no line, so it adds nothing
      // to the total and isn't sent with the order.
      const dish = menu.value.items.find((one) => one.id === id)
      if (!dish || dish.price <= 0) return []
      return [{ id, name: dish.name || id, emoji: dish.emoji || '🍽️', img: dish.img, qty, price: dish.price }]
    }),
  )
  const count = computed(() => [...cart.values()].reduce((sum, qty) => sum + qty, 0))
  const total = computed(() => totalOf(lines.value))

  watch(menu, () => {
    // Setting the dishes in their stored order matters, since a repeated order is recognised by
    // its exact JSON.
    for (const { id, qty } of listOf(shopClient.lostOrder(receiver).items, fieldsOf))
      cart.set(textOf(id), numberOf(qty, 1))
    // Also the case when there was no lost order, or when none of its dishes can be bought now.
    if (lines.value.length === 0) return
    isReviewing.value = true
    message.value = LOST_PURCHASE
  })

  function step(id: string, by: number) {
    const qty = (cart.get(id) ?? 0) + by
    // Going from 1 by -1 gives 0 and removes the entry; if the dish is added again, it moves to
    // the end of the cart.
    if (qty > 0) cart.set(id, qty)
    else cart.delete(id)
  }

  function review() {
    if (count.value === 0) return
    message.value = ''
    isReviewing.value = true
  }

  /** False when there is nothing to step back from. */
  function stepBack(): boolean {
    // Closes one level per call: the review first, then the open shop.
    if (isReviewing.value) isReviewing.value = false
    else if (openShop.value) openShop.value = undefined
    else return false
    return true
  }

  async function order() {
    if (isPaying.value || count.value === 0) return
    message.value = ''
    // Names and prices stay behind; the order carries ids and quantities only.
    const items = lines.value.map(({ id, qty }) => ({ id, qty }))
    const outcome = await pay({ mode: 'takeout', items, secret: false }, '下单失败')
    if ('error' in outcome) {
      message.value = outcome.error
      return
    }
    onSent(
      takeoutSent(lines.value, {
        shopName: openShop.value?.name ?? '',
        count: count.value,
        eta: menu.value.takeout_display_min,
        targetName: receiverName.value,
      }),
    )
  }

  return {
    cart,
    shops,
    openShop,
    isReviewing,
    message,
    lines,
    count,
    total,
    dishesOf,
    step,
    review,
    stepBack,
    order,
  }
}

export type Takeout = ReturnType<typeof useTakeout>
