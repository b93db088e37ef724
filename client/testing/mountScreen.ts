import { DOMWrapper, mount } from '@vue/test-utils'
import { onTestFinished, vi } from 'vitest'
import { type Component, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { toasts } from '../shell/notices/notices.ts'

interface ScreenOptions {
  props?: Record<string, unknown>
  /** The address that the screen is opened at, with its query. */
  at?: string
  /** The route's pattern, for a screen that reads its parameters: "/story/:id". */
  route?: string
  /** Where the test's clock starts. */
  now?: Date
}

const realTimeout = setTimeout

/** Advances the fake clock in short steps, yielding in between, since bodies and files are read in real time. */
export async function wait(ms = 1) {
  const step = Math.max(100, ms / 200)
  for (let passed = 0; passed < ms; passed += step) {
    await vi.advanceTimersByTimeAsync(Math.min(step, ms - passed))
    await new Promise((resolve) => realTimeout(resolve))
  }
}

/** Opens a screen with a router and a clock of the test's own, and lets it load. It is closed when the test ends. */
export async function mountScreen(component: Component, options: ScreenOptions = {}) {
  const { props, at = '/', route, now = new Date(2026, 0, 5, 21, 30) } = options
  const blank = { render: () => h('i') }
  const paths = [...(route ? [route] : []), '/:any(.*)*']
  const router = createRouter({
    history: createMemoryHistory(),
    routes: paths.map((path) => ({ path, component: blank })),
  })
  await router.push(at)
  vi.useFakeTimers({ now })
  onTestFinished(() => void vi.useRealTimers())
  toasts.value = []
  const screen = mount(component, { props, global: { plugins: [router] }, attachTo: document.body })
  await wait(50)

  /** The whole document: sheets and dialogs are drawn outside the screen. */
  const page = new DOMWrapper(document.body)

  /** Taps the control with this text or label; of several the last, which is in the topmost layer. */
  async function tap(name: string) {
    const controls = page.findAll('button, a, label, [role="button"], [role="tab"], [role="menuitem"]')
    const control =
      controls.findLast((one) => one.text() === name || one.attributes('aria-label') === name) ??
      controls.findLast((one) => one.text().includes(name))
    if (!control) throw new Error(`Nothing to tap is named "${name}"`)
    await control.trigger('click')
    await wait()
  }

  return { screen, page, router, tap, wait, toasts: () => toasts.value.map(({ text }) => text) }
}

/** The same for a composable that has no screen of its own in the test. */
export async function mountComposable<State>(use: () => State, options?: ScreenOptions) {
  let state!: State
  const host = {
    setup() {
      state = use()
      return () => h('i')
    },
  }
  const mounted = await mountScreen(host, options)
  return { ...mounted, state }
}
