// Pages of a conversation of 100,000 messages: the time doesn't grow with what is stored.

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {Awaited<ReturnType<typeof import('./visit.mjs').startBrowser>>['openPage']} OpenPage */

const AT_ONCE = 50
const ROUNDS = 12

/**
 * The service's own time for one answer: many at once keep it busy, and the best round is the one that other programs
 * disturbed least.
 * @param {(count: number) => string} pathOf @param {string} address @param {string} cookie
 */
export async function answerTime(pathOf, address, cookie) {
  const times = []
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    const answers = await Promise.all(
      Array.from({ length: AT_ONCE }, async (_, count) => {
        const response = await fetch(`${address}${pathOf(round * AT_ONCE + count)}`, { headers: { cookie } })
        return response.text()
      }),
    )
    times.push((performance.now() - start) / AT_ONCE)
    if (answers.some((answer) => !answer.includes('[{'))) throw new Error('A page came empty')
  }
  return Math.min(...times)
}

/** @param {OpenPage} openPage @param {string} address */
export async function loginCookie(openPage, address) {
  const page = await openPage(address)
  const cookies = await page.context().cookies()
  await page.context().close()
  return cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
}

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
