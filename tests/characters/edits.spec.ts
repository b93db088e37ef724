/*
 * Guards what a user has typed or saved against being lost: to a second device, a failed load, a
 * way back, a reset or an expired login. The tests mostly fill the character editor, disturb it
 * and compare the fields afterwards. openEditor and save each wait for their result, so the steps
 * after them start from a settled screen.
 */
import { type Browser, type BrowserContextOptions, expect, type Page } from '@playwright/test'
import { logIn } from '../support/login.mjs'
import { test } from '../support/support.ts'

/** The same account on another device. */
async function secondDevice(
  browser: Browser,
  service: string,
  user: Parameters<typeof logIn>[2],
  options: BrowserContextOptions,
) {
  // A context has its own cookies and storage, which makes it a separate device. It is logged in
  // before its first page opens.
  const context = await browser.newContext({ ...options, baseURL: service })
  await logIn(context, service, user)
  return context.newPage()
}

const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }

async function openEditor(page: Page) {
  await page.goto(`/#/edit?slug=${encodeURIComponent('林小满')}`)
  // Both texts must have been loaded before a test types into them or compares them.
  await expect(page.getByLabel('人物性格')).toBeEnabled()
  await expect(page.getByLabel('共同回忆')).toBeEnabled()
}

async function save(page: Page) {
  await page.getByRole('button', { name: '保存修改' }).tap()
  await expect(page.getByText('保存成功')).toBeVisible()
}

test('two devices that edit one character in turn keep each other’s changes', async ({
  page,
  browser,
  newUser,
  service,
}) => {
  const user = await newUser(page)
  const other = await secondDevice(browser, service, user, phone)
  await openEditor(page)
  // Both editors are open before either saves. The first page still shows the old personality when
  // it saves its age, so sending every field would undo the other device's change.
  await openEditor(other)
  await other.getByLabel('人物性格').fill('话少，爱笑')
  await other.getByLabel('你的印象').fill('像夏天')
  await save(other)
  await page.getByLabel('年龄').fill('25')
  // Emptying a field is a change too and must reach the other device as an empty text.
  await page.getByLabel('共同回忆').fill('')
  await save(page)

  await other.reload()
  await expect(other.getByLabel('人物性格')).toHaveValue('话少，爱笑')
  await expect(other.getByLabel('你的印象')).toHaveValue('像夏天')
  await expect(other.getByLabel('年龄')).toHaveValue('25')
  await expect(other.getByLabel('共同回忆')).toHaveValue('')
  await other.context().close()
})

test('a persona that could not be read survives a save, and can be read again', async ({ page, newUser }) => {
  await newUser(page)
  await openEditor(page)
  const persona = await page.getByLabel('人物性格').inputValue()
  // An empty persona would make the comparison at the end meaningless.
  expect(persona).not.toBe('')
  await page.route('**/persona', (route) => route.abort())
  await page.reload()
  // openEditor is no use here, as it would wait for the persona that cannot arrive. Only the other
  // text is awaited.
  await expect(page.getByLabel('共同回忆')).toBeEnabled({ timeout: 30_000 })
  await page.getByLabel('年龄').fill('26')
  await save(page)
  await page.unroute('**/persona')
  await page.getByRole('button', { name: '重试' }).tap()
  // The old text is back, so saving the age did not overwrite the persona with the empty field.
  await expect(page.getByLabel('人物性格')).toHaveValue(persona)
})

test('a screen with unsaved text is left only after a question, by every way back', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  // Puts a screen into the history that the editor can go back to.
  await page.goto('/#/characters')
  await page.getByText('林小满').first().waitFor()
  await openEditor(page)
  await page.getByLabel('人物性格').fill('话少，爱笑')
  const question = page.getByText('写好的内容还没有保存')
  // The browser's own back and the app's global function must both ask. Cancelling restores the
  // state in which the second round begins.
  for (const goBack of [() => page.goBack(), () => page.evaluate('__rerevGoBack()')]) {
    await goBack()
    await expect(question).toBeVisible()
    await page.getByRole('button', { name: '取消' }).tap()
    await expect(question).toBeHidden()
    await expect(page.getByLabel('人物性格')).toHaveValue('话少，爱笑')
  }
  await save(page)
  await page.evaluate('__rerevGoBack()')
  await expect(page.getByLabel('人物性格')).toBeHidden()
  await expect(question).toBeHidden()
})

test('a reset asks before it discards what was typed', async ({ page, newUser }) => {
  await newUser(page)
  const question = page.getByText('写好的内容还没有保存')
  const editors = [
    { path: `/#/edit?slug=${encodeURIComponent('林小满')}`, field: '人物性格' },
    { path: '/#/agent?tab=create', field: '人物设定' },
  ]
  for (const { path, field } of editors) {
    await page.goto(path)
    const box = page.getByLabel(field)
    await expect(box).toBeEnabled()
    const before = await box.inputValue()
    const reset = page.getByRole('button', { name: '重置' })
    await box.fill('话少，爱笑')
    await reset.tap()
    await question.waitFor()
    await page.getByRole('button', { name: '取消' }).tap()
    await expect(box).toHaveValue('话少，爱笑')
    await reset.tap()
    await page.getByRole('button', { name: '不保存' }).tap()
    await expect(box).toHaveValue(before)
    // Nothing differs from the saved text any more, so this reset has nothing to ask about.
    await reset.tap()
    await expect(question).toBeHidden()
  }
})

test('what was typed when the login ran out is there after the next one', async ({ page, newUser }) => {
  const user = await newUser(page)
  const places = [
    { path: `/#/chat/${encodeURIComponent('林小满')}`, field: '消息' },
    { path: `/#/edit?slug=${encodeURIComponent('林小满')}`, field: '人物性格' },
  ]
  for (const { path, field } of places) {
    await page.goto(path)
    const box = page.getByLabel(field, { exact: true })
    await expect(box).toBeEnabled()
    await box.fill('话少，爱笑')
    await page.route('**/api/**', (route) => route.fulfill({ status: 401, json: { error: '未登录' } }))
    // A single refused request is enough to bring up the login form.
    await page.evaluate(() => fetch('/api/user/profile'))
    // Filling waits for the form to appear. Only then may the route go, and it must go before the
    // login, whose own request it could otherwise refuse.
    await page.getByPlaceholder('密码').fill(user.password)
    await page.unroute('**/api/**')
    await page.getByPlaceholder('手机号').fill(user.phone)
    for (const tick of await page.getByRole('checkbox').all()) await tick.check()
    await page.getByRole('button', { name: '登 录' }).tap()
    await expect(box).toHaveValue('话少，爱笑')
  }
})
