import { mount } from '@vue/test-utils'
import { onTestFinished, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { SkillMessage } from '../../contract/chat.ts'
import { toasts } from '../shell/notices/notices.ts'
import ChatView from './ChatView.vue'

interface Asked {
  slug: string
  body: Record<string, unknown>
  query: URLSearchParams
}

type Answer = (asked: Asked) => unknown

/** Answers for tests of the screen: each by the last part of its path, all others with an empty record. */
export function chatService(answers: Record<string, Answer>) {
  const asked: ({ name: string } & Asked)[] = []
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const { pathname, searchParams: query } = new URL(address, 'http://localhost')
    const [, slug = '', name = ''] = /\/([^/]+)\/([^/]+)$/.exec(decodeURIComponent(pathname)) ?? []
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : {}
    asked.push({ name, slug, body, query })
    const answer = await answers[name]?.({ slug, body, query })
    return answer instanceof Response ? answer : Response.json(answer ?? {})
  })
  answers.list ??= () => ({ agents: [] })
  return {
    asked,
    bodies: (name: string) => asked.filter((one) => one.name === name).map(({ body }) => body),
  }
}

const realTimeout = setTimeout

/** Lets time pass in short steps. Files are read in real time, so each step leaves them some. */
async function wait(ms: number) {
  for (let passed = 0; passed < ms; passed += 100) {
    await vi.advanceTimersByTimeAsync(Math.min(100, ms - passed))
    await new Promise((resolve) => realTimeout(resolve))
  }
}

/** Opens the screen and lets it load. */
export async function openChat(slug = '小满') {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 21, 30) })
  toasts.value = []
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)*', component: { template: '<i />' } }],
  })
  const screen = mount(ChatView, { props: { slug }, global: { plugins: [router] }, attachTo: document.body })
  onTestFinished(() => {
    screen.unmount()
    vi.useRealTimers()
  })
  await wait(50)
  return {
    screen,
    /** What stands in the bubbles, from top to bottom. */
    bubbles: () => screen.findAll('.bubble').map((bubble) => bubble.text()),
    write: async (text: string) => {
      await screen.find('textarea').setValue(text)
      await screen.find('.send').trigger('click')
    },
    wait,
    toasts: () => toasts.value.map(({ text }) => text),
  }
}

let second = 0
/** A message as the service keeps it, each a second after the one before. */
export function kept(role: string, content: string, more: Partial<SkillMessage> = {}): SkillMessage {
  second++
  const clock = [Math.floor(second / 60), second % 60].map((part) => String(part).padStart(2, '0')).join('')
  return { role, content, ts: `20260105_21${clock}_000000`, ...more }
}
