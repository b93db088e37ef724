/*
 * Takes a backup through the dialogs, destroys a record and restores it with the recovery code,
 * then deletes an account and looks for remains. Both tests pass through a reload that the client
 * itself starts, so they wait for the load event together with the click that causes it.
 */
import { spokenReplies } from '../support/spokenReplies.ts'
import { errorsOf, expect, test } from '../support/support.ts'

test('a first backup shows its recovery code, which restores it; the password outlives the reload', async ({
  page,
  newUser,
}) => {
  test.slow() // Deriving a key from the password takes its time
  const errors = errorsOf(page)
  // Buttons of one name can stand on the page and in a dialog; the last in the document is taken.
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  const answer = async (text: string) => {
    await page.getByRole('dialog').locator('input').fill(text)
    await tap('确定')
  }
  await newUser(page, { storage: { zq_remarks: '{"顾砚":"阿砚"}' } })
  await page.goto('/#/account/backup')
  await tap('立即备份')
  await tap('确定')
  await answer('lantern7')
  const notice = page.getByText('请截图保存恢复码')
  await expect(notice).toBeVisible({ timeout: 15_000 })
  // The first run of at least 20 letters, digits, underscores or hyphens in the notice is taken
  // for the code.
  const code = /[\w-]{20,}/.exec(await notice.innerText())?.[0] ?? ''
  await tap('确定')
  await expect(page.getByText('✅ 备份成功，消耗 10 积分')).toBeVisible()

  // With the remark gone, only the restore can bring it back.
  await page.evaluate(() => localStorage.removeItem('zq_remarks'))
  await tap('从云端恢复')
  await tap('确定')
  await Promise.all([page.waitForEvent('load'), answer(code)])
  expect(await page.evaluate(() => localStorage.getItem('zq_remarks'))).toContain('阿砚')

  // No password is typed this time: the one from before the reload has to serve.
  await tap('立即备份')
  await tap('确定')
  await expect(page.getByText('✅ 备份成功')).toBeVisible({ timeout: 15_000 })
  expect(errors).toEqual([])
})

test('a deleted account leaves nothing on the device, and no login', async ({ page, newUser }) => {
  await newUser(page, { storage: { rerev_private_chat_a: '[]' } })
  await page.goto('/#/account/privacy')
  await spokenReplies(page, '|外婆|晚安')
  await page.getByRole('button', { name: '注销账号' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  // The second question has a button of the same name, so its text must be there before the next
  // click.
  await expect(page.getByText('最后确认：')).toBeVisible()
  // The storage is read as the client leaves: at the next start the test's login would be written again
  await page.evaluate(() =>
    addEventListener('pagehide', () => {
      sessionStorage.setItem('keysLeft', JSON.stringify(Object.keys(localStorage)))
    }),
  )
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: '确定' }).click()])
  expect(await page.evaluate(() => sessionStorage.getItem('keysLeft'))).toBe('[]')
  expect(await spokenReplies(page)).toEqual([])
  await expect(page).toHaveURL(/#\/$/)
  // This request carries the page's cookies, so 401 means that the login itself has ended.
  expect((await page.request.get('/api/backup/plan')).status()).toBe(401)
})
