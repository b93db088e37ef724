import { type Browser, type BrowserContext, expect, type Locator } from '@playwright/test'
import { startService } from '../support/service.mjs'

/** The profile form is offered this long after the first login. */
const PROFILE_FORM_AFTER_MS = 60_000

/** Fills with everything that goes wrong in any page or frame. No refusal is expected, so none is excused. */
function troubleOf(context: BrowserContext) {
  const trouble: string[] = []
  context.on('weberror', (failure) => trouble.push(`Uncaught: ${failure.error().stack}`))
  context.on('console', (line) => line.type() === 'error' && trouble.push(`Console: ${line.text()}`))
  context.on(
    'response',
    (answer) => answer.status() >= 400 && trouble.push(`${answer.status()} ${answer.url()}`),
  )
  context.on('requestfailed', (request) => {
    const reason = request.failure()?.errorText
    // The client cancels what a screen that was left no longer needs
    if (reason !== 'net::ERR_ABORTED') trouble.push(`${reason} ${request.url()}`)
  })
  return trouble
}

/** A new phone: a service with its own data folder, and a browser profile with nothing stored, at the login page. */
export async function newPhone(browser: Browser, dataFolder: string, settings: Record<string, string>) {
  const service = await startService({
    TZ: 'Asia/Shanghai',
    REPLY_PACE: '0.1',
    DATA_DIR: dataFolder,
    ...settings,
  })
  const context = await browser.newContext({ baseURL: service.address })
  const trouble = troubleOf(context)
  // The clock runs, but starts behind: after the wait for the profile form is skipped it agrees with the service's
  await context.clock.install({ time: Date.now() - PROFILE_FORM_AFTER_MS })
  const page = await context.newPage()

  const button = (name: string | RegExp, within: Pick<Locator, 'getByRole'> = page) =>
    within.getByRole('button', { name, exact: true })
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
  // The router's, since the address changes before the screen does
  const path = async () =>
    decodeURIComponent(await page.evaluate<string>('__rerevRouter.currentRoute.value.path'))
  const isAt = (expected: string) => expect.poll(path, { intervals: [50] }).toBe(expected)
  const pressBack = () => page.evaluate<boolean>('__rerevGoBack()')

  return {
    page,
    dataFolder,
    trouble,
    button,
    dialog,
    isAt,
    pressBack,
    tap: (name: string | RegExp, within?: Locator) => button(name, within).tap(),
    sees: (text: string | RegExp) => expect(page.getByText(text).last()).toBeVisible(),
    waitForProfileForm: () => context.clock.fastForward(PROFILE_FORM_AFTER_MS),

    /** Presses the back key once for each path, and expects to get there. */
    backTo: async (...paths: string[]) => {
      for (const path of paths) {
        expect(await pressBack()).toBe(true)
        await isAt(path)
      }
    },

    /** Expects the back key to close the layer and to stay on the screen. */
    backCloses: async (layer: Locator) => {
      await expect(layer).toBeVisible()
      const before = await path()
      expect(await pressBack()).toBe(true)
      await expect(layer).toBeHidden()
      expect(await path()).toBe(before)
    },

    /** Answers the shell's question with "确定", after typing the text if it asks for one. */
    confirm: async (title: string, text?: string) => {
      if (text) await dialog(title).getByRole('textbox').fill(text)
      await button('确定', dialog(title)).tap()
    },

    /** Reads the tips with these titles. One whose element isn't on the screen passes by itself. */
    followGuide: async (...titles: string[]) => {
      const guide = dialog('新手引导')
      for (const title of titles) {
        await expect(guide.and(page.locator('.has-ring')).getByRole('heading')).toContainText(title)
        await button(/下一步|知道了/, guide).tap()
      }
      await expect(guide).toBeHidden()
    },

    swipeLeft: async () => {
      const screen = await context.newCDPSession(page)
      const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...xs: number[]) =>
        screen.send('Input.dispatchTouchEvent', { type, touchPoints: xs.map((x) => ({ x, y: 420 })) })
      await touch('touchStart', 340)
      for (let x = 300; x >= 60; x -= 40) await touch('touchMove', x)
      await touch('touchEnd')
    },

    switchOff: async () => {
      await context.close()
      await service.stop()
    },
  }
}

export type Phone = Awaited<ReturnType<typeof newPhone>>
