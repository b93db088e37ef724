// How long a 20 MB export of 100,000 messages takes to parse, and how long another request waits meanwhile.
import { once } from 'node:events'
import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { timeBeside } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

const MESSAGES = 100_000

/** All in one conversation, so that no reader gets by with one conversation at a time. */
function largeExport() {
  const messages = Array.from({ length: MESSAGES }, (_, index) => ({
    role: index % 2 ? 'assistant' : 'user',
    create_time: 1_700_000_000 + index * 60,
    content: `${index} ${'今天下班路过那家面包店，想起你说的话。'.repeat(2)}${'ok '.repeat(8)}`,
  }))
  return new File([JSON.stringify([{ title: '很长的对话', messages }])], 'conversations.json')
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function chatImportRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
  const form = new FormData()
  form.append('file', largeExport())
  // Encoded beforehand, or this process's own work would count as the service's
  const encoded = new Response(form)
  const body = Buffer.from(await encoded.arrayBuffer())

  const headers = { cookie, origin: address, 'content-type': encoded.headers.get('content-type') ?? '' }
  const { took, longestWait, result } = await timeBeside(address, async () => {
    // Not by `fetch`, which would copy the body here while the first wait is being measured
    const upload = request(`${address}/api/chat-import/parse`, { method: 'POST', headers }).end(body)
    const [response] = await once(upload, 'response')
    return JSON.parse(await text(response))
  })
  const { conversations, error } = result
  if (conversations?.[0].message_count !== MESSAGES) throw new Error(`The export was not read: ${error}`)
  return [
    { name: 'parsing a 20 MB export', value: took, limit: 5000, unit: 'ms' },
    { name: 'longest wait of another request meanwhile', value: longestWait, limit: 100, unit: 'ms' },
  ]
}
