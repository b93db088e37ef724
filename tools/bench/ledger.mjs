// Pages of a ledger of 100,000 lines: the time doesn't grow with the page's depth.
import { answerTime } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

/** @param {import('./support/visit.mjs').OpenPage} openPage @param {string} address @returns {Promise<import('./support/visit.mjs').Row[]>} */
export async function ledgerRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
  const pageOf = (/** @type {number} */ count) =>
    `/api/user/credits/ledger?limit=100&page=${1 + ((count * 37) % 1000)}`
  const value = await answerTime(pageOf, address, cookie)
  return [{ name: 'ledger of 100,000, any page', value, limit: 2, unit: 'ms' }]
}
