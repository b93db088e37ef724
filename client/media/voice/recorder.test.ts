/*
 * Drives the recorder with a fake microphone and a fake clock: how a recording ends by itself, how
 * long the stream stays open, and what becomes of a start that is ended or refused before it runs.
 * The handles share one state, so what a test leaves open has to be released before the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeMicrophone } from '../../testing/fakeSound.ts'
import { wait } from '../../testing/mountScreen.ts'
import { createVoiceRecorder, type VoiceRecording } from './recorder.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(async () => {
  // A new handle can release what the test left open. This comes before the real clock returns, as
  // a pending release timer belongs to the fake one.
  await createVoiceRecorder().release()
  vi.useRealTimers()
})

// At 48 kHz a block keeps 1366 samples, and 352 blocks are the first to reach 480,000, which gives
// 480,832. At 44.1 kHz the blocks kept are 1 + 21 + 1 + 21 = 44.
test.each([
  { what: 'silence runs to the limit', rate: 48_000, blocks: [[0, 400]], samples: 480_832, written: 16_000 },
  // 22 silent blocks of 93 ms make the 2 s; the last is left out
  {
    what: 'silence after speech ends it',
    rate: 44_100,
    blocks: [
      [0.1, 1],
      [0, 21],
      [0.1, 1],
      [0, 40],
    ],
    samples: 44 * 1366,
    written: 14_700,
  },
])('a recording stops by itself, once: $what', async ({ rate, blocks, samples, written }) => {
  const microphone = fakeMicrophone(rate)
  const results: VoiceRecording[] = []
  // Zero counts as not set, so the defaults of 30 s and 2 s apply.
  await createVoiceRecorder({
    maxSec: 0,
    silenceSec: 0,
    onAutoStop: (result) => results.push(result),
  }).start()
  for (const [level = 0, count] of blocks) microphone.hear(level, count)
  await vi.waitFor(() => expect(results).toHaveLength(1))
  const file = atob(results[0]?.base64 ?? '')
  // The WAV header takes 44 bytes and each sample 2. Bytes 24 and 25 are the lower half of the
  // sample rate, low byte first.
  expect((file.length - 44) / 2).toBe(samples)
  expect(file.charCodeAt(24) + file.charCodeAt(25) * 256).toBe(written)
})

test('the microphone stays warm for 90 s after a prepare and 20 s after a recording', async () => {
  const { open, getUserMedia } = fakeMicrophone()
  const recorder = createVoiceRecorder()
  await Promise.all([recorder.prepare(), recorder.prepare()])
  await wait(89_000)
  await Promise.all([recorder.start(), recorder.start()])
  await wait(5000)
  await recorder.cancel()
  await wait(19_000)
  expect([open.size, getUserMedia.mock.calls.length]).toEqual([1, 1])
  await wait(1000)
  expect(open.size).toBe(0)
  expect(await recorder.stop()).toEqual({ base64: '', blob: null, durationMs: 0, hadSpeech: false })
  await recorder.prepare()
  await wait(90_000)
  expect(open.size).toBe(0)
})

// After a release the stream is closed as soon as it is granted; in the other cases the waiting
// start arms the 20 s timer.
test.each([
  ['stop', 1],
  ['cancel', 1],
  ['release', 0],
] as const)('a %s while the permission is asked for leaves no recording running', async (ending, warm) => {
  const { open, getUserMedia, newStream } = fakeMicrophone()
  getUserMedia.mockImplementation(() => new Promise((grant) => setTimeout(() => grant(newStream()), 500)))
  const recorder = createVoiceRecorder()
  const started = recorder.start()
  await recorder[ending]()
  await wait(500)
  await started
  expect([recorder.isRecording(), open.size]).toEqual([false, warm])
  await wait(20_000)
  expect(open.size).toBe(0)
})

test.each([
  [false, 'https'],
  [true, '系统设置'],
])(
  'where the page is secure: %s, a microphone that stays closed is put down to %s',
  async (isSecure, reason) => {
    vi.stubGlobal('isSecureContext', isSecure)
    fakeMicrophone().getUserMedia.mockRejectedValue(new DOMException('denied', 'NotAllowedError'))
    await expect(createVoiceRecorder().start()).rejects.toThrow(reason)
  },
)
