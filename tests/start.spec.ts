import { expect, test } from './support.ts'

test('the host page opens', async ({ page }) => {
  await page.goto('/')
  await expect(page.locator('#app')).toContainText('vu')
})
