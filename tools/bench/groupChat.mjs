// A group at its message limit: opening it, scrolling back, and three members who answer in turn.
import { chatLimitRows, drawFrames, openingTime, work } from './support/pageTime.mjs'

const MESSAGES = 500
const GROUP = '#/agent?tab=groupchat&group=g1'
const memberIds = ['a1700000000001', 'a1700000000002', 'bench-third']

/** @param {import('./support/visit.mjs').OpenPage} openPage @param {string} address @returns {Promise<import('./support/visit.mjs').Row[]>} */
export async function groupChatRows(openPage, address) {
  const page = await openPage(address)
  // Every fourth message is the user's and the others rotate through the members: place 0 is the
  // user, 1 the second member, 2 the third, 3 the first, 4 the user again. They lie a minute
  // apart, oldest first, and the last is a minute old.
  const messages = Array.from({ length: MESSAGES }, (_, place) => ({
    ...(place % 4 ? { type: 'agent', agentId: memberIds[place % 3], name: '成员' } : { type: 'user' }),
    text: `第 ${place} 句话，说的是今天路上看到的事。`,
    timestamp: Date.now() - (MESSAGES - place) * 60_000,
  }))
  // Local storage belongs to an origin, so the app has to be open before the group can be written,
  // and the group has to be written before its screen opens.
  await page.goto('/#/characters', { waitUntil: 'networkidle' })
  await page.evaluate(
    (text) => localStorage.setItem('wx_zq_groups', text),
    JSON.stringify([{ id: 'g1', name: '群', memberIds, messages, _truncatedWarned: true }]),
  )

  const opening = await openingTime(page, GROUP, '.group-row')
  const scrolling = await work(page, () => drawFrames(page, 60))
  const elements = await page.evaluate(() => document.querySelectorAll('*').length)

  // A stream without an end: a piece every 100 ms, and after twelve of them the next member
  await page.evaluate((ids) => {
    let step = 0
    // The step is tested before the content event raises it. Steps 0, 12 and 24 announce the
    // first, second and third member, and step 36 the first again.
    const next = () => [
      ...(step % 12 ? [] : [{ type: 'agent_done' }, { type: 'agent', agentId: ids[(step / 12) % 3] }]),
      { type: 'content', content: `再等等${step++}，` },
    ]
    const bytes = () =>
      new TextEncoder().encode(
        next()
          .map((event) => `data: ${JSON.stringify(event)}\n`)
          .join(''),
      )
    // Kept for all other requests; calling `window.fetch` inside the replacement would call itself
    // forever.
    const fetch = window.fetch.bind(window)
    const endless = () =>
      new ReadableStream({ start: (stream) => void setInterval(() => stream.enqueue(bytes()), 100) })
    window.fetch = async (url, init) =>
      url === '/api/groupchat/stream' ? new Response(endless()) : fetch(url, init)
  }, memberIds)
  await page.getByPlaceholder('输入消息…').fill('在吗')
  await page.keyboard.press('Enter')
  // The tenth piece, about a second in, shows that the reply is being drawn before its cost is
  // measured.
  await page.getByText('再等等9').waitFor()
  const growing = await work(page, () => drawFrames(page, 0))
  await page.context().close()
  return chatLimitRows(`group of ${MESSAGES}`, { opening, elements, scrolling, growing })
}
