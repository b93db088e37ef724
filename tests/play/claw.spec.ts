/*
 * Plays the claw machine with a fixed prize and checks what the client makes of the claim's
 * answer. `deliverOnlyToy` replaces the machine's configuration and the claim, then plays one
 * round up to the drop. Each test passes the fields of the claim that decide the outcome and looks
 * at the screen afterwards.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../support/support.ts'

// Toys lie in place at once and the game runs faster
test.use({ contextOptions: { reducedMotion: 'reduce' } })

/** Buys a coin at a machine whose only toy lies right under the claw, and delivers it. */
async function deliverOnlyToy(page: Page, claim: object) {
  test.slow() // The game advances by frames, which a busy machine draws less often
  const prize = { name: '<b>小熊', type: 'fragment', probability: 1 }
  await page.route('**/claw-config', (route) =>
    route.fulfill({ json: { success: true, config: { cost: 10 }, prizes: [prize] } }),
  )
  // `claim` is spread last, so its fields win over the ones given here.
  await page.route('**/claw/claim', (route) => route.fulfill({ json: { success: true, prize, ...claim } }))
  await page.goto('/#/square')
  await page.getByRole('tab', { name: '抽奖' }).click()
  await page.getByRole('button', { name: '去抓娃娃' }).click()
  // The name is cut to four characters and its tag stays plain text: `<b>小熊` shows as `<b>小`.
  await expect(page.locator('.clawcap-sub')).toHaveText('用爪子抓起 <b>小')
  // Without a coin, this first press leads to the purchase; the second one, after it, spends the
  // coin.
  await page.getByRole('button', { name: 'Grab' }).click()
  await page.getByRole('button', { name: /^1 枚/ }).click()
  await expect(page.getByText('🪙 ×1')).toBeVisible()
  await page.getByRole('button', { name: 'Grab' }).click()
  await page.getByRole('button', { name: 'Drop the toy 投放' }).click()
  await expect(page.getByText('🪙 ×0')).toBeVisible()
}

test('won fragments fill the bar and unlock the next pet', async ({ page, newUser }) => {
  // 97 fragments and the 5 won make 102. Unlocking takes 100, which leaves the 2 shown below, too
  // few for the next pet.
  await newUser(page, { storage: { rerev_pet_fragments: '97' } })
  await deliverOnlyToy(page, { won: true, fragment_gain: 5 })
  await page.getByRole('button', { name: '收下奖励' }).click()
  await page.getByRole('button', { name: '解锁低级桌宠' }).click()
  await expect(page.getByText('碎片 2 / 100')).toBeVisible()
  await expect(page.getByRole('button', { name: '解锁中级桌宠' })).toBeDisabled()
})

test('a claim that is not won takes the prize back', async ({ page, newUser }) => {
  await newUser(page)
  // The request itself succeeds here; `won` alone decides that the prize is lost.
  await deliverOnlyToy(page, { won: false })
  await expect(page.getByText('没抓住，下次加油！')).toBeVisible()
  await expect(page.getByRole('button', { name: '收下奖励' })).toBeHidden()
  await expect(page.getByRole('button', { name: '等待中…' })).toBeVisible()
  // The round has to end completely, so that another can begin.
  await expect(page.getByRole('button', { name: 'Grab' })).toBeEnabled()
})
