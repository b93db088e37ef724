// The mini-games in their costliest skin, while they are played without a break.
import { threadClock } from './support/pageTime.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */
/** @typedef {import('@playwright/test').Page} Page */

const TURNS = 24
const TURN_MS = 150
const FRAME_MS = 1000 / 60
const arrows = ['ArrowUp', 'ArrowLeft', 'ArrowDown', 'ArrowRight']

/** @type {Record<string, (page: Page, turn: number) => Promise<unknown>>} */
const players = {
  g2048: (page, turn) => page.keyboard.press(arrows[turn % 4] ?? ''),
  snake: (page, turn) => page.keyboard.press(turn === 0 ? 'Space' : (arrows[turn % 4] ?? '')),
  puzzle: (page, turn) => page.touchscreen.tap(60 + (turn % 4) * 90, 265 + (Math.floor(turn / 4) % 4) * 90),
  flip: (page, turn) => page.touchscreen.tap(60 + (turn % 4) * 90, 240 + (Math.floor(turn / 4) % 5) * 90),
  blackjack: (page, turn) => page.evaluate(`document.getElementById('${turn % 4 ? 'hit' : 'deal'}').click()`),
  async paint(page, turn) {
    await page.mouse.move(40, 280 + turn * 10)
    await page.mouse.down()
    await page.mouse.move(340, 520 - turn * 10, { steps: 9 })
    await page.mouse.up()
  },
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function gamesRows(openPage, address) {
  const page = await openPage(address)
  await page.addInitScript(() => {
    for (const game of ['2048', 'snake', 'puzzle', 'flip', 'bj', 'paint'])
      localStorage.setItem(`rerev_${game}_skin`, 'neon')
    localStorage.setItem('rerev_bj_seen', '1')
  })
  const spent = await threadClock(page)
  const rows = []
  for (const [id, play] of Object.entries(players)) {
    await page.goto(`/games/${id}.html`)
    const before = await spent()
    for (let turn = 0; turn < TURNS; turn++) {
      await play(page, turn)
      await page.waitForTimeout(TURN_MS)
    }
    // The turns take longer than their waits, so this counts too few frames rather than too many
    const frames = (TURNS * TURN_MS) / FRAME_MS
    rows.push({
      name: `a frame of the game ${id}`,
      value: ((await spent()) - before) / frames,
      limit: 4,
      unit: 'ms',
    })
  }
  await page.context().close()
  return rows
}
