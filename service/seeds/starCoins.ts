import type { Service } from '../service.ts'
import { starWallets } from '../store/money/starWallets.ts'

export const seedStarCoins = ({ store, now }: Service, account: number) =>
  store.use(starWallets).add(account, 300, { type: 'welcome', note: '新用户礼包' }, now())
