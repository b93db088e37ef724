/*
 * Checks how chatTurnBill finds a price: tiers are chosen in the store, and the same three places
 * are priced again after each change.
 */
import { expect, test } from 'vitest'
import { contextTiers } from '../store/accounts/contextTiers.ts'
import { testService } from '../testService.ts'
import { type ChatPlace, chatTurnBill } from './chatTurn.ts'

test("a turn costs the price of its character's tier, else of the account's default", () => {
  const { service, store, logIn } = testService()
  const { account } = logIn()
  const places: ChatPlace[] = [
    { kind: 'chat', slug: 'lin', name: '林' },
    { kind: 'agent', id: 'lin', name: '林' },
    { kind: 'group', name: '林' },
  ]
  const prices = () => places.map((place) => chatTurnBill(service, account, place).price)
  const tiers = store.use(contextTiers)
  expect(prices()).toEqual([2, 2, 2])
  tiers.choose(account, null, 'standard')
  tiers.choose(account, 'agent_lin', 'pro')
  expect(prices()).toEqual([4, 8, 4])
  tiers.choose(account, 'agent_lin', null)
  // `lin` and `agent_lin` are separate keys: this one takes the chat to 6, while the agent, whose
  // own choice is gone, falls back to the default's 4.
  tiers.choose(account, 'lin', 'advanced')
  expect(prices()).toEqual([6, 4, 4])
})
