/*
 * Prepares the wallet for the finance tab: the shares of the monthly expenses, a line of fixed
 * expenses and the latest transactions. Each function accepts a missing wallet and then gives an
 * empty result, or the default currency.
 */
import type { LifeWallet } from '../../../contract/characters/life.ts'
import { numberOf } from '../../../contract/fields.ts'
import { grouped } from '../shared/lifeWords.ts'

const OTHER_COLOUR = '#A39CAD'
const kinds = new Map([
  ['rent', { name: '房租', colour: '#7B5CE6' }],
  ['food', { name: '伙食费', colour: '#F2994A' }],
  ['transport', { name: '交通费', colour: '#E8618C' }],
  ['entertainment', { name: '娱乐', colour: '#2BB3A3' }],
  ['other', { name: '其他', colour: OTHER_COLOUR }],
])
/**
 * Kept apart from `kinds`, because `other` has a different name among the fixed expenses.
 */
const fixedNames = new Map([
  ['rent', '房租'],
  ['insurance', '保险'],
  ['other', '其他固定'],
])

export const currencyOf = (wallet?: LifeWallet) => wallet?.currency || '元'

export function expensesOf(wallet?: LifeWallet) {
  const amounts = Object.entries(wallet?.monthly_expenses ?? {}).map(([key, value]) => ({
    key,
    amount: numberOf(value),
  }))
  const total = amounts.reduce((sum, { amount }) => sum + amount, 0)
  // Without a total above 0 there is nothing to divide by, so the share is a plain 0%. With 1500
  // of 2000 it is 75.00% at two decimals.
  const share = (amount: number, decimals: number) =>
    `${total > 0 ? ((amount / total) * 100).toFixed(decimals) : 0}%`
  // An unknown key serves as its own name and takes the colour of 其他.
  const entries = amounts.map(({ key, amount }) => ({
    key,
    amount,
    ...(kinds.get(key) ?? { name: key, colour: OTHER_COLOUR }),
    width: share(amount, 2),
    share: share(amount, 1),
  }))
  return { total, entries }
}

export const fixedExpensesText = (wallet?: LifeWallet) =>
  Object.entries(wallet?.fixed_expenses ?? {})
    .map(([key, amount]) => `${fixedNames.get(key) ?? key} ${grouped(amount)}${currencyOf(wallet)}\u3000`)
    .join('')

/**
 * The last four entries of the log, in reverse. The sign depends on the type, so the amount goes
 * in without its own.
 */
export const latestTransactions = (wallet?: LifeWallet) =>
  (wallet?.log ?? [])
    .slice(-4)
    .toReversed()
    .map(({ date, note, type, amount }) => ({
      date,
      note,
      isIncome: type === 'income',
      amount: `${type === 'income' ? '+' : '-'}${grouped(Math.abs(amount))}`,
    }))
