/*
 * Holds the built client to its size limits, and checks that the login page requests exactly the
 * scripts counted for it.
 */
import { builtScripts, sizeRows } from '../tools/sizes.mjs'
import { expect, test } from './support/support.ts'

test('the login page, home and every screen keep their size limits', () => {
  const rows = sizeRows()
  // An incomplete list could pass the limit check below, so one known row must be present.
  expect(rows.map(({ name }) => name)).toContain('first visit of conversation/ChatView.vue adds')
  expect(rows.filter(({ value, limit }) => value > limit)).toEqual([])
})

test('the login page loads no script beyond those that were counted', async ({ page }) => {
  const loaded: string[] = []
  page.on('request', (request) => loaded.push(...(/assets\/.*\.js$/.exec(request.url()) ?? [])))
  await page.goto('/', { waitUntil: 'networkidle' })
  await expect(page.getByLabel('手机号')).toBeVisible()
  expect(loaded.sort()).toEqual(Object.keys(builtScripts().login).sort())
})
