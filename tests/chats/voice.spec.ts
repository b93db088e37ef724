/*
 * Tests speech in both directions with a microphone that plays a known sentence: a call to a
 * character, a held voice message and a call to an agent. The `phone` fixture builds a service, a
 * mock recogniser and a browser for each test, and counts the open microphone tracks inside the
 * page. The tests use that count to see that the microphone is taken and given back. Recognition
 * and speech take their time, hence the longer limits.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LLMock } from '@copilotkit/aimock'
import type { Page } from '@playwright/test'
import { logIn } from '../support/login.mjs'
import { launchWithMicrophone } from '../support/microphone.ts'
import { startService } from '../support/service.mjs'
import { test as base, errorsOf, expect } from '../support/support.ts'

/**
 * Used three times over: spoken into the microphone, returned by the mock recogniser, and expected
 * as the user's bubble.
 */
const SAID = '今天下班好累啊'

/** A conversation in a browser with a microphone, on a service that speaks locally and has a recogniser. */
const test = base.extend<{ phone: Page }>({
  phone: async ({ viewport }, use) => {
    const folder = await mkdtemp(join(tmpdir(), 'voice-'))
    // Port 0 lets the system choose a free one. The peer therefore has to start before the
    // service, which is given the resulting address.
    const peer = new LLMock({ port: 0 })
    peer.onTranscription({ transcription: { text: SAID } })
    const { address, stop } = await startService({
      TZ: 'Asia/Shanghai',
      DATA_DIR: folder,
      REPLY_PACE: '0.1',
      SPEECH_BASE_URL: `${await peer.start()}/v1`,
      RECOGNITION_MODEL: 'recogniser',
    })
    const browser = await launchWithMicrophone(SAID, folder)
    const context = await browser.newContext({ baseURL: address, viewport })
    await logIn(context, address)
    // Added before the page is created, so that it wraps `getUserMedia` ahead of the client's
    // scripts. It runs anew for every document, and the count starts from nothing after a reload.
    await context.addInitScript(() => {
      const tracks: MediaStreamTrack[] = []
      // The native method fails when called without its object, hence the binding.
      const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
      navigator.mediaDevices.getUserMedia = async (wanted) => {
        const stream = await open(wanted)
        tracks.push(...stream.getTracks())
        return stream
      }
      Reflect.set(
        window,
        'openMicrophones',
        () => tracks.filter(({ readyState }) => readyState === 'live').length,
      )
    })
    const page = await context.newPage()
    await use(page)
    // Taken down in the order of use: the browser first, then the service it talks to, and the
    // folder last, since the service keeps its data there.
    await browser.close()
    await stop()
    void peer.stop()
    await rm(folder, { recursive: true })
  },
})

// Leaves room for the waits of 60 seconds below, which the test's own limit would otherwise cut
// short.
test.describe.configure({ timeout: 90_000 })
const patiently = expect.configure({ timeout: 40_000 })
/**
 * Returns a function, because `expect.poll` has to ask the page again each time.
 */
const openMicrophones = (page: Page) => () => page.evaluate('openMicrophones()')

test('a whole call: heard, answered, spoken, hung up, microphone released', async ({ phone }) => {
  const errors = errorsOf(phone)
  const detectorFiles: string[] = []
  phone.on('request', (request) => /vad/.test(request.url()) && detectorFiles.push(request.url()))
  await phone.goto('/#/chat/顾砚')
  await expect(phone.locator('.bubble').first()).toBeAttached()
  // The speech detector must not be fetched by merely opening the chat. The listener was set
  // before the page loaded, so a request up to this point would be in the list.
  expect(detectorFiles).toEqual([])

  const spoken = phone.waitForResponse('**/tts', { timeout: 60_000 })
  await phone.getByRole('button', { name: '实时语音对话' }).click()
  const call = phone.getByRole('dialog', { name: '顾砚' })
  await patiently(call.getByRole('log')).toContainText(SAID)
  const speech = await spoken
  expect(speech.headers()['content-type']).toBe('audio/wav')
  expect(speech.request().postDataJSON()).toMatchObject({
    voice_id: '远山',
    voice_session: expect.stringMatching(/^vs_/),
  })
  await expect(call).toContainText('vu正在说...')
  await patiently(call).toContainText('正在听你说...')
  // Still one after the character has spoken: a new turn must not leave a second microphone open.
  await patiently.poll(openMicrophones(phone)).toBe(1)

  await call.getByRole('button', { name: '挂断' }).click()
  await expect(call).toBeHidden()
  // Hiding the dialog is not enough; every track has to have ended.
  await expect.poll(openMicrophones(phone)).toBe(0)
  await expect(phone.locator('.bubble.user').last()).toHaveText(SAID)
  expect(errors).toEqual([])
})

test('a held key sends a voice message, which is answered by one that plays after a reload', async ({
  phone,
}) => {
  const errors = errorsOf(phone)
  await phone.goto('/#/chat/顾砚')
  await phone.getByRole('button', { name: '切换到语音' }).click()
  // Also brings the mouse over the key, as `mouse.down` presses wherever the pointer is.
  await phone.getByRole('button', { name: '按住 说话' }).hover()
  // The key is pressed only once the microphone is open, so the recording does not depend on how
  // long opening takes.
  await expect.poll(openMicrophones(phone)).toBe(1)
  const marked = phone.waitForResponse('**/voice/mark')
  await phone.mouse.down()
  // Holds the key until at least one second is shown, from 0:01 to 0:09.
  await patiently(phone.locator('.recording')).toContainText(/0:0[1-9]/)
  await phone.mouse.up()
  // The reload must not come before this answer, as the page is then left with only what has been
  // stored.
  await marked

  await phone.reload()
  await expect(phone.locator('.bubble.user.is-voice')).toBeVisible()
  await phone.locator('.bubble.assistant.is-voice button').first().click()
  await expect(phone.getByRole('button', { name: '停止播放' })).toBeVisible()
  expect(errors).toEqual([])
})

test('an agent answers a call from the private chat aloud', async ({ phone }) => {
  const errors = errorsOf(phone)
  await phone.goto('/#/private-chat?aid=a1700000000001&noGreet=1')
  // Registered before the call is placed, because the agent's speech may follow without another
  // action of the test.
  const spoken = phone.waitForResponse('**/tts', { timeout: 60_000 })
  await phone.getByRole('button', { name: '更多功能' }).click()
  await phone.getByLabel('第 2 页').click()
  await phone.getByRole('button', { name: '打电话' }).click()
  const speech = await spoken
  expect(speech.ok()).toBe(true)
  expect(speech.request().postDataJSON()).toMatchObject({ voice_id: '小川' })

  await phone.getByRole('button', { name: '挂断' }).click()
  await expect.poll(openMicrophones(phone)).toBe(0)
  await expect(phone.locator('.bubble.user').first()).toHaveText(SAID)
  expect(errors).toEqual([])
})
