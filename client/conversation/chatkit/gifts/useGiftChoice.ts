/*
 * Holds what the user picks in the gift shop, from the tiles on offer to the paid gift. The
 * sections and the price hint are derived from the shop that the panel has loaded, while the
 * selected gift, its quantity and its note live here. Sending hands them to the panel's payment
 * and, once that is accepted, passes the finished card to the caller. When a newly loaded shop
 * contains the gift of a purchase whose answer was lost, that choice is put back so that it can be
 * sent again.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { numberOf, textOf } from '../../../../contract/fields.ts'
import type { Gift, GiftShop } from '../../../../contract/money/coins.ts'
import { clamp } from '../../../kit/numbers.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { LOST_PURCHASE } from '../../../shell/requests/openRequests.ts'
import { type GiftSent, giftSent } from './giftCard.ts'
import { shopClient } from './shopClient.ts'
import type { ShopPanel } from './useShopPanel.ts'

const MOST_PIECES = 9

function sectionsOf({ gifts, wish_ids, birthday_gift, festival_gifts, festival_name }: GiftShop) {
  const section = (glyph: string, title: string, tiles: Gift[], aside = `${tiles.length} 件`) => ({
    glyph,
    title,
    tiles,
    aside,
  })
  const special = [
    section(
      '🎯',
      'ta 想要的',
      gifts.filter(({ id }) => wish_ids.includes(id)),
    ),
    section('🎂', '生日限定', birthday_gift ? [birthday_gift] : [], '只为今天'),
    section('🎉', `${festival_name || '节日'}限定`, festival_gifts),
  ]
  // Special sections without tiles vanish, but the full list stays even when it is empty.
  return [...special.filter(({ tiles }) => tiles.length > 0), section('🎁', '全部礼物', gifts)]
}

function priceHintOf(gifts: Gift[]) {
  // Gifts priced 0 or less don't count: prices 0, 20 and 5 give "✦ 5 起". The check below also
  // keeps Math.min from answering Infinity for an empty list.
  const prices = gifts.map(({ price }) => price).filter((price) => price > 0)
  return prices.length > 0 ? `✦ ${Math.min(...prices)} 起` : '一份心意'
}

export function useGiftChoice(panel: ShopPanel, onSent: (sent: GiftSent) => void) {
  const selected = shallowRef<Gift>()
  const quantity = ref(1)
  const note = ref('')

  watch(panel.giftShop, ({ gifts, festival_gifts, birthday_gift }) => {
    const lost = shopClient.lostGift(panel.receiver)
    const gift = [...gifts, ...festival_gifts, birthday_gift].find((one) => one?.id === lost.gift_id)
    if (!gift) return
    selected.value = gift
    // Quantity and note must come back as they were sent: shopClient recognises the lost purchase
    // only by an identical body.
    quantity.value = numberOf(lost.qty, 1)
    note.value = textOf(lost.note)
    showToast(LOST_PURCHASE, 'info')
  })

  function toggle(gift: Gift) {
    // A second tap on the same gift clears the choice. Either way quantity and note start afresh,
    // so a note never moves on to another gift.
    selected.value = selected.value?.id === gift.id ? undefined : gift
    quantity.value = 1
    note.value = ''
  }

  function step(by: number) {
    quantity.value = clamp(quantity.value + by, 1, MOST_PIECES)
  }

  async function send() {
    if (!selected.value || panel.isPaying.value) return
    // The card shows what was paid for, whatever is tapped meanwhile
    const gift = { ...selected.value, qty: quantity.value }
    // Kept for the same reason as the gift: the field may change before the payment is answered.
    const typed = note.value
    const outcome = await panel.pay({ gift_id: gift.id, qty: gift.qty, note: typed }, '送礼失败')
    if ('error' in outcome) showToast(outcome.error, 'error')
    else onSent(giftSent(gift, typed, panel.receiverName.value, textOf(outcome.reply.reaction)))
  }

  return {
    sections: computed(() => sectionsOf(panel.giftShop.value)),
    priceHint: computed(() => priceHintOf(panel.giftShop.value.gifts)),
    selected,
    quantity,
    note,
    toggle,
    step,
    send,
  }
}

export type GiftChoice = ReturnType<typeof useGiftChoice>
