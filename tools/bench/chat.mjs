// A conversation of 10,000 messages, all of them held by the screen: opening it, scrolling back, a reply that grows.
import { chatLimitRows, drawFrames, openingTime, work } from './support/pageTime.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */
/** @typedef {import('@playwright/test').Page} Page */

const MESSAGES = 10_000

/** The longest stored conversation, whole. @param {Page} page */
async function readConversation(page) {
  const { request } = page.context()
  /** @type {{ slug: string }[]} */
  const characters = await (await request.get('/api/skills')).json()
  /** @type {{ slug: string, history: { ts: string }[] }} */
  let longest = { slug: '', history: [] }
  for (const { slug } of characters) {
    const path = `/api/chat/${encodeURIComponent(slug)}/history?limit=200`
    const history = await (await request.get(path)).json()
    while (history.length && history.length % 200 === 0 && history.length < MESSAGES) {
      const before = encodeURIComponent(history[0].ts)
      history.unshift(...(await (await request.get(`${path}&before=${before}`)).json()))
    }
    if (history.length > longest.history.length) longest = { slug, history }
  }
  if (longest.history.length < MESSAGES) throw new Error(`Only ${longest.history.length} messages are stored`)
  return longest
}

const richMessages = [
  { content: '', images: ['/pictures/cat.webp'] },
  { content: '![摸鱼](/api/market/stickers/download/pack_animals/a20)' },
  { content: '', images: ['/pictures/sea.webp'] },
  { role: 'user', content: '⭐ 摘星转账 100 星币' },
  { role: 'user', content: '🎁 送出了 🌹玫瑰' },
]

/** Every fourth message becomes a picture, a sticker or a card. @param {{ ts: string }[]} history */
const withPicturesAndCards = (history) =>
  history.map((message, place) =>
    place % 4 ? message : { ...message, ...richMessages[(place / 4) % richMessages.length] },
  )

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function chatRows(openPage, address) {
  const page = await openPage(address)
  const { slug, history: stored } = await readConversation(page)
  const history = withPicturesAndCards(stored)
  const conversation = `#/chat/${encodeURIComponent(slug)}`
  // Not by `page.route`, which turns the browser's cache off
  const answerWithLatest = () =>
    page.evaluate(
      (latest) => {
        const ask = window.fetch
        window.fetch = async (input, init) =>
          typeof input === 'string' && input.endsWith('/history') ? new Response(latest) : ask(input, init)
      },
      JSON.stringify(history.slice(-50)),
    )
  const opening = await openingTime(page, conversation, '.row', answerWithLatest)

  // As if the reader had been through all pages: the screen holds every message
  await page.route(/\/api\/chat\/.*\/history$/, (route) => route.fulfill({ json: history }))
  let written = '我在想，'
  await page.route('**/pending', (route) => {
    if (written) written += '再等我一句话的时间。'
    return route.fulfill({ json: { content: written } })
  })
  await page.reload()
  await page.locator('.is-writing').waitFor()
  await page.waitForTimeout(1000)
  const growing = await work(page, () => drawFrames(page, 0))
  written = ''
  await page.locator('.is-writing').waitFor({ state: 'detached' })
  const scrolling = await work(page, () => drawFrames(page, 60))
  const elements = await page.evaluate(() => document.querySelectorAll('*').length)
  await page.context().close()
  return chatLimitRows(`chat of ${MESSAGES}`, { opening, elements, scrolling, growing })
}
