// A story of 1,000 turns: opening it, and the reveal of one more turn.
import { openRoutesBuild } from '../../tests/support/service.mjs'
import { drawFrames, FRAMES, work } from './support/pageTime.mjs'
import { withService } from './support/visit.mjs'

const TURNS = 1000
const narration = '雾从江面漫上石阶，售票亭的灯只照得见三步远。你递过钱，窗口里推出来两张票。'.repeat(4)

/** @param {import('@playwright/test').Page} page @param {string} address */
async function measure(page, address) {
  const created = await page
    .context()
    .request.post('/api/story/create', { headers: { origin: address }, data: { preset_id: 'ferry' } })
  const { story } = await created.json()
  const round = [
    { role: 'user', text: '上船' },
    { role: 'narration', text: narration },
    { role: 'char', name: '阿婆', text: '坐稳了。' },
  ]
  // Repeats the same three objects for each round, so 1,000 turns become 3,000 entries.
  story.turns = Array.from({ length: TURNS }, () => round).flat()

  await page.goto('/#/story')
  const resume = page.getByRole('button', { name: /继续上次/ })
  await resume.waitFor()
  await page.evaluate((id) => localStorage.setItem(`st_front_${id}`, '1'), story.id)
  // The long story exists only in this faked answer; the service keeps the short one that it
  // created. The route has to be in place before `resume` is tapped, or the page could load the
  // short story.
  await page.route(`**/api/story/${story.id}`, (route) => route.fulfill({ json: { story } }))
  // The whole narration arrives as one event followed by the end mark, so no time for writing the
  // text enters the measurement.
  await page.route('**/stream', (route) =>
    route.fulfill({
      body: `data: ${JSON.stringify({ type: 'narration', text: narration })}\n\ndata: [DONE]\n\n`,
    }),
  )

  const opening = await work(page, async () => {
    await resume.tap()
    await page.locator('.entry').last().waitFor()
    await page.waitForTimeout(100)
  })
  await page.locator('.story-chip').first().tap()
  await page.locator('.caret').waitFor()
  // Counting starts once the caret is on the page. A step of 0 draws the frames without scrolling.
  const revealing = await work(page, () => drawFrames(page, 0))
  await page.context().close()
  // `work` gives milliseconds: 120 would become 0.12 s for the opening, and 480 over 240 frames
  // would become 2 ms a frame.
  return [
    { name: `story of ${TURNS} turns, opening`, value: opening / 1000, limit: 0.15, unit: 's' },
    { name: `story of ${TURNS} turns, reveal`, value: revealing / FRAMES, limit: 2, unit: 'ms a frame' },
  ]
}

/** The story routes are closed in the ordinary build, so this needs a service of its own. @param {import('./support/visit.mjs').OpenPage} openPage */
export async function storyRows(openPage) {
  return withService({}, async (address) => measure(await openPage(address), address), openRoutesBuild())
}
