/*
 * Loads the goods of one receiver's shop and carries out payments for either tab. Loading reads
 * the wallet first, then the names, then the gift shop or the menu, whichever the tab asks for;
 * the result lands in refs that the gift and takeout choices watch. A payment goes through the
 * shop client, may stop to ask for consent to an exchange, and comes back as a reply or as words
 * to show. The tab is read once at setup, so a panel can't change from gifts to takeout later.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import { type Fields, numberOf, textOf } from '../../../../contract/fields.ts'
import { giftShopOf, takeoutMenuOf } from '../../../../contract/money/coins.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { namesIn, walletClient } from '../../../profile/wallet/walletClient.ts'
import { askConfirm } from '../../../shell/notices/notices.ts'
import { MAYBE_PAID } from '../../../shell/requests/openRequests.ts'
import { failureText } from '../../../shell/requests/replies.ts'
import { reloadCredits } from '../../../shell/stores/userStore.ts'
import { isPaying } from '../useGiving.ts'
import { shopClient } from './shopClient.ts'

const REREAD_EMPTY_MS = 900
const REREAD_FAILED_MS = 700

/**
 * Turns a refusal into an exception, so that load shows it as loadError and the goods held so far
 * are not replaced.
 */
function accepted(reply: Fields, fallback: string): Fields {
  if (!reply.success) throw new Error(textOf(reply.error) || fallback)
  return reply
}

/** What the gift shop and the takeout menu share: the receiver, the balance, loading and paying. */
export function useShopPanel(props: { tab: string; target: string; targetName: string }) {
  const isTakeout = props.tab === 'takeout'
  const isLoading = ref(true)
  const loadError = ref('')
  /** Undefined when the wallet couldn't be read and no earlier balance is known. */
  const balance = ref<number | undefined>(0)
  const names = shallowRef(new Map<string, string>())
  const giftShop = shallowRef(giftShopOf({}))
  const menu = shallowRef(takeoutMenuOf({}))
  const reread = useTimeout()
  /** Once given, the user's consent to exchange credits holds for the rest of this visit. */
  let mayExchange = false
  // Tells the initial 0 apart from a balance that was really read. After a failed read only a
  // known balance stays on show.
  let isBalanceKnown = false

  const receiverName = computed(() =>
    props.targetName.trim() ? props.targetName : (names.value.get(props.target) ?? props.target),
  )

  function showBalance(coins: number) {
    balance.value = coins
    isBalanceKnown = true
  }

  async function readBalance(isFollowUp = false) {
    const reply = await shopClient.wallet().catch(() => undefined)
    if (reply?.success) showBalance(numberOf(reply.balance_coin))
    else if (!isBalanceKnown) balance.value = undefined
    // One call leads to two reads at most: a balance of 0 is read again after 900 ms, a failed
    // read after 700 ms, and the follow-up ends here whatever it finds.
    if (isFollowUp || (reply?.success && balance.value !== 0)) return
    reread.start(reply?.success ? REREAD_EMPTY_MS : REREAD_FAILED_MS, () => readBalance(true))
  }

  async function loadGoods() {
    const { target } = props
    if (!target || target === 'private') throw new Error('无法识别送礼/点外卖对象，请从聊天页进入后再试')
    if (isTakeout) {
      menu.value = takeoutMenuOf(accepted(await shopClient.menu(target), '加载外卖菜单失败'))
      return
    }
    giftShop.value = giftShopOf(accepted(await shopClient.giftShop(target), '加载礼物店失败'))
    // A 0 in the shop's own wallet field is ignored, so it can't overwrite a balance read from the
    // wallet.
    if (giftShop.value.wallet.balance_coin > 0) showBalance(giftShop.value.wallet.balance_coin)
  }

  async function load() {
    isLoading.value = true
    loadError.value = ''
    await readBalance()
    const [agents, others] = await Promise.all([
      namesIn(walletClient.agents(), 'id'),
      namesIn(walletClient.characters(), 'agent_id'),
    ])
    // Later entries win in a Map, so an id found in both lists gets its name from the agents.
    names.value = new Map([...others, ...agents])
    await loadGoods().catch((failure) => {
      loadError.value = failureText(failure, '加载失败')
    })
    isLoading.value = false
  }

  async function request(body: Fields): Promise<Fields> {
    const post = isTakeout ? shopClient.order : shopClient.sendGift
    const reply = await post({ ...body, agent_id: props.target }, mayExchange)
    // Success and ordinary refusals both end here; only a refusal that asks for an exchange goes
    // on to the question.
    if (reply.success || !reply.require_convert) return reply
    mayExchange = await askConfirm(
      `星币不足，需用 ${numberOf(reply.need_credits)} 积分兑换 ${numberOf(reply.need_coin)} 星币来完成这笔${isTakeout ? '外卖' : '送礼'}，确认兑换吗？`,
      { icon: '⭐', title: '积分兑换星币' },
    )
    // With consent the same body is sent once more, now marked as confirmed by shopClient. Without
    // it the refusal is returned and pay reports it as an error.
    return mayExchange ? request(body) : reply
  }

  /** Places the purchase, asking before credits are exchanged. Answers the last reply, or words for its failure. */
  async function pay(body: Fields, failed: string): Promise<{ reply: Fields } | { error: string }> {
    isPaying.value = true
    try {
      const reply = await request(body)
      // A refused gift may still update the balance, a refused takeout order doesn't.
      if ('balance_coin' in reply && (reply.success || !isTakeout)) showBalance(numberOf(reply.balance_coin))
      if (!reply.success) return { error: textOf(reply.error) || failed }
      void reloadCredits() // Some may have been exchanged
      return { reply }
    } catch (failure) {
      // Here no usable answer came back, so the purchase may have gone through; the text says so
      // instead of calling it a plain failure.
      return { error: `${failed}：${failureText(failure, '网络错误')}，${MAYBE_PAID}` }
    } finally {
      // Runs after refusals and exceptions too; otherwise the guards in the gift and takeout
      // choices would block every later purchase.
      isPaying.value = false
    }
  }

  onMounted(load)
  return {
    isTakeout,
    receiver: props.target,
    isLoading,
    loadError,
    balance,
    receiverName,
    giftShop,
    menu,
    isPaying,
    load,
    readBalance,
    pay,
  }
}

export type ShopPanel = ReturnType<typeof useShopPanel>
