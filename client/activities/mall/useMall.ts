/*
 * Loads the mall's goods and exchanges one item at a time. `chosen` holds the item being
 * confirmed; a success clears it and leads either to the card dialog, through `cards.received`, or
 * to a toast. Each purchase is sent under a purpose made of the item's type and id, and the
 * purposes of cards are closed once a bag with cards in it has been read.
 */
import { shallowRef, watch } from 'vue'
import { goodsOf, type MallGoods } from '../../../contract/chat/chatCards.ts'
import { listOf } from '../../../contract/fields.ts'
import { useLoad } from '../../kit/useLoad.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { buys, MAYBE_PAID, openRequests } from '../../shell/requests/openRequests.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { accepted, cloud, post, readSuccess } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'
import type { ChatCards } from './useChatCards.ts'

/** Each item of its own: buying another one meanwhile must not make a lost purchase forgotten, and paid again. */
const purposeOf = ({ type, id }: MallGoods) => `${type === 'chatcard' ? 'exchange' : 'mall-coins'}_${id}`

async function readGoods() {
  const reply = await readSuccess(cloud('/api/activities/exchange-goods'), '获取商品失败:')
  return listOf(reply?.items, goodsOf)
}

export function useMall(
  cards: ChatCards,
  loadBalance: () => Promise<void>,
  loadCardSignin: () => Promise<void>,
) {
  const { data: goods, isLoading, load } = useLoad(readGoods, [])
  /** The item that the confirmation asks about. */
  const chosen = shallowRef<MallGoods>()
  const { run, isBusy } = useInFlight()

  // The goods are awaited first; the other three refresh in the background and don't delay the
  // caller.
  async function loadMallGoods() {
    await load()
    void loadBalance()
    void cards.loadChatCardStatus()
    void loadCardSignin()
  }

  // Who sees the bought card and buys again wants another
  watch(cards.bag, ({ cards: seen }) => {
    // An empty bag proves nothing, since `openCardBag` also sets one when its read fails.
    if (seen.length === 0) return
    for (const item of goods.value) if (item.type === 'chatcard') openRequests.close(purposeOf(item))
  })

  const exchangeGoods = () =>
    run(async () => {
      if (!chosen.value) return
      // Taken out now because `chosen` is cleared before the success texts are built from these
      // values.
      const { id, type, name, usage_days } = chosen.value
      // `accepted` makes its toast from the rejection, so the `MAYBE_PAID` note has to travel in
      // the error's own message.
      const sent = post(buys(purposeOf(chosen.value)), cloud('/api/activities/exchange'), {
        goods_id: id,
        count: 1,
      }).catch((failure) => {
        throw new Error(`${failureText(failure, '网络错误')}，${MAYBE_PAID}`)
      })
      if (!(await accepted(sent, '兑换失败'))) return void loadBalance() // A time-out can follow the charge
      chosen.value = undefined
      if (type === 'chatcard') {
        cards.received.value = {
          form: 'exchange',
          name: name || '畅聊卡',
          hint: usage_days ? `免 ${usage_days} 天` : '',
        }
        // The dialog takes over from here; `closeSuccess` does the reloading when it is closed.
        return
      }
      showToast(`🎉 兑换成功：${name}！`, 'success')
      void loadMallGoods()
      void loadBalance()
    })

  function closeSuccess({ opensBag }: { opensBag: boolean }) {
    cards.received.value = undefined
    if (opensBag) void cards.openCardBag()
    void loadMallGoods()
    void cards.loadChatCardStatus()
  }

  return { goods, isLoading, chosen, isExchanging: isBusy, loadMallGoods, exchangeGoods, closeSuccess }
}
