// Page turns of the story plaza's preview book.
import { openRoutesBuild } from '../../tests/support/service.mjs'
import { work } from './support/pageTime.mjs'
import { withService } from './support/visit.mjs'

/** @param {import('@playwright/test').Page} page */
async function measure(page) {
  await page.addInitScript(() => {
    localStorage.setItem('rerev_story_gate_v2', '1')
    // Without WebGL a book opens as the preview
    HTMLCanvasElement.prototype.getContext = () => null
  })
  await page.goto('/#/story-plaza')
  for (const name of ['最后一班渡船', '翻开《最后一班渡船》'])
    await page.getByRole('button', { name, exact: true }).click()
  await page.getByRole('button', { name: '下一页' }).waitFor()

  let frames = 0
  const cost = await work(page, async () => {
    // Tapped and counted inside the page, so that the driver's own polling isn't measured
    frames = await page.evaluate(async () => {
      let drawn = 0
      for (const label of ['下一页', '下一页', '上一页', '上一页']) {
        document.querySelector(`[aria-label="${label}"]`)?.dispatchEvent(new MouseEvent('click'))
        do {
          await new Promise(requestAnimationFrame)
          drawn++
        } while (document.querySelector('.grabfold[data-turning]'))
      }
      return drawn
    })
  })
  await page.context().close()
  if (frames < 20) throw new Error('The pages did not turn')
  return [{ name: 'a frame of a page turn', value: cost / frames, limit: 4, unit: 'ms' }]
}

/** The plaza is closed in the ordinary build, so this needs a service of its own. @param {import('./support/visit.mjs').OpenPage} openPage */
export async function pageTurnRows(openPage) {
  return withService({}, async (address) => measure(await openPage(address)), openRoutesBuild())
}
