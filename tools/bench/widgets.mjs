// A home page full of clocks and moving widgets: left alone, behind another screen, and under a drag.
import { costOfDrag } from './drag.mjs'
import { threadClock } from './support/pageTime.mjs'

const WATCH_MS = 8000
const kinds = ['flip', 'analog', 'digital', 'cat', 'fish', 'wheel']

/** The share of a core that the page's own thread takes. @param {import('@playwright/test').Page} page */
async function idleShare(page) {
  const spent = await threadClock(page)
  await page.waitForTimeout(8000) // Until the work of the start is over
  const before = await spent()
  await page.waitForTimeout(WATCH_MS)
  return (((await spent()) - before) / WATCH_MS) * 100
}

/** Counted, since no work at all can't be told from noise in processor time. @param {import('@playwright/test').Page} page */
async function changesWhileHidden(page) {
  await page.evaluate(`window.widgets = [...document.querySelectorAll('[data-widget]')]`)
  await page.goto('/#/policy/disclaimer')
  await page.locator('[data-grid="5"]').waitFor({ state: 'detached' })
  const watch = `new Promise((resolve) => {
    let changes = 0
    const observer = new MutationObserver((records) => { changes += records.length })
    for (const widget of widgets) observer.observe(widget, { subtree: true, childList: true, attributes: true, characterData: true })
    setTimeout(() => resolve(changes), 3000)
  })`
  return Number(await page.evaluate(watch))
}

/** @param {import('./support/visit.mjs').OpenPage} openPage @param {string} address @returns {Promise<import('./support/visit.mjs').Row[]>} */
export async function widgetsRows(openPage, address) {
  const page = await openPage(address)
  const blocks = kinds.map((widgetKey) => ({
    id: `widget:${widgetKey}`,
    type: 'widget',
    page: 5,
    widgetKey,
    w: 2,
    h: 2,
  }))
  await page.addInitScript(
    (text) => localStorage.setItem('rerev_launcher_v1', text),
    JSON.stringify({ blocks }),
  )
  await page.goto('/')
  await page.locator('[data-grid="5"]').waitFor()
  await page.evaluate('__switchHomePage(document.querySelectorAll("[data-grid]").length)')
  const shown = await idleShare(page)
  const drag = await costOfDrag(page, '[data-block="widget:analog"]', 5)
  const hidden = await changesWhileHidden(page)
  await page.context().close()
  return [
    { name: 'a page of widgets, idle', value: shown, limit: 2, unit: '% of a core' },
    { name: 'the same behind another screen', value: hidden, limit: 0, unit: 'redraws' },
    { name: 'a frame of dragging over a page of widgets', value: drag, limit: 4, unit: 'ms' },
  ]
}
