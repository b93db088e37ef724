/*
 * Gives an account its welcome star coins, with the amount and the note taken from `starterGift`.
 */
import type { Service } from '../service.ts'
import { starterGift } from '../store/money/gifts.ts'
import { starWallets } from '../store/money/starWallets.ts'

export const seedStarCoins = ({ store, now }: Service, account: number) =>
  store.use(starWallets).give(account, starterGift.stars, { type: 'welcome', note: starterGift.note }, now())
