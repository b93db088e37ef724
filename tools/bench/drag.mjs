// A block that follows the finger over a full home page, while others make room.
import { finger, threadClock } from './support/pageTime.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */
/** @typedef {import('@playwright/test').Page} Page */

const SETTLE_MS = 450
const FRAME_MS = 16
const MOVES = 240

/** Milliseconds of the page's own thread for each move. @param {Page} page @param {string} block */
export async function costOfDrag(page, block, gridPage = 2) {
  const spent = await threadClock(page)
  const touch = await finger(page)
  const place = await page.locator(block).boundingBox()
  const grid = await page.locator(`[data-grid="${gridPage}"]`).boundingBox()
  if (!place || !grid) throw new Error(`${block} isn't on the page`)
  await touch('touchStart', { x: place.x + place.width / 2, y: place.y + place.height / 2 })
  await page.locator('.ghost').waitFor() // A busy machine lifts late

  /** Not waited for one by one: a finger moves with every frame. @type {Promise<unknown>[]} */
  const moves = []
  const before = await spent()
  for (let move = 0; move < MOVES; move++) {
    const turn = (move / MOVES) * 2 * Math.PI
    const x = grid.x + grid.width * (0.5 + 0.3 * Math.sin(3 * turn))
    const y = grid.y + grid.height * (0.5 + 0.4 * Math.sin(2 * turn))
    moves.push(touch('touchMove', { x, y }))
    await page.waitForTimeout(FRAME_MS)
  }
  await Promise.all(moves)
  const cost = (await spent()) - before
  await touch('touchEnd')
  await page.waitForTimeout(SETTLE_MS)
  return cost / MOVES
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function dragRows(openPage, address) {
  const page = await openPage(address)
  await page.addInitScript(() => {
    const widget = {
      id: 'widget:note_1',
      type: 'widget',
      page: 2,
      gridIndex: 0,
      widgetKey: 'note',
      w: 2,
      h: 2,
    }
    localStorage.setItem('rerev_launcher_v1', JSON.stringify({ blocks: [widget] }))
  })
  await page.goto('/')
  await page.locator('[data-grid="2"]').waitFor()
  await page.evaluate(() => {
    const home = /** @type {any} */ (window)
    home.__switchHomePage(1)
    for (let id = 1; id <= 7; id++) home.__addGameIcon({ id: `g${id}`, name: `游戏 ${id}` })
  })
  await page.waitForTimeout(1500)
  const rows = [
    { name: 'a frame of dragging an app', value: await costOfDrag(page, '[data-block="app:wallet"]') },
    { name: 'a frame of dragging a widget', value: await costOfDrag(page, '[data-block^="widget:"]') },
  ].map((row) => ({ ...row, limit: 4, unit: 'ms' }))
  await page.context().close()
  return rows
}
