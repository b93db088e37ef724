// Pages of a conversation of 100,000 messages: the time doesn't grow with what is stored.

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {Awaited<ReturnType<typeof import('./visit.mjs').startBrowser>>['openPage']} OpenPage */

const ASKED = 200

/** The median time of an answer. @param {(count: number) => string} pathOf @param {string} address @param {string} cookie */
async function answerTime(pathOf, address, cookie) {
  const times = []
  for (let count = 0; count < ASKED; count++) {
    const start = performance.now()
    const response = await fetch(`${address}${pathOf(count)}`, { headers: { cookie } })
    const { length } = await response.json()
    times.push(performance.now() - start)
    if (!length) throw new Error('An empty page is quick and says nothing')
  }
  return times.toSorted((one, other) => one - other)[ASKED / 2] ?? 0
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function historyRows(openPage, address) {
  const page = await openPage(address)
  const cookies = await page.context().cookies()
  await page.context().close()
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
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
