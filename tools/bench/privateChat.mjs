// A private chat of 10,000 messages, and what the service adds to the time of a model's first piece.
import { LLMock } from '@copilotkit/aimock'
import { chatLimitRows, drawFrames, openingTime, work } from './support/pageTime.mjs'
import { median } from './support/serviceTime.mjs'
import { loginCookie, withService } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

const MESSAGES = 10_000
const TRIES = 15
const AGENT = 'a1700000000002'
const CHAT = `#/private-chat?aid=${AGENT}&noGreet=1`

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
async function screenRows(openPage, address) {
  const page = await openPage(address)
  const messages = Array.from({ length: MESSAGES }, (_, place) => ({
    role: place % 3 ? 'assistant' : 'user',
    content: `第 ${place} 句话，说的是今天路上看到的事。`,
    ts: Date.now() - (MESSAGES - place) * 60_000,
  }))
  await page.context().request.post('/api/agent/history/import', {
    headers: { origin: address },
    data: { agentId: AGENT, messages },
  })

  // Its first visit stores the service's copy on the device
  const opening = await openingTime(page, CHAT, '.msg-row')

  // A reply without an end, of which a piece arrives every 100 ms
  await page.evaluate(() => {
    const piece = new TextEncoder().encode('data: {"type":"content","content":"再等等，"}\n\n')
    const fetch = window.fetch.bind(window)
    const body = new ReadableStream({ start: (stream) => void setInterval(() => stream.enqueue(piece), 100) })
    window.fetch = async (url, init) =>
      url === '/api/agent/private_chat' ? new Response(body) : fetch(url, init)
  })
  const scrolling = await work(page, () => drawFrames(page, 60))
  const elements = await page.evaluate(() => document.querySelectorAll('*').length)
  await page.getByPlaceholder('说点什么...').fill('在吗')
  await page.keyboard.press('Enter')
  await page.locator('.is-pending').waitFor()
  await page.waitForTimeout(1000)
  const growing = await work(page, () => drawFrames(page, 0))
  await page.context().close()
  return chatLimitRows(`private chat of ${MESSAGES}`, { opening, elements, scrolling, growing })
}

/** The median time until a stream's first text. @param {string} url @param {(round: number) => object} bodyOf @param {Record<string, string>} headers */
async function firstPieceMs(url, bodyOf, headers = {}) {
  const times = []
  for (let round = 0; round < TRIES; round++) {
    const started = performance.now()
    const init = { method: 'POST', headers: { ...headers, 'content-type': 'application/json' } }
    const response = await fetch(url, { ...init, body: JSON.stringify(bodyOf(round)) })
    let time
    for await (const text of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
      if (text.includes('晚')) time ??= performance.now() - started
    }
    if (time === undefined) throw new Error(`No reply from ${url} (${response.status})`)
    times.push(time)
  }
  return median(times)
}

/** @param {OpenPage} openPage @returns {Promise<Row>} */
async function streamRow(openPage) {
  const model = new LLMock({ port: 0 })
  model.onMessage(/./, { content: '晚上好，今天过得怎么样？' }, { chunkSize: 3 })
  const base = `${await model.start()}/v1`
  /** @param {string} address */
  async function measure(address) {
    const cookie = await loginCookie(openPage, address)
    const direct = await firstPieceMs(`${base}/chat/completions`, () => ({
      model: 'chat',
      stream: true,
      messages: [{ role: 'user', content: '在吗' }],
    }))
    const served = await firstPieceMs(
      `${address}/api/agent/private_chat`,
      (round) => ({ agent: { id: AGENT }, message: '在吗', client_msg_id: `pc-${Date.now()}-${round}` }),
      { cookie, origin: address },
    )
    return {
      name: 'private chat, added before the first piece',
      value: served - direct,
      limit: 20,
      unit: 'ms',
    }
  }
  return withService({ MODEL_BASE_URL: base, MODEL_KEY: 'sk-test', MODEL_ID: 'chat' }, measure).finally(() =>
    model.stop(),
  )
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export const privateChatRows = async (openPage, address) => [
  ...(await screenRows(openPage, address)),
  await streamRow(openPage),
]
