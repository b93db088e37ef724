/*
 * Follows a pet through hunger, feeding, a trial of another pet, death and a new start. Each test
 * seeds the pet's record before the client loads and then works through the panel, so the
 * percentages shown follow from the seeded satiety.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test.use({ openRoutes: true })

test('a hungry pet is fed with credits, and another one is tried out', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page, { storage: { rerev_pet_unlocked: '{"shuang":true}', rerev_pet_v2: '{"satiety":50}' } })
  await page.goto('/#/pet-panel')
  await page.getByRole('button', { name: '它饿了 · 喂它' }).click()
  await expect(page.getByText(/当前积分 [1-9]/)).toBeVisible()
  // The cola adds 20 to the seeded satiety of 50, which is enough for the pet to count as full.
  await page.getByRole('button', { name: /^可乐/ }).click()
  await expect(page.getByText('70% · 饱了')).toBeVisible()

  await page.getByText('设置', { exact: true }).click()
  await page.getByRole('button', { name: '试用' }).first().click()
  await page.getByRole('button', { name: '开始试用' }).click()
  await expect(page.getByText(/柴 试用中 · 剩余/)).toBeVisible()
  await page.getByRole('button', { name: '柴', exact: true }).click()
  await expect(page.getByRole('button', { name: '柴 ✎' })).toBeAttached()
  expect(errors).toEqual([])
})

test('the back key leaves the page of a dead pet, whose dialog comes again', async ({ page, newUser }) => {
  await newUser(page, { storage: { rerev_pet_v2: '{"alive":false,"satiety":0}' } })
  await page.goto('/#/pet-panel')
  await expect(page.getByText('墨 饿死了……')).toBeVisible()
  await page.evaluate('__rerevGoBack()')
  await expect(page).not.toHaveURL(/pet-panel/)
  // Leaving by the back key mustn't settle the death: the dialog has to return until a new pet is
  // taken, which starts at 100%.
  await page.goto('/#/pet-panel')
  await page.getByRole('button', { name: '重新养一只' }).click()
  await expect(page.getByText('100% · 饱饱的')).toBeVisible()
})
