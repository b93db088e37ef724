// Work on whole chats of 100,000 messages, and how long it keeps other requests waiting.
import { timeBeside } from './support/serviceTime.mjs'
import { loginCookie, withService } from './support/visit.mjs'

const MESSAGES = 100_000
const HANDED_OVER = 50_000
const AGENT = 'a1700000000002'
const CHAT = `/api/chat/${encodeURIComponent('顾砚')}`

/** @param {import('./support/visit.mjs').OpenPage} openPage @returns {Promise<import('./support/visit.mjs').Row[]>} */
export const longChatRows = (openPage) =>
  withService({ SEED_LONG_CHAT: String(MESSAGES) }, async (address) => {
    const cookie = await loginCookie(openPage, address)
    /** @param {string} path @param {string | Uint8Array<ArrayBuffer>} [body] */
    async function ask(path, body) {
      const posted = body && { method: 'POST', body }
      const response = await fetch(address + path, {
        ...posted,
        headers: { origin: address, cookie, 'content-type': 'application/json' },
      })
      if (!response.ok) throw new Error(`${path} answered ${response.status}`)
      await response.body?.pipeTo(new WritableStream()) // Joining the pieces would delay this process's own clock
    }

    /** Encoded beforehand, which would delay this process's own clock. @param {number} from */
    function handOver(from) {
      const messages = Array.from({ length: HANDED_OVER }, (_, place) => ({
        role: 'user',
        content: '说的是今天路上看到的事。',
        ts: Date.now() - (MESSAGES - from - place) * 60_000,
      }))
      const body = new TextEncoder().encode(JSON.stringify({ agentId: AGENT, messages }))
      return () => ask('/api/agent/history/import', body)
    }

    const works = {
      'a phone hands over the first 50,000': handOver(0),
      'a phone hands over the other 50,000': handOver(HANDED_OVER),
      'a private chat is fetched whole': () => ask(`/api/agent/history?agentId=${AGENT}`),
      'a chat is exported': () => ask(`${CHAT}/export`),
      'a chat is cleared': () => ask(`${CHAT}/clear`, '{}'),
      'a character is deleted': () => ask('/api/agent/profile/delete', JSON.stringify({ agentId: AGENT })),
    }
    const rows = []
    for (const [name, work] of Object.entries(works)) {
      const { longestWait } = await timeBeside(address, work)
      rows.push({
        name: `100,000 messages: longest wait while ${name}`,
        value: longestWait,
        limit: 100,
        unit: 'ms',
      })
    }
    return rows
  })
