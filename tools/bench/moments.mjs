// A feed of 10,000 posts: the service's time for a page, and scrolling through 300 loaded posts.
import { FRAMES, work } from './support/pageTime.mjs'
import { answerTime } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

const LOADED = 300

/** @param {import('./support/visit.mjs').OpenPage} openPage @param {string} address @returns {Promise<import('./support/visit.mjs').Row[]>} */
export async function momentsRows(openPage, address) {
  const cookie = await loginCookie(openPage, address)
  // 37 and 330 share no factor, so 330 counts in a row reach each offset from 0 to 9870 once, in
  // jumps: count 1 asks for 1110, count 9 for 90.
  const pageOf = (/** @type {number} */ count) =>
    `/api/moments/feed?limit=30&offset=${((count * 37) % 330) * 30}`
  const answering = await answerTime(pageOf, address, cookie)

  const page = await openPage(address)
  await page.goto('/#/moments')
  const posts = page.locator('article')
  for (let loaded = 30; loaded < LOADED; loaded += 30) {
    // Each click waits for the last post of the previous batch. Nine clicks, at 30 to 270 posts,
    // bring the feed to 300.
    await posts.nth(loaded - 1).waitFor({ state: 'attached' })
    await page.getByRole('button', { name: '加载更多' }).dispatchEvent('click')
  }
  await posts.nth(LOADED - 1).waitFor({ state: 'attached' })
  const scrolling = await work(page, () =>
    page.evaluate(async (frames) => {
      const list = document.querySelector('article')?.closest('.kit-page-scroller')
      if (!list) throw new Error('The feed is not shown')
      for (let frame = 0; frame < frames; frame++) {
        list.scrollTop += 60
        // Waiting for a frame gives each 60-pixel step its own drawing. Without it the loop would
        // finish in one go and only the final position would be drawn.
        await new Promise((resolve) => requestAnimationFrame(resolve))
      }
    }, FRAMES),
  )
  await page.context().close()
  return [
    { name: 'feed of 10,000, any page', value: answering, limit: 2, unit: 'ms' },
    { name: `feed of ${LOADED} loaded, scrolling`, value: scrolling / FRAMES, limit: 4, unit: 'ms a frame' },
  ]
}
