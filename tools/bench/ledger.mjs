// Pages of a ledger of 100,000 lines: the time doesn't grow with the page's depth.
import { answerTime, loginCookie } from './history.mjs'

/** @param {import('./history.mjs').OpenPage} openPage @param {string} address @returns {Promise<import('./visit.mjs').Row[]>} */
export async function ledgerRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
  const pageOf = (/** @type {number} */ count) =>
    `/api/user/credits/ledger?limit=100&page=${1 + ((count * 37) % 1000)}`
  const value = await answerTime(pageOf, address, cookie)
  return [{ name: 'ledger of 100,000, any page', value, limit: 2, unit: 'ms' }]
}
