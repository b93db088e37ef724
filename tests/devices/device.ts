// A phone or computer of the user: the client's own modules, with a storage and a network that the test controls.
import { AsyncLocalStorage } from 'node:async_hooks'
import { Window } from 'happy-dom'
import { vi } from 'vitest'
import { effectScope } from 'vue'

type Ask = (path: string, init?: RequestInit) => Promise<Response>
/** `deaf`: requests arrive, and their answers get lost. */
type Network = 'on' | 'off' | 'deaf'

/** One load of the page. After a reload nothing that the old one still does may have an effect. */
interface Page {
  device: Device
  isOpen: boolean
}

const running = new AsyncLocalStorage<Page>()
const never = new Promise<never>(() => {})

/** Lets each page find its own device behind the browser's global names. Call it when the fake clock runs. */
export function installBrowser(modelAnswer: (body: string) => Response) {
  const storage = {
    getItem: (key: string) => running.getStore()?.device.stored.get(key) ?? null,
    setItem: (key: string, value: string) => {
      const page = running.getStore()
      if (page?.isOpen) page.device.stored.set(key, value)
    },
    removeItem: (key: string) => {
      const page = running.getStore()
      if (page?.isOpen) page.device.stored.delete(key)
    },
  }
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('document', new Window().document)
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('sessionStorage', { getItem: () => null, setItem() {}, removeItem() {} })
  vi.stubGlobal('location', { href: 'http://127.0.0.1:8080/', origin: 'http://127.0.0.1:8080', hash: '' })
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('dispatchEvent', () => true)
  vi.stubGlobal('requestAnimationFrame', () => 0)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  const { setTimeout } = globalThis
  vi.stubGlobal('setTimeout', (work: () => void, ms?: number) => setTimeout(AsyncLocalStorage.bind(work), ms))
  vi.stubGlobal('fetch', (address: string, init: RequestInit = {}) => {
    const page = running.getStore()
    if (address.startsWith('http')) return Promise.resolve(modelAnswer(init.body as string))
    return page ? page.device.request(page, address, init) : Promise.reject(new TypeError('No page'))
  })
}

export class Device {
  readonly stored = new Map<string, string>()
  network: Network = 'on'
  #page?: Page
  readonly #ask: Ask
  readonly #agent: string

  constructor(ask: Ask, agent: string) {
    this.#ask = ask
    this.#agent = agent
  }

  async request(page: Page, path: string, { signal, ...init }: RequestInit): Promise<Response> {
    if (!page.isOpen) return never
    if (this.network === 'off') throw new TypeError('Failed to fetch')
    // The service goes on with its own work, whatever becomes of the page
    const response = await running.exit(() => this.#ask(path, init))
    if (!page.isOpen) return never
    if (this.network !== 'on') throw new TypeError('Failed to fetch')
    return new Response(response.body && this.#cutOff(page, response.body, signal), response)
  }

  /** The body as the page reads it: it breaks when the network does. */
  #cutOff(page: Page, body: ReadableStream<Uint8Array>, signal?: AbortSignal | null) {
    const reader = body.getReader()
    return new ReadableStream<Uint8Array>({
      pull: async (stream) => {
        const { done, value } = await reader.read()
        if (!page.isOpen) return never
        if (this.network !== 'on' || signal?.aborted) stream.error(new TypeError('network error'))
        else if (done) stream.close()
        else stream.enqueue(value)
      },
    })
  }

  /** Opens the chat in a new page, as a reload does. */
  async open() {
    if (this.#page) this.#page.isOpen = false
    const page = { device: this, isOpen: true }
    this.#page = page
    vi.resetModules()
    Reflect.deleteProperty(window, '__agentHistoryImported')
    const chat = await running.run(page, async () => {
      const { useChatState } = await import('../../client/private_chat/useChatState.ts')
      const { useSending } = await import('../../client/private_chat/reply/useSending.ts')
      return effectScope().run(() => {
        const state = useChatState({ id: this.#agent, name: '晚' })
        void state.history.loadPrivateHistory('晚')
        return { ...state, ...useSending(state) }
      })
    })
    if (!chat) throw new Error('The chat did not open')
    this.chat = chat
  }
  chat!: Awaited<ReturnType<typeof openedChat>>

  /** Runs a tap of the user in the page. */
  tap<Result>(work: (chat: Device['chat']) => Result): Result {
    const page = this.#page
    if (!page) throw new Error('The chat is not open')
    return running.run(page, () => work(this.chat))
  }

  /** No message so far has a higher one. */
  messageIdNow = () => (this.tap(({ history }) => history.nextTime()) + 1) * 1000

  get messages() {
    return this.chat.history.messages.value
  }
}

/** Only for its type: the modules are loaded anew for each page. */
async function openedChat() {
  const { useChatState } = await import('../../client/private_chat/useChatState.ts')
  const { useSending } = await import('../../client/private_chat/reply/useSending.ts')
  const state = useChatState({ id: '', name: '' })
  return { ...state, ...useSending(state) }
}
