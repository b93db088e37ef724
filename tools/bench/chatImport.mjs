// How long a 20 MB export of 100,000 messages takes to parse, and how long another request waits meanwhile.
import { once } from 'node:events'
import { request } from 'node:http'
import { text } from 'node:stream/consumers'

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {Awaited<ReturnType<typeof import('./visit.mjs').startBrowser>>['openPage']} OpenPage */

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
  const page = await openPage(address)
  const cookies = await page.context().cookies()
  await page.context().close()
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
  const form = new FormData()
  form.append('file', largeExport())
  // Encoded beforehand, or this process's own work would count as the service's
  const encoded = new Response(form)
  const body = Buffer.from(await encoded.arrayBuffer())

  const start = performance.now()
  const parse = { took: 0 }
  const headers = { cookie, origin: address, 'content-type': encoded.headers.get('content-type') ?? '' }
  // Not by `fetch`, which would copy the body here while the first wait is being measured
  const upload = request(`${address}/api/chat-import/parse`, { method: 'POST', headers }).end(body)
  const parsed = once(upload, 'response')
    .then(async ([response]) => JSON.parse(await text(response)))
    .finally(() => {
      parse.took = performance.now() - start
    })
  let longestWait = 0
  while (!parse.took) {
    const asked = performance.now()
    await (await fetch(`${address}/api/health`)).text()
    longestWait = Math.max(longestWait, performance.now() - asked)
  }
  const { conversations, error } = await parsed
  if (conversations?.[0].message_count !== MESSAGES) throw new Error(`The export was not read: ${error}`)
  return [
    { name: 'parsing a 20 MB export', value: parse.took, limit: 5000, unit: 'ms' },
    { name: 'longest wait of another request meanwhile', value: longestWait, limit: 100, unit: 'ms' },
  ]
}
