/*
 * Exercises reading aloud, voice messages, hold-to-talk and call turns against a fake service,
 * speaker and microphone. Most tests open a whole chat and act on it as a user would; two mount a
 * composable directly, to reach its functions without the screen. They then compare the request
 * bodies that the service received with the sounds played and the toasts shown. The waits matter:
 * they have to outlast the pauses and quiet times of the code under test.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { SkillMessage } from '../../../contract/chat/chat.ts'
import { NO_RECOGNITION } from '../../../contract/chat/speech.ts'
import { recordOf } from '../../../contract/fields.ts'
import { question } from '../../shell/notices/notices.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { dataLines, type FakeRequest, refused } from '../../testing/fakeService.ts'
import { fakeMicrophone, fakeSpeaker, speech } from '../../testing/fakeSound.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { chatService, kept, openChat } from '../testService.ts'
import { useConversation } from '../useConversation.ts'
import { useCallTurns } from './useCallTurns.ts'
import { useVoiceMessages } from './useVoiceMessages.ts'

// The screen loads these on demand, which takes longer than the test's clock waits
beforeAll(() =>
  Promise.all([
    import('./ChatVoice.vue'),
    import('../../media/voice/HoldToTalk.vue'),
    import('../../media/voice/recorder.ts'),
  ]),
)
// Stored settings would otherwise carry over into the next test.
afterEach(() => localStorage.clear())

/** A service whose character answers every message with these bubbles. */
function talkingService(
  history: SkillMessage[],
  bubbles: string[],
  more: Parameters<typeof chatService>[0] = {},
) {
  // `history` is one shared array: a send adds the user's message and the bubbles to it, so that a
  // later load returns them too. `more` is spread last and replaces any of these default answers.
  return chatService({
    history: () => history,
    send: ({ body }: FakeRequest) => {
      history.push(
        kept('user', String(recordOf(body).message)),
        ...bubbles.map((text) => kept('assistant', text)),
      )
      return { reply: bubbles.join('\n') }
    },
    tts: () => speech(),
    save: () => ({ ok: true, url: '/api/files/new.wav' }),
    // The spaces are there on purpose: the tests below expect the words without them.
    asr: () => ({ status: 'ok', text: ' 你好 ' }),
    ...more,
  })
}

const textsOf = (bodies: unknown[]) => bodies.map((body) => recordOf(body).text)

test('auto-read speaks and charges new replies only, and a failed segment ends just its own reading', async () => {
  const speaker = fakeSpeaker()
  const service = talkingService(
    [kept('assistant', '旧的话。')],
    ['第一句。坏了。第三句。', '（点头）', '下一条。还有。'],
    {
      tts: ({ body }) =>
        recordOf(body).text === '坏了。' ? refused(402, {}) : speech({ 'X-TTS-Source': 'voiceclone' }),
    },
  )
  autoReadStore.setAutoReadFor('小满', true, true)
  // The store outlives the test, and clearing localStorage alone doesn't switch it back.
  onTestFinished(() => autoReadStore.setAutoReadFor('小满', false, true))
  const { write, wait, toasts, screen } = await openChat()
  // Replies within 800 ms of opening aren't read, so the test waits past that before it writes.
  await wait(1000)
  await write('在吗')
  await wait(600)
  expect(toasts()).toEqual(['积分不足，无法语音朗读'])
  await wait(4500)
  // The refusal of the second segment drops the third one, which is never requested. The loaded
  // message isn't read either, nor is the bubble that only describes an action.
  expect(textsOf(service.bodies('tts'))).toEqual(['第一句。', '坏了。'])
  speaker.finish()
  await wait(200)
  expect(service.bodies('tts')[2]).toEqual({
    text: '下一条。',
    source: 'mimo-preset',
    voice_id: '冰糖',
    style: '',
    charge: true,
  })
  expect(localStorage.getItem('rerev_tts_clone_slugs')).toBe('["小满"]')
  expect(speaker.sounding.size).toBe(1)
  screen.unmount()
  await wait(200)
  // Leaving silences the speaker. Two sounds were played in all, the first segment of each
  // reading; the last segment never started.
  expect([speaker.sounding.size, speaker.played.length]).toEqual([0, 2])
})

test('a chat learns from its next reply that another device has switched reading aloud off', async () => {
  fakeSpeaker()
  const service = talkingService([kept('assistant', '旧的话。')], ['第一句。'], {
    tts: () => refused(409, {}),
  })
  service.answer({ 'GET */auto-read': { auto_read: true } })
  const { write, wait } = await openChat()
  await wait(1000)
  // The service changes its answer while the chat is open. One reading request still goes out and
  // is refused with 409; after that the store holds the new state.
  service.answer({ 'GET */auto-read': { auto_read: false } })
  await write('在吗')
  await wait(1500)
  expect(service.bodies('tts')).toHaveLength(1)
  expect(autoReadStore.isAutoRead('小满')).toBe(false)
})

const spoken = (audio: string) =>
  kept('assistant', '晚安', { type: 'voice', audio, duration: 1, asr: '晚安' })

test('voice messages play in a chain up to the user’s next words; a lost one is made again', async () => {
  const speaker = fakeSpeaker()
  const service = talkingService(
    [spoken('/1.wav'), spoken('/2.wav'), kept('user', '嗯'), spoken('/3.wav')],
    [],
  )
  const { screen, wait, toasts } = await openChat()
  await wait(300)
  await screen.find('[aria-label^="播放语音"]').trigger('click')
  speaker.finish()
  // Longer than the pause of 350 ms between two messages of a chain, so the second one is playing
  // when it is made to fail.
  await wait(400)
  speaker.finish('error')
  await wait(500)
  expect(toasts()).toEqual(['语音没随备份同步，正在重新合成…'])
  speaker.finish()
  await wait(400)
  // The second message plays again from its new address. The chain then meets the user's words and
  // ends, so the fourth message, /3.wav, stays unplayed.
  expect(speaker.played.map((audio) => audio.getAttribute('src'))).toEqual([
    '/1.wav',
    '/2.wav',
    '/api/files/new.wav',
  ])
  expect(service.bodies('mark')).toMatchObject([{ audio: '/api/files/new.wav', asr: '晚安' }])
})

test('a voice message falls silent when a call opens', async () => {
  const speaker = fakeSpeaker()
  talkingService([], [])
  const { state, wait } = await mountComposable(() => {
    const chat = useConversation('小满')
    return { chat, ...useVoiceMessages(chat) }
  })
  // Not awaited, as the promise waits for the end of the playback.
  void state.playVoiceMessage(spoken('/1.wav'))
  expect(speaker.sounding.size).toBe(1)
  state.chat.isCalling.value = true
  // The watcher on isCalling doesn't run within the assignment, so it needs a moment.
  await wait(100)
  expect(speaker.sounding.size).toBe(0)
})

test('the last five flagged replies of a history get their voice', async () => {
  // Six replies of one character each. With five at most for a load, the oldest, 一, is left
  // without a voice.
  const history = Array.from('一二三四五六').map((text) => kept('assistant', text, { voice: true }))
  const service = talkingService(history, [])
  const { screen, wait } = await openChat()
  await wait(3000)
  expect(service.bodies('tts')).toEqual(Array.from('二三四五六').map((text) => ({ text, kind: 'history' })))
  expect(screen.findAll('[aria-label^="播放语音"]')).toHaveLength(5)
})

/** Types a draft, switches to voice, and speaks with the finger at a share of the window's width. */
async function holdAndSpeak(share: number, answers = {}) {
  const microphone = fakeMicrophone()
  const service = talkingService([], ['嗯'], answers)
  const chat = await openChat()
  await chat.screen.find('textarea').setValue('草稿')
  await chat.tap('切换到语音')
  await chat.wait(300)
  const key = chat.screen.find('.hold-to-talk')
  await key.trigger('pointerdown')
  await chat.wait(1600)
  microphone.hear(0.2, 3)
  // Only the horizontal place of the finger differs between the cases: 0.5 is the middle of the
  // window, 0.1 near its left edge, 0.9 near its right.
  await key.trigger('pointermove', { clientX: window.innerWidth * share })
  return { ...chat, microphone, service, key }
}

/**
 * The duration is in rounded seconds, so 2 stands for a recording from 1500 to just under 2500 ms.
 */
const asVoice = { message: '你好', type: 'voice', audio: '/api/files/new.wav', duration: 2, asr: '你好' }

// In the middle a release sends a voice message and leaves the draft alone, while silence sends
// draft and words together as text and empties the draft. On the left the words join the draft, on
// the right they are dropped. An empty `sent` is strict, since toMatchObject compares the length
// of arrays.
test.each([
  { how: 'released', share: 0.5, sent: [asVoice], draft: '草稿', told: [] },
  { how: 'released', share: 0.1, sent: [], draft: '草稿你好', told: ['已转文字，可编辑后发送'] },
  { how: 'released', share: 0.9, sent: [], draft: '草稿', told: ['已删除'] },
  { how: 'silent', share: 0.5, sent: [{ message: '草稿你好' }], draft: '', told: [] },
  { how: 'silent', share: 0.9, sent: [], draft: '草稿', told: ['已删除'] },
])('hold-to-talk $how at $share of the width', async ({ how, share, sent, draft, told }) => {
  const { key, microphone, service, screen, tap, wait, toasts } = await holdAndSpeak(share)
  if (how === 'silent') microphone.hear(0, 71)
  await wait(300)
  await key.trigger('pointerup')
  await wait(1000)
  expect(service.bodies('send')).toMatchObject(sent)
  expect(toasts()).toEqual(told)
  // Where the chat is still in voice mode there is no text box to read the draft from.
  if (!screen.find('textarea').exists()) await tap('切回文字输入')
  expect(screen.find('textarea').element.value).toBe(draft)
  expect(microphone.open.size).toBe(0)
})

test('hold-to-talk shows why the service can’t recognise, and sends nothing', async () => {
  // The request itself succeeds here; the failure is in the body, and its error text has to reach
  // the toast.
  const asr = () => ({ status: 'error', error: '还没有配置语音识别模型', code: NO_RECOGNITION })
  const { key, service, wait, toasts } = await holdAndSpeak(0.5, { asr })
  await key.trigger('pointerup')
  await wait(1000)
  expect([toasts(), service.bodies('send')]).toEqual([['语音识别失败：还没有配置语音识别模型'], []])
})

test('what was said outlives a failed recognition, leaving the chat, and a failed send', async () => {
  // Only the first recognition is refused, so the repeat after the question succeeds, while the
  // send fails each time.
  let tries = 0
  const { key, service, wait, screen, tap } = await holdAndSpeak(0.5, {
    asr: () => (++tries === 1 ? refused(502, { error: '模型服务出错了' }) : { status: 'ok', text: '你好' }),
    send: () => refused(500, {}),
  })
  await key.trigger('pointerup')
  await wait(300)
  expect(question).toMatchObject({
    show: true,
    text: expect.stringContaining('语音识别失败：模型服务出错了'),
  })
  // The chat is changed while the question is still open; a yes must still send the recording made
  // in the first chat.
  await screen.setProps({ slug: '阿舟' })
  question.answer(true)
  await wait(300)
  expect(service.bodies('send')).toMatchObject([asVoice])
  await screen.setProps({ slug: '小满' })
  await wait(300)
  await tap('重试')
  await wait(300)
  // The retry sends the same body, with the same saved recording, a second time.
  expect(service.bodies('send')).toMatchObject([asVoice, asVoice])
})

test('leaving the screen in mid-sentence closes the microphone and sends nothing', async () => {
  const { screen, microphone, service, wait } = await holdAndSpeak(0.5)
  screen.unmount()
  // Silence that would end a hold on an open screen: 71 are enough in the cases above. After
  // leaving it must not lead to a recognition request.
  microphone.hear(0, 100)
  await wait(1000)
  expect([microphone.open.size, service.bodies('asr')]).toEqual([0, []])
})

test('a call turn whose stream is cut is sent again under the same id, and that reply is spoken', async () => {
  const service = talkingService([], ['在呢'], {
    // The stream breaks off after its first piece without a `done` event, so the turn counts as
    // unanswered.
    stream_voice: () => dataLines([{ type: 'content', content: '在' }], { isCut: true }),
  })
  const { state, wait } = await mountComposable(() => useCallTurns(useConversation('小满')))
  const panel = {
    speakText: vi.fn<() => void>(),
    startStream: vi.fn<() => void>(),
    streamText: vi.fn<() => void>(),
    streamDone: vi.fn<() => void>(),
    retryListen: vi.fn<() => void>(),
    getState: () => 'thinking' as const,
  }
  void state.onVoiceUserText('在吗', panel)
  await wait(1000)
  const { client_msg_id } = recordOf(service.bodies('stream_voice')[0])
  expect(client_msg_id).toMatch(/^v-\d+-/)
  // Both requests carry one id, by which the service can tell that they are the same turn.
  expect(service.bodies('send')).toMatchObject([{ message: '在吗', client_msg_id }])
  // The whole reply of the ordinary send is spoken, once, and not just the piece 在 that had been
  // streamed.
  expect(panel.speakText).toHaveBeenCalledExactlyOnceWith('在呢')
})
