// A catalogue of 10,000 roles, and the single view's pager under a finger.
import { finger, threadClock } from './support/pageTime.mjs'
import { answerTime } from './support/serviceTime.mjs'
import { loginCookie } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

const SWIPES = 8
const MOVES = 30
const FRAME_MS = 16

/** Milliseconds of the page's own thread for each frame, the landing on a slide included. @param {import('@playwright/test').Page} page */
async function costOfSwiping(page) {
  const spent = await threadClock(page)
  const touch = await finger(page)
  // One scroll event for each frame in which the pager moves, under the finger or while it snaps
  const counter = await page.locator('.pager').evaluateHandle((pager) => {
    const counted = { frames: 0 }
    pager.addEventListener('scroll', () => counted.frames++, { passive: true })
    return counted
  })

  const before = await spent()
  for (let swipe = 0; swipe < SWIPES; swipe++) {
    await touch('touchStart', { x: 380, y: 600 })
    for (let move = 1; move <= MOVES; move++) {
      await Promise.all([touch('touchMove', { x: 380, y: 600 - move * 16 }), page.waitForTimeout(FRAME_MS)])
    }
    await touch('touchEnd')
    await page.waitForTimeout(400)
  }
  const cost = (await spent()) - before
  const { frames } = await counter.jsonValue()
  if (frames === 0) throw new Error("The pager didn't move")
  return cost / frames
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function plazaRows(openPage, address) {
  const page = await openPage(address)
  await page.goto('/#/plaza')
  await page.getByRole('button', { name: '切到单列试聊' }).click()
  await page.getByPlaceholder('说点什么…').waitFor()
  await page.waitForTimeout(2000)
  const frame = await costOfSwiping(page)
  await page.context().close()
  const cookie = await loginCookie(openPage, address)

  /** @param {(count: number) => string} queryOf */
  const listTime = (queryOf) =>
    answerTime((count) => `/api/server/plaza/list?${queryOf(count)}`, address, cookie)
  const anyPage = await listTime((count) => `page=${1 + (count % 500)}&sort=${count % 2 ? 'hot' : 'new'}`)
  // Few roles match, so the whole catalogue is searched
  const search = await listTime((count) => `sort=hot&q=${9000 + count}`)
  return [
    { name: 'plaza of 10,000, any page', value: anyPage, limit: 5, unit: 'ms' },
    { name: 'plaza of 10,000, a search', value: search, limit: 5, unit: 'ms' },
    { name: "a frame of the plaza's pager", value: frame, limit: 4, unit: 'ms' },
  ]
}
