/*
 * Runs the whole call against a fake detector, service and speaker, and checks what the user would
 * notice: toasts, the call's state, and whether the microphone is open. openCall replaces
 * MicVAD.new, so the real wrapper around the detector still runs, with its queue of starts and
 * pauses. Tests wait 1500 ms to get past the loading, or act earlier to hit the call while it
 * prepares.
 */
import { MicVAD } from '@ricky0123/vad-web/dist/real-time-vad'
import { expect, test, vi } from 'vitest'
import { defaultVoice } from '../../../../contract/chat/speech.ts'
import { recordOf } from '../../../../contract/fields.ts'
import { fakeService, refused } from '../../../testing/fakeService.ts'
import { fakeSpeaker, speech } from '../../../testing/fakeSound.ts'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { useVoiceCall } from './useVoiceCall.ts'

/** A call whose detector is ready after a second. */
async function openCall(answers = {}) {
  const microphone = { isOpen: false, hear: () => {} }
  const opens = (isOpen: boolean) => async () => void Object.assign(microphone, { isOpen })
  vi.spyOn(MicVAD, 'new').mockImplementation(async (options) => {
    await new Promise((ready) => setTimeout(ready, 1000))
    Object.assign(microphone, {
      isOpen: true,
      wasOpened: true,
      // Plays the part of the library reporting an utterance; 100 samples are enough, as empty
      // ones are ignored.
      hear: () => options?.onSpeechEnd?.(new Float32Array(100)),
    })
    return { start: opens(true), pause: opens(false), destroy: opens(false) } as MicVAD
  })
  const service = fakeService({ '*': {}, '*/tts': () => speech(), ...answers })
  const speaker = () => ({ key: 'yan', voice: defaultVoice })
  const mounted = await mountComposable(() => useVoiceCall({ speaker, onUserText() {}, onUnavailable() {} }))
  const asked = () => service.bodies('*/tts').map((body) => recordOf(body).text)
  return { ...mounted, call: mounted.state, microphone, asked, sound: fakeSpeaker() }
}

const sentences = (word: string) => [1, 2, 3, 4].map((place) => `${word}的第${place}句话在这里。`)

test('hanging up while the detector loads leaves no microphone open', async () => {
  const { call, microphone, wait } = await openCall()
  // No detector exists yet, so the call has to end a second time once it has loaded. wasOpened
  // proves that there was a microphone to close.
  call.end()
  await wait(1500)
  expect(microphone).toMatchObject({ wasOpened: true, isOpen: false })
})

test('two sentences are fetched ahead; muting the speaker drops the rest, and a muted microphone stays closed', async () => {
  const { call, microphone, sound, asked, wait } = await openCall()
  await wait(1500)
  call.toggleMicrophone()
  call.operations.speakText(sentences('静音').join(''))
  await wait(300)
  call.toggleSpeaker()
  expect(sound.played.map(({ muted }) => muted)).toEqual([true])
  sound.finish()
  await wait(300)
  // While the first sentence plays, the second and third are already fetched. The fourth would be
  // asked for at the second's turn, which the mute prevents.
  expect(asked()).toEqual(sentences('静音').slice(0, 3))
  expect([call.state.value, microphone.isOpen]).toEqual(['listening', false])
  call.toggleMicrophone()
  await wait()
  expect(microphone.isOpen).toBe(true)
})

test('without credits every sentence is refused with a toast, and the call listens again', async () => {
  const { call, wait, toasts } = await openCall({ '*/tts': () => refused(402, {}) })
  await wait(1500)
  // The refusal has no text of its own, so the call's own toast appears. The skipped sentence
  // empties the queue, which brings back listening.
  call.operations.speakText(sentences('没钱')[0] ?? '')
  await wait(300)
  expect([toasts(), call.state.value]).toEqual([['积分不足，无法语音对话'], 'listening'])
})

// One row for each way to fail: nothing understood, no recognition engine, and an answer that
// isn't JSON, which ends in the catch branch.
test.each([
  [{ error: '坏了' }, '没听清，请再说一次'],
  [{ error: '还没有配置', code: 'no_recognition' }, '还没有配置'],
  [new Response('<html>'), '语音识别失败，请重试'],
])('recognition that answers %j is told, and the call listens again', async (answer, told) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { call, microphone, wait, toasts } = await openCall({ '*/asr': () => answer })
  await wait(1500)
  microphone.hear()
  await wait(500)
  expect([toasts(), call.state.value, microphone.isOpen]).toEqual([[told], 'listening', true])
})

test('over plain http the call says that it needs https', async () => {
  // The check for a secure context throws before the detector is created.
  vi.stubGlobal('isSecureContext', false)
  const { toasts, wait } = await openCall()
  await wait()
  expect(toasts().join()).toContain('https')
})
