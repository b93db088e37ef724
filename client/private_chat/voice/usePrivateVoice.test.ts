/*
 * Runs the chat and its voice together against a fake service and a fake speaker, and checks what
 * is read aloud, what is charged and what reaches a call. `openChat` mounts both with auto-read
 * on; a test then sends or appends a message, lets time pass, and compares the sounds with the
 * bodies sent to the speech route.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { newKey } from '../../kit/ids.ts'
import type { CallOperations } from '../../media/voice/call/useVoiceCall.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import {
  dataLines,
  type FakeRoutes,
  fakeService,
  heldAnswer,
  offline,
  refused,
} from '../../testing/fakeService.ts'
import { fakeSpeaker, speech } from '../../testing/fakeSound.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { providePrivateChat } from '../usePrivateChat.ts'
import { usePrivateVoice } from './usePrivateVoice.ts'

const REPLY = 'POST /api/agent/private_chat'
const TTS = 'POST /api/chat/*/tts'
/**
 * Each text becomes one segment, followed by the closing line; called without texts, it gives a
 * reply that ends with no bubble.
 */
const bubbles =
  (...texts: string[]) =>
  () =>
    dataLines([...texts.map((content) => ({ type: 'segment', content })), { type: 'done' }])

/**
 * A test's own `routes` are spread last and so replace the defaults of the same name.
 */
async function openChat(routes: FakeRoutes) {
  const id = newKey('a')
  const speaker = fakeSpeaker()
  agentStore.reset()
  autoReadStore.setAutoReadFor(id, true, true)
  // The setting lives in a store outside the mounted component, so unmounting wouldn't undo it.
  onTestFinished(() => autoReadStore.setAutoReadFor(id, false, true))
  const service = fakeService({
    'GET /api/agent/profile/list': {
      agents: [{ id, name: '晚', noGreet: true, voice: { id, source: 'clone' } }],
    },
    'GET /api/settings': {},
    'GET /api/proactive/status': { agents: [] },
    'GET /api/chat/*/history': [],
    [TTS]: () => speech(),
    ...routes,
  })
  const opened = await mountComposable(() => {
    const chat = providePrivateChat({ id, name: '晚' })
    return { chat, ...usePrivateVoice(chat) }
  })
  // Outlasts the 800 ms after opening in which `useChatSpeech` reads nothing; a reply sent earlier
  // would stay silent.
  await opened.wait(1000)
  return { ...opened, ...opened.state, id, service, speaker }
}

test('auto-read charges for new replies only, in the older voice form, and ends with its switch', async () => {
  // The history is held back until that quiet time is over, so its silence can't be put down to
  // the opening: loaded messages are simply not read.
  const late = heldAnswer()
  const { id, chat, speech, service, speaker, wait } = await openChat({
    'GET /api/chat/*/history': late.answer,
    [REPLY]: bubbles('回来啦。', '累不累？'),
  })
  late.give([{ role: 'assistant', content: '很久以前的话', ts: 5 }])
  await wait(100)
  expect(chat.history.messages.value).toHaveLength(1)
  void chat.sendPrivateMessage({ spoken: '我到家了' })
  await wait(300)
  // An automatic reading sounds without setting `isPlaying`; the replay test below sees it true.
  expect([speaker.sounding.size, speech.isPlaying.value]).toEqual([1, false])

  autoReadStore.setAutoReadFor(id, false, true)
  await wait(300)
  expect(speaker.sounding.size).toBe(0)
  // Of the two bubbles just the first was requested, because the switch went off while it was
  // still sounding. The profile's source `clone` is sent as `mimo-clone`, with the id as
  // `voice_id`.
  expect(service.bodies(TTS)).toEqual([
    { text: '回来啦。', source: 'mimo-clone', voice_id: id, style: '', charge: true },
  ])
})

test('a paid reading whose answer was lost is fetched again under its key, and heard', async () => {
  let tries = 0
  const { chat, service, speaker, wait } = await openChat({
    // `tries++` gives 0 at the first request, which fails, and 1 at the second, which gets the
    // sound.
    [TTS]: () => (tries++ ? speech() : offline()),
    [REPLY]: bubbles('回来啦。'),
  })
  void chat.sendPrivateMessage({ spoken: '我到家了' })
  await wait(1500)
  const keys = service.sent(TTS).map(({ headers }) => headers.get('Idempotency-Key'))
  // Two requests, one distinct key, one sound: the retry repeats the key, by which a service can
  // tell it from a new order.
  expect([keys.length, new Set(keys).size, speaker.sounding.size]).toEqual([2, 1, 1])
  expect(keys[0]).toBeTruthy()
})

test('a replay is free, shows the bar, and pauses at a second tap', async () => {
  const { id, chat, speech, service, speaker, wait } = await openChat({})
  // With auto-read off, the appended reply stays silent, and any speech request must come from the
  // taps.
  autoReadStore.setAutoReadFor(id, false, true)
  chat.history.append({ role: 'assistant', content: '晚安。' })
  await wait(10)
  const [row] = chat.rows.value
  // The first tap starts the sound; the second silences it while `isPlaying` stays true, since a
  // paused replay is still the current one.
  for (const isPaused of [false, true]) {
    if (row) speech.replayMessage(row)
    await wait(100)
    expect([speech.isPlaying.value, speaker.sounding.size === 0]).toEqual([true, isPaused])
  }
  expect(service.bodies(TTS)).toEqual([expect.not.objectContaining({ charge: true })])
})

test('a call speaks the whole reply, never an old one, and leaves the draft alone', async () => {
  const { chat, service, answerVoiceCall, wait, toasts } = await openChat({
    [REPLY]: bubbles('在呢。', '怎么了？'),
  })
  // `answerVoiceCall` compares the panel before and after the reply, so the same object has to
  // come back each time to count as the same call.
  const panel = { speakText: vi.fn<() => void>(), retryListen: vi.fn<() => void>() }
  const say = (text: string) =>
    Promise.all([answerVoiceCall(text, () => panel as unknown as CallOperations), wait(300)])
  // Sets `isCalling`, which keeps auto-read quiet and sends failures to a toast; the empty list of
  // speech requests at the end rests on it.
  chat.joined.openVoiceCall?.()
  chat.draft.value = '写到一半'
  await say('喂')
  // A refusal and a reply without bubbles both lead to `retryListen`, hence two calls, while
  // `speakText` stays at the one from the first question.
  for (const failing of [refused(403, { error: '积分不足' }), bubbles()]) {
    service.answer({ [REPLY]: failing })
    await say('还在吗')
  }
  expect(panel.speakText.mock.calls).toEqual([['在呢。\n怎么了？']])
  expect(panel.retryListen).toHaveBeenCalledTimes(2)
  expect(toasts()).toContain('积分不足')
  expect([chat.draft.value, service.bodies(TTS)]).toEqual(['写到一半', []])
})
