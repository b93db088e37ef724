import { expect, onTestFailed, onTestFinished, test, vi } from 'vitest'
import { seededChance } from '../../client/testing/seededChance.ts'
import type { CopiedMessage } from '../../contract/chat/privateChat.ts'
import { agents } from '../../service/store/characters/agents.ts'
import { messages } from '../../service/store/chats/messages.ts'
import { testService } from '../../service/testService.ts'
import { Device, installBrowser } from './device.ts'

const AGENT = 'a1'
/** Moves the clock in short steps, between which streams and files are read in real time. */
async function wait(ms: number) {
  const step = Math.max(50, ms / 100)
  for (let passed = 0; passed < ms; passed += step) {
    await vi.advanceTimersByTimeAsync(Math.min(step, ms - passed))
    for (let turn = 0; turn < 5; turn++) await new Promise((resolve) => setImmediate(resolve))
  }
}

const sentencesOf = (question: string) =>
  ['一。', '二！', '三？', '四。'].map((end) => question.replace('问', `答${end}`))

/** A model that answers "第7问" with four sentences on two lines, one every 300 ms. */
function modelAnswer(body: string) {
  const { messages: told } = JSON.parse(body) as { messages: { content: string }[] }
  // Questions without an answer stand together in the prompt
  const [one, two, three, four] = sentencesOf(/第\d+问$/.exec(told.at(-1)?.content ?? '')?.[0] ?? '')
  const pieces = [one, `${two}\n`, three, four]
  const lineOf = (content?: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`
  const lines = new ReadableStream<string>({
    async pull(stream) {
      await new Promise((resolve) => setTimeout(resolve, 300))
      if (pieces.length) return stream.enqueue(lineOf(pieces.shift()))
      stream.enqueue('data: [DONE]\n\n')
      stream.close()
    },
  })
  return new Response(lines.pipeThrough(new TextEncoderStream()), {
    headers: { 'content-type': 'text/event-stream' },
  })
}

async function twoDevices() {
  vi.useFakeTimers({
    now: new Date(2026, 0, 5, 12),
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'],
  })
  onTestFinished(() => void vi.useRealTimers())
  const model = { MODEL_BASE_URL: 'http://model/v1', MODEL_KEY: 'key', MODEL_ID: 'chat' }
  const { ask, logIn, store, now } = testService(model)
  const login = logIn(100_000)
  const character = store.use(agents).save(login.account, { id: AGENT, name: '晚' }, now())
  installBrowser(modelAnswer)
  const request = (path: string, init: RequestInit = {}) => {
    const headers = new Headers(init.headers)
    headers.set('cookie', login.headers.cookie)
    return ask(path, { ...init, headers })
  }
  const devices = [new Device(request, AGENT), new Device(request, AGENT)] as const
  for (const device of devices) await device.open()
  await wait(500)
  return {
    devices,
    push: (text: string) => store.use(messages).push(character, text, {}, now()),
    stored: async () =>
      ((await (await request(`/api/agent/history?agentId=${AGENT}`)).json()) as { messages: CopiedMessage[] })
        .messages,
    answered: () =>
      store.db
        .prepare('select at from chat_turn where answer is not null')
        .all()
        .map(({ at }) => Number(at)),
  }
}

/** What the user did, and which texts have to be there in the end. */
class Diary {
  readonly lines: string[] = []
  /** The user's messages, with their ids. */
  readonly said = new Map<string, number>()
  readonly pushed: string[] = []
  /** What was deleted, and what was seen when a chat was cleared. */
  readonly deleted = new Set<string>()
  /** A clear also takes what its device hadn't seen yet. */
  cleared = 0

  #isDeleted = (text: string) => [...this.deleted].some((words) => words.includes(text))

  /** Everything that is lost, doubled or revived in the final chat. `answered` are the ids of the paid messages. */
  faults(final: string[], answered: Set<number>): string[] {
    const chat = final.join('\n')
    const timesOf = (text: string) => chat.split(text).length - 1
    const replies = [...this.said].flatMap(([question, id]) =>
      sentencesOf(question).map((text) => ({
        text,
        mustStay: answered.has(id) && id > this.cleared && !this.#isDeleted(question),
      })),
    )
    const questions = [...this.said].map(([text, id]) => ({ text, mustStay: id > this.cleared }))
    const others = this.pushed.map((text) => ({ text, mustStay: this.cleared === 0 }))
    const all = [...questions, ...replies, ...others]
    return [
      ...[...this.deleted].filter((text) => timesOf(text) > 0).map((text) => `revived: ${text}`),
      ...all.filter(({ text }) => timesOf(text) > 1).map(({ text }) => `doubled: ${text}`),
      ...all
        .filter(({ text, mustStay }) => mustStay && !this.#isDeleted(text) && timesOf(text) === 0)
        .map(({ text }) => `lost: ${text}`),
    ]
  }
}

/** One thing that happens to a device, by chance. */
async function act(device: Device, step: number, diary: Diary, push: (text: string) => void) {
  const upTo = (most: number) => Math.floor(Math.random() * most)
  const list = device.messages
  const action = upTo(20)
  if (action < 8) {
    if (device.chat.isReplying.value) return 'waits'
    const question = `第${step}问`
    device.tap((chat) => {
      chat.draft.value = question
      void chat.sendPrivateMessage()
    })
    diary.said.set(question, device.messages.at(-1)?.id ?? 0)
    return `says ${question}`
  }
  if (action < 11) {
    // A reply that breaks off now is repeated from its beginning
    const isReplying = device.chat.isReplying.value
    const gone = list.filter(({ instead }) => !isReplying || instead?.length !== 0)[upTo(list.length)]
    if (!gone) return 'deletes nothing'
    diary.deleted.add(gone.content)
    device.tap(({ history }) => history.remove([gone]))
    return `deletes ${gone.content}`
  }
  if (action === 11 && step > 20) {
    for (const { content, instead } of list) if (instead?.length !== 0) diary.deleted.add(content)
    device.tap(({ history }) => history.clear())
    diary.cleared = device.messageIdNow()
    return 'clears'
  }
  if (action < 14) {
    await device.open()
    return 'reloads'
  }
  if (action < 17) {
    const broken = upTo(2) ? 'off' : 'deaf'
    device.network = device.network === 'on' ? broken : 'on'
    return `network ${device.network}`
  }
  if (action === 17) {
    diary.pushed.push(`第${step}条`)
    push(`第${step}条`)
    return `a message comes: 第${step}条`
  }
  device.tap(({ history }) => void history.loadPrivateHistory('晚'))
  return 'looks'
}

// Of the first eight seeds, these two notice most. To try many more: SEEDS=1-200 npx vitest run tests/devices
const [first = 0, last = 0] = process.env.SEEDS?.split('-').map(Number) ?? []
const seeds = last ? Array.from({ length: last - first + 1 }, (_, place) => first + place) : [2, 5]

test.each(seeds)(
  'two devices end with the same chat, and nothing is lost, doubled or revived (seed %i)',
  async (seed) => {
    vi.spyOn(Math, 'random').mockImplementation(seededChance(seed * 7919))
    const { devices, push, stored, answered } = await twoDevices()
    const diary = new Diary()
    for (let step = 0; step < 40; step++) {
      const place = Math.random() < 0.5 ? 0 : 1
      diary.lines.push(`${step} ${'AB'[place]} ${await act(devices[place], step, diary, push)}`)
      await wait([0, 100, 400, 900, 2500, 6000][Math.floor(Math.random() * 6)] ?? 0)
    }
    for (const device of devices) device.network = 'on'
    await wait(100_000)
    for (const device of [...devices, ...devices]) {
      await device.open()
      await wait(8000)
    }

    const told = (list: readonly CopiedMessage[]) =>
      list.map(({ id, role, content }) => `${id} ${role} ${content}`)
    const final = told(await stored())
    onTestFailed(() => console.log([...diary.lines, ...final].join('\n')))
    for (const device of devices)
      expect(told(device.messages.filter(({ isUnsent }) => !isUnsent))).toEqual(final)
    // These wait for a retry where they were written, even if they did arrive and were deleted on the other device
    const waiting = devices.flatMap(({ messages }) => messages.filter(({ isUnsent }) => isUnsent))
    const unsent = told(waiting.filter(({ content }) => !diary.deleted.has(content)))
    expect(diary.faults([...final, ...unsent], new Set(answered()))).toEqual([])
  },
  120_000,
)
