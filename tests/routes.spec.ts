import { errorsOf, expect, test } from './support/support.ts'

test.use({ openRoutes: true })

const ROUTE_COUNT = 59
/** The table is walked in shares, which workers take side by side. */
const SHARES = 3

interface Arrival {
  /** In place of the route's own path. */
  address?: string
  /** What the screen before it hands over in the tab's storage. */
  handOver?: Record<string, object>
}

/** Screens that need more than their path, by that path. */
const arrivals: Record<string, Arrival> = {
  '/intro/:slug': { address: '/intro/zoririduv' },
}

/** A screen counts as drawn when it shows words, a picture or a page of its own. */
function isScreenDrawn() {
  const screen = document.querySelector<HTMLElement>('.app-screen')
  const drawings = [...(screen?.querySelectorAll('img, canvas, iframe') ?? [])]
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not count
  return Boolean(screen?.innerText.trim()) || drawings.some(({ clientHeight }) => clientHeight > 0)
}

for (let share = 0; share < SHARES; share++) {
  test(`every route draws its screen (${share + 1} of ${SHARES})`, async ({ page, newUser }) => {
    test.slow()
    const errors = errorsOf(page)
    await newUser(page)
    const [{ slug }] = await (await page.request.get('/api/skills')).json()
    await page.goto('/')
    await page.waitForFunction(isScreenDrawn)
    const paths = await page.evaluate<string[]>('__rerevRouter.options.routes.map(({ path }) => path)')
    expect(paths).toHaveLength(ROUTE_COUNT)

    for (const path of paths.filter((_, place) => place % SHARES === share)) {
      const filled = path
        .replace(':slug', encodeURIComponent(slug))
        .replace(':name', 'privacy')
        .replace(':id', 'flip')
      const { address = filled, handOver = {} } = arrivals[path] ?? {}
      await test.step(path, async () => {
        await page.evaluate((records) => {
          for (const [key, record] of Object.entries(records))
            sessionStorage.setItem(key, JSON.stringify(record))
        }, handOver)
        await page.evaluate(`__rerevRouter.push(${JSON.stringify(address)}).then(() => {})`)
        await page.waitForFunction(isScreenDrawn, undefined, { timeout: 10_000 })
        expect(await page.evaluate('__rerevRouter.currentRoute.value.matched[0]?.path')).toBe(path)
        expect(errors).toEqual([])
      })
    }
  })
}
