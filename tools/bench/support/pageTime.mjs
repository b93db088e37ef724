// What the page's own thread spends. Time on the processor is counted, so other programs hardly show in it.

/** @typedef {import('@playwright/test').Page} Page */

export const FRAMES = 240

/**
 * Gives a function that reads the milliseconds spent so far: all of the thread's, or only those of its tasks.
 * @param {Page} page @param {'ThreadTime' | 'TaskDuration'} [metric]
 */
export async function threadClock(page, metric = 'ThreadTime') {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === metric)?.value ?? 0) * 1000
  }
}

/** Milliseconds that `act` costs. @param {Page} page @param {() => Promise<unknown>} act */
export async function work(page, act) {
  // The first locator after a load makes the page compile the test driver's own script, which no user pays for
  await page.locator('body').waitFor()
  const spent = await threadClock(page, 'TaskDuration')
  const before = await spent()
  await act()
  return (await spent()) - before
}

/**
 * Seconds that it costs to open a screen in a freshly loaded client. Its code is in the browser's cache, as it is for
 * everybody who has been there before. `prepare` runs last before the measurement.
 * @param {Page} page @param {string} hash @param {string} shown @param {() => Promise<unknown>} [prepare]
 */
export async function openingTime(page, hash, shown, prepare) {
  const isOpen = () => page.locator(shown).last().waitFor()
  await page.goto(`/${hash}`)
  await isOpen()
  await page.goto('/#/characters')
  await page.reload({ waitUntil: 'networkidle' })
  await prepare?.()
  const ms = await work(page, async () => {
    await page.evaluate((path) => location.assign(path), hash)
    await isOpen()
    await page.waitForTimeout(100)
  })
  return ms / 1000
}

/** Draws many frames; the chat is scrolled back by `step` pixels before each. @param {Page} page @param {number} step */
export const drawFrames = (page, step) =>
  page.evaluate(
    async ([frames = 0, pixels = 0]) => {
      const list = document.querySelector('.list')
      for (let frame = 0; list && frame < frames; frame++) {
        if (pixels) list.scrollTop -= pixels
        await new Promise((resolve) => requestAnimationFrame(resolve))
      }
    },
    [FRAMES, step],
  )

/**
 * The limits that hold for every kind of chat. `scrolling` and `growing` are the work of `drawFrames`.
 * @param {string} name @param {{ opening: number, elements: number, scrolling: number, growing: number }} measured
 */
export const chatLimitRows = (name, { opening, elements, scrolling, growing }) => [
  { name: `${name}, opening`, value: opening, limit: 0.15, unit: 's' },
  { name: `${name}, elements`, value: elements, limit: 3000, unit: '' },
  { name: `${name}, scrolling`, value: scrolling / FRAMES, limit: 4, unit: 'ms a frame' },
  { name: `${name}, a reply grows`, value: growing / FRAMES, limit: 2, unit: 'ms a frame' },
]

/** Gives a function that sends one event of a finger. @param {Page} page */
export async function finger(page) {
  const session = await page.context().newCDPSession(page)
  /** @param {'touchStart' | 'touchMove' | 'touchEnd'} type @param {{ x: number, y: number }[]} touchPoints */
  return (type, ...touchPoints) => session.send('Input.dispatchTouchEvent', { type, touchPoints })
}
