// The claw machine during a dive and a swinging carry, and after its dialog has closed.
import { threadClock } from './support/pageTime.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function clawRows(openPage, address) {
  const page = await openPage(address)
  // Registered before `goto`, so the page's own scripts already find the counting wrapper. It
  // counts requests, not drawn frames: two loops that both ask within one frame add two.
  await page.addInitScript(() => {
    const request = requestAnimationFrame
    const counted = Object.assign(window, { frameRequests: 0 })
    window.requestAnimationFrame = (step) => {
      counted.frameRequests++
      return request(step)
    }
  })
  const spent = await threadClock(page)
  // Both numbers are running totals, so a stretch is the difference between two samples.
  async function used() {
    const ms = await spent()
    return { ms, frames: Number(await page.evaluate('window.frameRequests')) }
  }

  await page.goto('/#/square')
  await page.getByRole('tab', { name: '抽奖' }).click()
  await page.getByRole('button', { name: '去抓娃娃' }).click()
  await page.getByTitle('投币').click()
  await page.getByRole('button', { name: /^1 枚/ }).click()
  await page.getByText('🪙 ×1').waitFor()
  await page.getByRole('button', { name: 'Grab' }).click()
  // Sampled after the coin and the click on Grab, which keeps loading and buying out of the
  // result. If 900 ms and 300 requests follow until `played`, the row shows 3 ms.
  const before = await used()
  await page.keyboard.down('ArrowLeft')
  await page.waitForTimeout(5000)
  const played = await used()

  await page.keyboard.press('Escape')
  // Frames asked for while the dialog is still leaving must not count, since the limit afterwards
  // is 0 and a request from anywhere in the page would exceed it.
  await page.locator('.clawcap').waitFor({ state: 'detached' })
  const closed = await used()
  await page.waitForTimeout(1000)
  const later = await used()
  await page.context().close()
  return [
    {
      name: 'a frame of the claw machine',
      value: (played.ms - before.ms) / (played.frames - before.frames),
      limit: 4,
      unit: 'ms',
    },
    { name: 'frames of the closed claw machine', value: later.frames - closed.frames, limit: 0, unit: '' },
  ]
}
