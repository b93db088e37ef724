// The prize wheel and the prize grid, while they run and after their dialog was closed.
import { threadClock } from './support/pageTime.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */
/** @typedef {import('@playwright/test').Page} Page */

const SETTLE_MS = 500

/** Counts the frames for which the page has asked. Runs in the page. */
function countFrames() {
  const request = window.requestAnimationFrame.bind(window)
  const times = new Set()
  Object.assign(window, { frameTimes: times })
  window.requestAnimationFrame = (step) =>
    request((time) => {
      times.add(time)
      step(time)
    })
}

/** Frames, and milliseconds of the page's own thread, over a stretch of time. @param {Page} page @param {number} ms */
async function measure(page, ms) {
  const spent = await threadClock(page)
  const sample = async () => {
    const frames = await page.evaluate(() => /** @type {any} */ (window).frameTimes.size)
    return { frames, spent: await spent() }
  }
  const before = await sample()
  await page.waitForTimeout(ms)
  const after = await sample()
  return { frames: after.frames - before.frames, spent: after.spent - before.spent }
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function drawsRows(openPage, address) {
  const page = await openPage(address)
  await page.addInitScript(countFrames)
  await page.goto('/#/square')
  const rows = []
  const games = [
    { name: 'wheel', card: '幸运转盘', button: /^抽奖/ },
    { name: 'grid', card: '好运九宫格', button: '开始' },
  ]
  for (const { name, card, button } of games) {
    await page.getByRole('button', { name: card }).click()
    await page.getByRole('img', { name: /奖品：.+/ }).waitFor()
    await page.getByRole('dialog').getByRole('button', { name: button }).click()
    // Short of a whole draw, so that the dialog closes over a running one
    const running = await measure(page, 4200)
    await page.getByRole('button', { name: '关闭' }).dispatchEvent('click')
    await page.waitForTimeout(SETTLE_MS)
    const closed = await measure(page, 1000)
    rows.push(
      { name: `a frame of the prize ${name}`, value: running.spent / running.frames, limit: 4, unit: 'ms' },
      { name: `frames of the closed ${name}`, value: closed.frames, limit: 0, unit: '' },
    )
  }
  await page.context().close()
  return rows
}
