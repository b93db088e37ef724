import { CREDITS_PER_YUAN, packAmounts, topUpLimits } from '../../../contract/money/credits.ts'

export interface RechargePack {
  /** In yuan. */
  amount: number
  credits: number
  plan_name: string
}

export const creditsFor = (amount: number) => Math.round(amount * CREDITS_PER_YUAN)

export const fixedPacks: RechargePack[] = packAmounts.map((amount) => ({
  amount,
  credits: creditsFor(amount),
  plan_name: `${amount}元充值`,
}))

/** Digits with at most one point and two decimals. */
export function cleanAmount(typed: string) {
  const [whole = '', ...decimals] = typed.replace(/[^\d.]/g, '').split('.')
  return decimals.length > 0 ? `${whole || '0'}.${decimals.join('').slice(0, 2)}` : whole
}

/** Empty for an amount that can be paid. */
export function amountError(text: string) {
  if (!text) return '请输入充值金额'
  if (!/^\d+(\.\d{0,2})?$/.test(text)) return '金额格式不正确'
  if (Number(text) < topUpLimits.least) return `单笔最低 ${topUpLimits.least} 元`
  return Number(text) > topUpLimits.most ? `单笔最高 ${topUpLimits.most} 元` : ''
}
