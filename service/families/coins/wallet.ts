/*
 * Lets a user see the star wallet, exchange credits for coins and send coins to a character or a
 * group. Sending takes the coins from the user at once. For most characters they are then held,
 * and reach the purse when star-receive claims them with a receipt. Changes to the wallet run in
 * pay.once, after the input has been checked.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { isCoinAmount, starSendKinds } from '../../../contract/money/coins.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characters } from '../../store/characters/characters.ts'
import { starWallets } from '../../store/money/starWallets.ts'
import { giving, withNote } from './giving.ts'

const LONGEST_LOG = 500
const MOST_COINS = 10_000_000

const Exchange = v.object({ amount_coin: v.number() })
/**
 * The amount is the total and is spent once, whatever the count: 500 coins in 5 packets cost 500.
 * The count appears just in the log's text for a group.
 */
const Send = v.object({
  agent_id: textUpTo(200),
  kind: v.picklist(starSendKinds),
  amount_coin: v.number(),
  note: v.optional(textUpTo(50), ''),
  count: v.optional(v.pipe(v.number(), v.integer(), v.minValue(1)), 1),
})
/**
 * Looser than checkAmount: any whole amount from 1 passes here, and wallets.claim decides whether
 * it is covered.
 */
const Receipt = v.object({
  amount_coin: v.pipe(v.number(), v.integer(), v.minValue(1)),
  biz_key: v.pipe(v.string(), v.minLength(1), v.maxLength(300)),
})

/**
 * The schemas accept any number, so the routes must call this before they move coins.
 */
function checkAmount(coins: number) {
  if (coins > MOST_COINS) throw new Refusal(400, `一次最多 ${MOST_COINS} 星币`)
  if (!isCoinAmount(coins)) throw new Refusal(400, '金额至少 100 星币（100 的倍数）')
}

/** The star-coin wallet: its log, the exchange, transfers and red packets, and their receipts. Paths are below /api. */
export function starWallet(service: Service) {
  const { store, now } = service
  const wallets = store.use(starWallets)
  const pay = paidWork(service)
  const give = giving(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  // Reads the balance when called, so it must come after the change that it reports.
  const done = (account: number) => ({ success: true, balance_coin: wallets.balance(account) })

  routes.get('/user/star-wallet', loggedIn, (c) =>
    c.json({ ...done(c.get('account')), log: wallets.log(c.get('account'), LONGEST_LOG) }),
  )

  routes.post('/user/star-exchange', loggedIn, async (c) => {
    const account = c.get('account')
    const { amount_coin } = await checkedBody(c, Exchange)
    checkAmount(amount_coin)
    return pay.once(c, () =>
      give.exchange(account, amount_coin) ? done(account) : { success: false, error: TOO_FEW_CREDITS },
    )
  })

  routes.post('/user/star-send', loggedIn, async (c) => {
    const account = c.get('account')
    const { agent_id, kind, amount_coin, note, count } = await checkedBody(c, Send)
    checkAmount(amount_coin)
    // Groups are stored on the device, so a group's id can't be looked up here
    const receiver = kind === 'group_redpacket' ? undefined : give.receiver(account, agent_id)
    const what = receiver
      ? `给${receiver.name}的${kind === 'transfer' ? '转账' : '红包'}`
      : `发到群聊的 ${count} 个红包`

    return pay.once(c, () => {
      // Spending comes first: if it fails, nothing has been held, delivered or counted yet.
      if (!wallets.spend(account, amount_coin, { type: kind, note: withNote(what, note) }, now()))
        return { success: false, error: '星币不足' }
      // Coins for a group are held under the sender's account, since there is no character to hold
      // them for.
      if (!receiver) wallets.holdInPacket(account, amount_coin)
      // The cards of a skill's conversation can't be opened, so no receipt will follow
      else if (receiver.kind === 'skill') give.deliverCoins(receiver, amount_coin, note)
      else wallets.holdFor(receiver.id, amount_coin)
      // Counted at sending, so the receipt route doesn't count the same gift again.
      store.use(usage).count(account, 'gift', now())
      return done(account)
    })
  })

  /** Anybody can type the text of a card, so only coins that were really sent reach the character. */
  routes.post('/agent/life/:id/star-receive', loggedIn, async (c) => {
    const account = c.get('account')
    const { amount_coin, biz_key } = await checkedBody(c, Receipt)
    // Looks up by id alone, without the fallback to the name that give.receiver has.
    const character = store.use(characters).findCharacter(account, c.req.param('id'))
    if (!character) return c.json({ success: false, error: '没有这个角色' })
    return pay.once(c, () => {
      // An outcome other than these two still answers success but delivers nothing, so the purse
      // grows on 'claimed' alone.
      const outcome = wallets.claim(account, character.id, amount_coin, biz_key)
      if (outcome === 'uncovered') return { success: false, error: '没有对应的转账或红包' }
      // The sender paid when sending, so here the coins just go into the character's purse.
      if (outcome === 'claimed') give.deliverCoins(character, amount_coin)
      return { success: true }
    })
  })
  return routes
}
