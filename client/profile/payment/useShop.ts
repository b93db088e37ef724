/*
 * Holds the state of a credit shop: the account, its orders, the chosen amount and the outcome of
 * the last action. The amount comes from a preset or from typed text, and `pay` turns it into a
 * pack that goes through the phone's bridge where there is one and through a web page otherwise.
 * Choosing, paying and refreshing clear the last outcome, so an old message or blocked address
 * doesn't stay beside a new choice.
 */
import { computed, onMounted, reactive, ref, shallowRef } from 'vue'
import { textOf } from '../../../contract/fields.ts'
import { failedLoads } from '../../kit/failedLoads.ts'
import { reloadCredits } from '../../shell/stores/userStore.ts'
import { creditsRequest, fetchLoginStatus, loadQuietly, REFRESH_FAILED } from '../creditsRequest.ts'
import { type AlipayOrder, ordersOf } from './orders.ts'
import { amountError, creditsFor, type RechargePack } from './packs.ts'
import { openPayWindow } from './payAddress.ts'
import { createWebOrder } from './payWithPack.ts'
import { hasAlipayWap, startWapPayment } from './wapPayment.ts'

export function useShop() {
  const account = reactive({ isLoading: true, isLoggedIn: false, name: '', balance: 0 })
  // The list is replaced as a whole, so the single orders needn't be reactive.
  const orders = shallowRef<AlipayOrder[]>([])
  const entry = reactive({ isCustom: false, preset: 1, text: '', isTouched: false })
  const isCreating = ref(false)
  const isRefreshing = ref(false)
  const message = ref('')
  const blockedAddress = ref('')

  // Text that can't be paid becomes 0, and that alone keeps `canPay` false.
  const customAmount = computed(() => (amountError(entry.text) ? 0 : Number(entry.text)))
  const amount = computed(() => (entry.isCustom ? customAmount.value : entry.preset))
  const canPay = computed(() => account.isLoggedIn && amount.value > 0 && !isCreating.value)

  async function load() {
    const [balance, reply] = await Promise.all([reloadCredits(), loadQuietly('/api/afdian/alipay-orders')])
    account.balance = balance
    // A reply without orders leaves the list as it was.
    if (reply.orders) orders.value = ordersOf(reply.orders)
  }

  onMounted(async () => {
    const status = await fetchLoginStatus()
    account.isLoggedIn = status.logged_in
    account.name = status.username
    // The loading state lasts until the balance is in, so the initial 0 isn't taken for a real
    // balance.
    if (account.isLoggedIn) await load()
    account.isLoading = false
  })

  /** Each payment method returns the message to show. */
  async function payByWap(pack: RechargePack) {
    // `load` runs again once the poll sees the payment, so balance and orders follow without a tap
    // on refresh.
    const { launched } = await startWapPayment({ api: creditsRequest, pkg: pack, onPaid: load })
    return launched ? '' : '❌ 创建订单失败，请稍后重试'
  }

  async function payByWeb(pack: RechargePack) {
    const order = await createWebOrder(pack, creditsRequest)
    // No order at all means that no reply came; an order without an address is a refusal, which
    // may bring its own words.
    if (!order) return '❌ 网络错误，请稍后再试'
    if (!order.address) return `❌ ${textOf(order.reply.error || order.reply.message) || '创建订单失败'}`
    if (!openPayWindow(order.address)) blockedAddress.value = order.address
    return '请在支付宝页面完成付款，回来后点刷新积分'
  }

  function clearOutcome() {
    message.value = ''
    blockedAddress.value = ''
  }

  async function pay() {
    if (!canPay.value) return
    // The pack is fixed here, so a change of the entry while the order is being made doesn't alter
    // it.
    const pack = {
      amount: amount.value,
      credits: creditsFor(amount.value),
      plan_name: `充值 ${amount.value} 元`,
    }
    // Turns `canPay` false, so a second tap meanwhile makes no second order.
    isCreating.value = true
    clearOutcome()
    message.value = await (hasAlipayWap() ? payByWap(pack) : payByWeb(pack))
    isCreating.value = false
  }

  async function refresh() {
    isRefreshing.value = true
    clearOutcome()
    await load()
    // `reloadCredits` answers the old balance when the read fails
    message.value = failedLoads.has('/api/user/credits') ? `❌ ${REFRESH_FAILED}` : '✅ 已刷新积分'
    isRefreshing.value = false
  }

  function choosePreset(preset: number) {
    Object.assign(entry, { isCustom: false, preset })
    clearOutcome()
  }

  function chooseQuick(quick: number) {
    // Leaves `isCustom` alone: the text counts only while custom entry is chosen.
    Object.assign(entry, { text: String(quick), isTouched: true })
    clearOutcome()
  }

  return {
    account,
    orders,
    entry,
    customAmount,
    amount,
    canPay,
    isCreating,
    isRefreshing,
    message,
    blockedAddress,
    pay,
    refresh,
    choosePreset,
    chooseQuick,
  }
}

export type Shop = ReturnType<typeof useShop>
