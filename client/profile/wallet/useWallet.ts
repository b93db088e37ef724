/*
 * Keeps the coins, credits and log of the user's wallet and exchanges credits for coins. load
 * reads wallet and credits together and is the gate for everything else: until it has succeeded,
 * objectionTo turns an exchange down. exchange checks the amount and hands it to post, which sends
 * it and then loads again, so that the figures come from the service and a lost answer can be
 * judged by the new balance.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { COINS_PER_CREDIT, isCoinAmount, type StarWalletEntry } from '../../../contract/money/coins.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { openRequests } from '../../shell/requests/openRequests.ts'
import { reloadCredits } from '../../shell/stores/userStore.ts'
import { namesIn, readCredits, readWallet, walletClient } from './walletClient.ts'
import { grouped } from './walletEntries.ts'

/** In floating point, 1.15 × 100 falls just short of 115. */
const ROUNDING_SLACK = 1e-6

export function useWallet() {
  const coins = ref(0)
  const credits = ref(0)
  const entries = shallowRef<StarWalletEntry[]>([])
  const names = shallowRef<[string, string][]>([])
  const isLoaded = ref(false)
  const loadError = ref('')
  const isExchanging = ref(false)
  const message = ref<{ kind: 'ok' | 'err'; text: string }>()
  const latest = useLatest()

  // 12.5 credits allow 1,250 coins. For 1.15 credits the floor would give 114 without the slack.
  const mostCoins = computed(() => Math.floor(credits.value * COINS_PER_CREDIT + ROUNDING_SLACK))

  async function load() {
    const isLatest = latest.begin()
    loadError.value = ''
    // Either failure fails both, so coins and credits come from the same load.
    const replies = await Promise.all([readWallet(), readCredits()]).catch(() => undefined)
    if (!isLatest()) return
    // A failed reload sets this back to false, which blocks exchanges until a load succeeds; the
    // old figures stay in their refs.
    isLoaded.value = Boolean(replies)
    if (!replies) {
      loadError.value = '账本暂时读取失败'
      return
    }
    const [wallet, balance] = replies
    coins.value = wallet.balance_coin
    entries.value = wallet.log
    credits.value = balance
    // Who sees the coins of an exchange in the mall, and buys them there again, wants more
    openRequests.closeSeen('mall-coins', wallet.log.find(({ amount }) => amount > 0)?.time ?? '')
  }

  // Gives the first objection, or undefined when there is none. The limit comes last, so with
  // 1,250 coins available an amount of 1,250 fails as no multiple of 100, and 1,300 fails on the
  // limit.
  function objectionTo(amount: number): string | undefined {
    if (!isLoaded.value) return '账本尚未读取完成'
    if (!Number.isInteger(amount)) return '请输入整数星币'
    if (!isCoinAmount(amount)) return '请输入 100 的倍数（至少 100）'
    if (amount > mostCoins.value) return `积分不足，最多可兑 ⭐${grouped(mostCoins.value)}`
  }

  function fail(text: string) {
    message.value = { kind: 'err', text }
  }

  async function post(amount: number) {
    // Taken before anything is sent, because load overwrites `coins` and the check at the end
    // needs the old balance.
    const before = coins.value
    const succeed = () => {
      message.value = { kind: 'ok', text: `兑换成功，星币 +${grouped(amount)}` }
    }
    let isLost = false
    try {
      // The wallet as shown goes into the request's identity: the same amount on an unchanged
      // wallet is a repeat, on a changed one a new exchange.
      const reply = recordOf(
        await walletClient.exchange(amount, { balance_coin: before, log: entries.value }),
      )
      // A refusal ends here, without reloading the credits or the wallet.
      if (!reply.success) return fail(textOf(reply.error) || '兑换失败')
      coins.value = numberOf(reply.balance_coin) || coins.value
      succeed()
    } catch {
      isLost = true
      fail('网络错误，请稍后重试')
    }
    void reloadCredits()
    // Must be awaited, since the next line compares the fresh balance. With 300 coins before and
    // 100 asked for, a balance of 400 turns the error into a success. If the load fails, `coins`
    // is unchanged and the error stays.
    await load()
    if (isLost && coins.value >= before + amount) succeed() // Only the answer got lost
  }

  async function exchange(amount: number) {
    if (isExchanging.value) return
    const objection = objectionTo(amount)
    if (objection) return fail(objection)
    isExchanging.value = true
    message.value = undefined
    await post(amount)
    isExchanging.value = false
  }

  // The wallet isn't awaited, so the names load beside it. Pairs whose name is just the id are
  // dropped, as they would replace an id with itself.
  onMounted(async () => {
    void load()
    names.value = (await namesIn(walletClient.characters(), 'agent_id')).filter(([id, name]) => id !== name)
  })

  return {
    coins,
    credits,
    entries,
    names,
    isLoaded,
    loadError,
    mostCoins,
    isExchanging,
    message,
    load,
    exchange,
  }
}

export type Wallet = ReturnType<typeof useWallet>
