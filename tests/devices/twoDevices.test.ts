import { expect, onTestFinished, test, vi } from 'vitest'
import { seededChance } from '../../client/testing/seededChance.ts'
import type { CopiedMessage } from '../../contract/privateChat.ts'
import { agents } from '../../service/store/characters/agents.ts'
import { messages } from '../../service/store/chats/messages.ts'
import { testService } from '../../service/testService.ts'
import { Device, installBrowser } from './device.ts'

const AGENT = 'a1'
const realTimeout = setTimeout

/** Moves the clock in short steps, between which streams and files are read in real time. */
async function wait(ms: number) {
  const step = Math.max(50, ms / 100)
  for (let passed = 0; passed < ms; passed += step) {
    await vi.advanceTimersByTimeAsync(Math.min(step, ms - passed))
    for (let turn = 0; turn < 2; turn++) await new Promise((resolve) => realTimeout(resolve))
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

const seeds = process.env.SEEDS?.split('-').map(Number) ?? [1, 4]
const runs = Array.from(
  { length: (seeds[1] ?? 0) - (seeds[0] ?? 0) + 1 },
  (_, step) => (seeds[0] ?? 0) + step,
)

test.each(runs)(
  'two devices end with the same chat, and nothing in it is lost, doubled or revived (%i)',
  async (seed) => {
    const chance = seededChance(seed * 7919)
    const upTo = (most: number) => Math.floor(chance() * most)
    vi.spyOn(Math, 'random').mockImplementation(chance)
    const { devices, push, stored, answered } = await twoDevices()
    const log: string[] = []
    const said = new Map<string, number>()
    const pushed: string[] = []
    /** The texts that a user has deleted, and whatever they saw when they cleared the chat. */
    const deleted = new Set<string>()
    let cleared = 0

    for (let step = 0; step < 40; step++) {
      const place = upTo(2)
      const device = devices[place] as Device
      const list = device.messages
      const action = upTo(20)
      const note = (words: string) => log.push(`${step} ${'AB'[place]} ${words}`)
      if (action < 8) {
        const text = `第${step}问`
        if (!device.chat.isReplying.value) {
          device.tap((chat) => {
            chat.draft.value = text
            void chat.sendPrivateMessage()
          })
          note(`says ${text}`)
          said.set(text, device.messages.at(-1)?.id ?? 0)
        }
      } else if (action < 11) {
        const gone = list[upTo(list.length)]
        // What broke off has no end yet, and comes whole later
        if (gone && !(gone.instead?.length === 0)) {
          note(`deletes ${gone.content}`)
          deleted.add(gone.content)
          device.tap(({ history }) => history.remove([gone]))
        }
      } else if (action < 12 && step > 20) {
        note('clears')
        for (const message of list) if (message.instead?.length !== 0) deleted.add(message.content)
        device.tap(({ history }) => history.clear())
        cleared = Date.now() * 1000
      } else if (action < 14) {
        note('reloads')
        await device.open()
      } else if (action < 17) {
        device.network = device.network === 'on' ? (chance() < 0.5 ? 'off' : 'deaf') : 'on'
        note(device.network)
      } else if (action < 18) {
        pushed.push(`第${step}条`)
        push(`第${step}条`)
        note(`gets 第${step}条`)
      } else {
        note('looks')
        device.tap(({ history }) => void history.loadPrivateHistory('晚'))
      }
      await wait([0, 100, 400, 900, 2500, 6000][upTo(6)] ?? 0)
    }

    for (const device of devices) device.network = 'on'
    await wait(100_000)
    for (const _ of [1, 2])
      for (const device of devices) {
        await device.open()
        await wait(8000)
      }

    const told = (list: readonly CopiedMessage[]) =>
      list.map(({ id, role, content }) => `${id} ${role} ${content}`)
    const [one, other] = devices.map((device) => told(device.messages))
    const words = told(await stored())
    const explained = `\n${log.join('\n')}\n\n${words.join('\n')}\n\n`
    expect(one, explained).toEqual(words)
    expect(other, explained).toEqual(words)

    const text = words.join('\n')
    const timesOf = (sentence: string) => text.split(sentence).length - 1
    for (const gone of deleted) expect(timesOf(gone), `${explained}${gone} was deleted`).toBe(0)
    const isGone = (sentence: string) => [...deleted].some((words) => words.includes(sentence))
    for (const sentence of [...said.keys(), ...pushed]) {
      const times = words.filter((line) => line.endsWith(` ${sentence}`)).length
      expect(times, `${explained}${sentence}`).toBeLessThanOrEqual(1)
      if (!isGone(sentence) && (said.get(sentence) ?? 0) > cleared)
        expect(times, `${explained}${sentence}`).toBe(1)
    }
    const replied = new Set(answered())
    for (const [sentence, id] of said)
      for (const answer of sentencesOf(sentence)) {
        expect(timesOf(answer), `${explained}${answer}`).toBeLessThanOrEqual(1)
        const isKept = replied.has(id) && id > cleared && !isGone(sentence) && !isGone(answer)
        if (isKept) expect(timesOf(answer), `${explained}${answer} was paid`).toBe(1)
      }
  },
)
