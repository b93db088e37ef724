// How long the local voice takes over a sentence, once it is loaded.
import { median } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

const ROUNDS = 15

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function speechRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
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
  return [{ name: 'first audio of a sentence', value: median(times), limit: 100, unit: 'ms' }]
}
