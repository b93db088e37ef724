/*
 * Follows one character's life panel from being switched on, through its first letter, to the
 * locked diary and back into the chat. The panel's code is deliberately delivered late, to show
 * that a tap made before it arrives still opens the panel.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../support/support.ts'

const openLifePanel = (page: Page) => page.getByRole('button', { name: '生活', exact: true }).click()

test('a life is switched on from a chat, writes a letter, and keeps its diary locked', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  // The tap comes before the panel's code
  let releaseCode = () => {}
  // The executor runs at once, so releaseCode is the real resolver before the route can be used.
  const tapped = new Promise<void>((resolve) => {
    releaseCode = resolve
  })
  await page.route('**/RootLifePanel*.js', (route) => tapped.then(() => route.continue()))
  await page.goto('/#/chat/顾砚')
  await openLifePanel(page)
  releaseCode()
  await page.getByRole('button', { name: '去开启' }).click()
  await page.getByRole('button', { name: '开启', exact: true }).click()
  await page.getByRole('button', { name: '确认开启' }).click()
  await expect(page.getByText(/^顾砚 .*已在世界生活1天$/)).toBeVisible()

  await page.getByRole('button', { name: '还有 1 封新信' }).click()
  // Opening the letter sends this request, so waiting starts before the click. The unread count is
  // checked after the answer.
  const marked = page.waitForResponse('**/letters/read')
  await page.getByRole('button', { name: /第一封信.*月/ }).click()
  await expect(page.getByRole('dialog')).toContainText('——顾砚')
  await marked
  await page.getByRole('button', { name: '关闭' }).click()
  await expect(page.getByText('全部已读')).toBeVisible()

  await page.goto('/#/')
  // Chooses whose diary the page opened next will show.
  await page.evaluate(() => localStorage.setItem('life_last_agent', '顾砚'))
  await page.goto('/#/diary-letters')
  await expect(page.getByText('这是 ta 的心里话……')).toBeVisible()
  await page.getByRole('button', { name: '去找 ta 聊天' }).click()
  await expect(page).toHaveURL(/\/chat\//)
  await openLifePanel(page)
  await expect(page.getByRole('dialog', { name: '生活' })).toContainText('进行中')
})
