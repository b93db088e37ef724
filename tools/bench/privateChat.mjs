// A private chat of 10,000 messages, and what the service adds to the time of a model's first piece.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LLMock } from '@copilotkit/aimock'
import { startService } from '../../tests/service.mjs'
import { drawFrames, FRAMES, work } from './chat.mjs'

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {import('./chat.mjs').OpenPage} OpenPage */

const MESSAGES = 10_000
const TRIES = 15
const AGENT = 'a1700000000002'
const CHAT = `#/private-chat?aid=${AGENT}&noGreet=1`

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
async function screenRows(openPage, address) {
  const page = await openPage(address)
  const isOpen = () => page.locator('.msg-row').last().waitFor()
  const messages = Array.from({ length: MESSAGES }, (_, place) => ({
    role: place % 3 ? 'assistant' : 'user',
    content: `第 ${place} 句话，说的是今天路上看到的事。`,
    ts: Date.now() - (MESSAGES - place) * 60_000,
  }))
  await page.context().request.post('/api/agent/history/import', {
    headers: { origin: address },
    data: { agentId: AGENT, messages },
  })

  // The first visit stores the service's copy on the device, and leaves the code in the browser's cache
  await page.goto(`/${CHAT}`)
  await isOpen()
  await page.goto('/#/characters')
  await page.reload({ waitUntil: 'networkidle' })
  // The first locator after a reload makes the page compile the driver's own script, which is no part of the opening
  await page.locator('body').waitFor()
  const opening = await work(page, async () => {
    await page.evaluate((path) => location.assign(path), CHAT)
    await isOpen()
    await page.waitForTimeout(100)
  })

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

  const name = `private chat of ${MESSAGES}`
  return [
    { name: `${name}, opening`, value: opening / 1000, limit: 0.15, unit: 's' },
    { name: `${name}, elements`, value: elements, limit: 3000, unit: '' },
    { name: `${name}, scrolling`, value: scrolling / FRAMES, limit: 4, unit: 'ms a frame' },
    { name: `${name}, a reply grows`, value: growing / FRAMES, limit: 2, unit: 'ms a frame' },
  ]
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
  return times.sort((a, b) => a - b)[Math.floor(TRIES / 2)] ?? 0
}

/** @param {OpenPage} openPage @returns {Promise<Row>} */
async function streamRow(openPage) {
  const model = new LLMock({ port: 0 })
  model.onMessage(/./, { content: '晚上好，今天过得怎么样？' }, { chunkSize: 3 })
  const base = `${await model.start()}/v1`
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  const { address, stop } = await startService({
    DATA_DIR: folder,
    MODEL_BASE_URL: base,
    MODEL_KEY: 'sk-test',
    MODEL_ID: 'chat',
  })
  try {
    const context = (await openPage(address)).context()
    const cookie = (await context.cookies()).map(({ name, value }) => `${name}=${value}`).join('; ')
    await context.close()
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
  } finally {
    await Promise.all([stop(), model.stop()])
    await rm(folder, { recursive: true })
  }
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export const privateChatRows = async (openPage, address) => [
  ...(await screenRows(openPage, address)),
  await streamRow(openPage),
]
