/*
 * Checks that two older pages hold on to what was done there: a tier and a scroll position in the
 * long settings, and a signature that is still being saved when the user leaves.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('the long settings page keeps a tier, and its place over a visit to a policy', async ({
  page,
  newUser,
}) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/settings?anchor=memory2')
  await page.getByRole('button', { name: /高级档/ }).click()
  await expect(page.getByText('默认档位已切换至高级档')).toBeVisible()

  await page.goto('/#/settings')
  // A change of the hash alone keeps the document, and with it the chosen tier in memory. After a
  // reload it must come from what was saved.
  await page.reload()
  await page.getByRole('button', { name: /记忆提升/ }).click()
  await expect(page.getByRole('button', { name: /高级档/ })).toHaveAttribute('aria-pressed', 'true')
  await page.getByRole('button', { name: '保存设置' }).scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: /^免责声明/ }).click()
  await expect(page).toHaveURL(/policy\/disclaimer/)
  await page.goBack()
  // The place is put back some time after the address has changed, hence the polling. More than
  // 100 pixels is enough to tell it from the top.
  await expect
    .poll(() =>
      page
        .locator('.kit-page-scroller')
        .last()
        .evaluate((box) => box.scrollTop),
    )
    .toBeGreaterThan(100)
  expect(errors).toEqual([])
})

test('a signature is saved although the user leaves at once', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/profile-old')
  await page.getByPlaceholder('填写签名').fill('今晚看月亮')
  // Waits for the answer to the very request that carries the signature. It is set up before
  // leaving, so that a quick save isn't missed.
  const saved = page.waitForResponse(
    (response) => response.request().postData()?.includes('今晚看月亮') ?? false,
  )
  await page.getByRole('button', { name: /^客服/ }).click()
  await saved
  await page.goto('/#/profile-old')
  await expect(page.getByPlaceholder('填写签名')).toHaveValue('今晚看月亮')
  expect(errors).toEqual([])
})
