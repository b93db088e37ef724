// How long the local voice takes over a sentence, once it is loaded.

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {Awaited<ReturnType<typeof import('./visit.mjs').startBrowser>>['openPage']} OpenPage */

const ROUNDS = 15

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function speechRows(openPage, address) {
  const page = await openPage(address)
  const cookies = await page.context().cookies()
  await page.context().close()
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
  const times = []
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    const response = await fetch(`${address}/api/chat/${encodeURIComponent('顾砚')}/tts`, {
      method: 'POST',
      headers: { cookie, origin: address, 'content-type': 'application/json' },
      body: JSON.stringify({ text: `今天是第${round}天，店里来了一位找旧书的客人，我们聊了一个下午。` }),
    })
    times.push(performance.now() - start)
    if (!(await response.text()).startsWith('RIFF')) throw new Error('The answer is no speech')
  }
  const median = times.sort((one, other) => one - other)[ROUNDS >> 1] ?? 0
  return [{ name: 'first audio of a sentence', value: median, limit: 100, unit: 'ms' }]
}
