import { type Fields, idOf, listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { type StarWallet, starWalletOf } from '../../../contract/money/coins.ts'
import { creditsBalanceOf } from '../../../contract/money/moneyReplies.ts'
import { buys } from '../../shell/requests/openRequests.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { once } from '../../shell/requests/requestTable.ts'

/** Plain requests: no repeats and no toasts. Each answers the reply whatever its status. */
export const walletClient = {
  wallet: once(() => ['GET', '/api/user/star-wallet']),
  credits: once(() => ['GET', '/api/user/credits']),
  /** Whoever sees another wallet than before an exchange, and exchanges again, wants more. */
  exchange: once((coins: number, { balance_coin, log }: StarWallet) => [
    buys('star-exchange', { about: JSON.stringify([coins, balance_coin, log[0]]) }),
    'POST',
    '/api/user/star-exchange',
    { amount_coin: coins },
  ]),
  send: once((purpose: string, body: Fields) => [buys(purpose), 'POST', '/api/user/star-send', body]),
  agents: once(() => ['GET', '/api/agent/profile/list']),
  characters: once(() => ['GET', '/api/moments/agents']),
}

/** Rejects when the wallet can't be read. */
export async function readWallet(): Promise<StarWallet> {
  const reply = recordOf(await walletClient.wallet())
  if (reply.success !== true) throw new Error(textOf(reply.error))
  return starWalletOf(reply)
}

/** Rejects when the credits can't be read, so that a refusal never passes for a balance of 0. */
export async function readCredits(): Promise<number> {
  const reply = await walletClient.credits()
  const balance = creditsBalanceOf(reply)
  if (!balance) throw new Refusal(reply)
  return balance.credits
}

/** The [id, name] pairs of a list of characters; none when the request fails. A missing name reads as the id. */
export async function namesIn(request: Promise<unknown>, idField: 'id' | 'agent_id') {
  const reply = await request.catch(() => undefined)
  return listOf(recordOf(reply).agents, (entry): [string, string] | undefined => {
    const id = idOf(recordOf(entry)[idField])
    return id ? [id, textOf(recordOf(entry).name) || id] : undefined
  })
}
