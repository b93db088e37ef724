/*
 * Switches on a character's moments, publishes a post with a picture and waits for the character
 * to react. The character must be switched on before the post, and the reaction arrives in its own
 * time, so the page is reloaded until it shows.
 */
import { expect, test } from '../support/support.ts'

test('a character is switched on, posts, and reacts to a post with a picture', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/moments')
  await page.getByRole('button', { name: '管理', exact: true }).click()
  await page.getByRole('button', { name: /顾砚.*未开启/ }).click()
  await page.getByRole('button', { name: '✨ 开启朋友圈' }).click()
  await expect(page.getByText('✅ 顾砚 的朋友圈已开启')).toBeVisible()
  await expect(page.getByRole('button', { name: '✨ 开启朋友圈' })).toBeHidden()
  await page.getByRole('button', { name: '返回' }).click()

  await page.getByRole('button', { name: '发一条朋友圈' }).click()
  await page.getByPlaceholder('这一刻的想法…').fill('今天看到一只猫')
  // The path is relative to the working directory, so the tests have to be started from the
  // project's root.
  await page.getByRole('dialog').locator('input[type=file]').setInputFiles('client/public/pictures/cat.webp')
  await expect(page.getByRole('button', { name: '移除图片' })).toBeVisible()
  await page.getByRole('button', { name: '谁可以看' }).click()
  await page.getByRole('button', { name: '@顾砚' }).click()
  await page.getByRole('button', { name: '发表' }).click()

  const own = page.getByRole('article').filter({ hasText: '今天看到一只猫' })
  await expect(own.getByRole('button', { name: '查看图片 1' })).toBeVisible()
  // The page itself would look again only after eight seconds
  await expect(async () => {
    await page.reload()
    await expect(own.getByTitle('回复')).toBeVisible({ timeout: 3000 })
  }).toPass()
  await page.getByTitle('赞', { exact: true }).last().click()
  // The button's text is the number of likes, here just the user's own.
  await expect(page.getByRole('button', { name: '取消赞' })).toHaveText('1')
})
