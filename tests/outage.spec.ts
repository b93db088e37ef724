import { expect, test } from './support/support.ts'

test.use({ openRoutes: true })

/**
 * What a screen may not claim when it could not ask: that it is still loading, that nothing is there, or success. The
 * history widget may tell of a successful launch.
 */
const FALSE_WORDS =
  /加载中|读取中|正在(载入|读取…)|还没有(角色|动态|日记|旧档案|提交)|暂无(记录|进行中)|说说话吧|请先登录|没有角色在扣费|书架还空着|(?<!发射)成功/
/** Screens whose fixed text holds such words. */
const EXPLAINING = ['/account/policy/:name', '/policy/:name']

/** Runs in the page. Requests fail from the first one on, and the pauses between their repeats are cut short. */
function breakService(outage: string) {
  const [platformFetch, platformTimeout] = [window.fetch, window.setTimeout]
  window.fetch = async (input, init) => {
    if (typeof input !== 'string' || !input.includes('/api/')) return platformFetch(input, init)
    if (outage === 'is stopped') throw new TypeError('Failed to fetch')
    return Response.json({ success: false, ok: false, error: '服务出错了，请稍后再试' }, { status: 500 })
  }
  Reflect.set(window, 'setTimeout', (step: () => void, ms: number) =>
    platformTimeout(step, ms === 1000 || ms === 2000 ? 0 : ms),
  )
}

for (const outage of ['is stopped', 'answers 500']) {
  test(`no route is blank, loads for ever or claims to be empty while the service ${outage}`, async ({
    page,
    newUser,
  }) => {
    test.slow()
    const crashes: string[] = []
    page.on('pageerror', ({ message }) => crashes.push(message))
    await newUser(page)
    await page.addInitScript(breakService, outage)
    await page.goto('/')
    await expect(page.getByText('部分内容没能加载')).toBeVisible({ timeout: 15_000 })

    const screen = page.locator('.app-screen')
    for (const path of await page.evaluate<string[]>(
      '__rerevRouter.options.routes.map(({ path }) => path)',
    )) {
      const address = path.replace(':slug', 'zoririduv').replace(':name', 'privacy').replace(':id', 'flip')
      await test.step(path, async () => {
        // By way of a screen that asks for nothing, since neighbouring routes may share one component
        await page.evaluate(
          `__rerevRouter.push('/album').then(() => __rerevRouter.push('${address}')).then(() => {})`,
        )
        await expect(
          screen.locator(':is(h1, h2, p, button, a, iframe):not(header *):visible').first(),
        ).toBeVisible()
        await expect(screen.locator('.note-dots')).toHaveCount(0)
        if (!EXPLAINING.includes(path))
          await expect(screen).not.toContainText(FALSE_WORDS, { useInnerText: true })
      })
    }
    expect(crashes).toEqual([])
  })
}

test('the notice goes and the list comes when the service answers again', async ({ page, firstUser }) => {
  await firstUser(page)
  await page.route('**/api/moments/feed*', (route) => route.fulfill({ status: 500, json: {} }), { times: 1 })
  await page.goto('/#/moments')
  await expect(page.getByText('部分内容没能加载')).toBeVisible()
  await page.getByRole('button', { name: '点这里刷新' }).click()
  await expect(page.getByText('没能加载')).toHaveCount(0)
  await expect(page.getByRole('article').first()).toBeVisible()
})

test('the role list, which covers the top bar, leaves the notice in sight', async ({ page, newUser }) => {
  await newUser(page)
  await page.addInitScript(breakService, 'answers 500')
  await page.goto('/#/characters')
  await expect(page.getByRole('heading', { name: '全部角色' })).toBeVisible()
  // A trial click fails when another element lies on top
  await page.getByText('部分内容没能加载').click({ trial: true, timeout: 15_000 })
})

test('a start whose files got lost goes on by itself when they come', async ({ page, newUser }) => {
  await newUser(page)
  await page.route('**/assets/frame-*.js', (route) => route.abort(), { times: 1 })
  await page.goto('/#/policy/disclaimer')
  await expect(page.getByText('页面加载失败，请稍后重试')).toBeVisible()
  await expect(page.getByRole('article')).toBeVisible({ timeout: 15_000 })
})

test('a part of a screen whose file got lost is said to be missing, and comes the next time', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.route('**/assets/PrivacySection-*.js', (route) => route.abort(), { times: 1 })
  await page.goto('/#/account/privacy')
  await expect(page.getByText('页面加载失败，请稍后重试')).toBeVisible()
  await page.goto('/#/account/appearance')
  await expect(page.getByRole('heading', { name: '外观与主题' })).toBeVisible()
  await page.goto('/#/account/privacy')
  await expect(page.getByText('协议与政策')).toBeVisible()
})
