// Pages of a conversation of 100,000 messages: the time doesn't grow with what is stored.
import { answerTime } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function historyRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
  const history = `/api/chat/${encodeURIComponent('顾砚')}/history`
  const now = Date.now()
  const latest = await answerTime(() => `${history}?limit=40`, address, cookie)
  // Far back and near, in turns
  const older = await answerTime(
    (count) => `${history}?limit=40&before=${now - (7 + (count % 60)) * 24 * 3600_000}`,
    address,
    cookie,
  )
  return [
    { name: 'history of 100,000, the last page', value: latest, limit: 2, unit: 'ms' },
    { name: 'history of 100,000, any other page', value: older, limit: 2, unit: 'ms' },
  ]
}
