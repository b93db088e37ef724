/*
 * Mounts the publish dialog inside a provided plaza and drives it by its visible labels. The first
 * test tries to attach a stored voice, the second closes the dialog twice during one publish.
 * Stored voices, the age answer, the consent opener and the service's answers are all in place
 * before the dialog opens.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { askBeforeDiscarding } from '../../kit/unsaved.ts'
import { storeAgeAnswer } from '../../shell/compliance/ageAnswer.ts'
import { setConsentOpener } from '../../shell/compliance/consentLog.ts'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { providePlaza } from '../usePlaza.ts'
import PublishDialog from './PublishDialog.vue'

/**
 * An upper limit in place of the one second that `vi.waitFor` allows by default; a condition that
 * holds earlier ends the wait at once.
 */
const SLOW_MS = 10_000

async function openDialog(close = () => {}) {
  return mountScreen(
    defineComponent(() => {
      providePlaza()
      return () => h(PublishDialog, { character: { id: 'a1', name: '阿灯' }, onClose: close })
    }),
  )
}

test('a draft, in which nobody would hear the role speak, is not attached', async () => {
  const slots = [{ id: 'design_local_1', name: '晚灯', voiceType: 'voice_design' }]
  deviceStorage.setJson('rerev_my_voices', { slots, unlocked: 0 })
  const { page, tap, toasts, wait } = await openDialog()
  await tap('🎤 选择一条我的声音一起发布')
  await wait(200)
  await tap('晚灯')
  expect(toasts().join()).toContain('本地草稿')
  // Confirming after the refusal shows that the toast was no mere warning: the draft must not end
  // up attached.
  await tap('确定')
  expect(page.text()).not.toContain('已附带')
})

test('a role that is on its way is left without a question, and a refused one not without its text', async () => {
  // Answers "no", so a close that does ask leaves the dialog open.
  const ask = vi.fn<() => Promise<boolean>>(async () => false)
  askBeforeDiscarding(ask)
  onTestFinished(() => askBeforeDiscarding(async () => true))
  storeAgeAnswer(true)
  setConsentOpener(async (itemKey) => ({ ok: true, checked: true, itemKey }))
  // The upload stays unanswered until `review.give`, which holds the dialog in its reviewing state
  // for the first close.
  const review = heldAnswer()
  fakeService({
    'POST */upload-url': { status: 'ok', upload_url: '/signed', object_key: 'uploaded' },
    'PUT /signed': {},
    'POST */plaza/upload': review.answer,
  })
  const close = vi.fn<() => void>()
  const { page, tap, toasts } = await openDialog(close)
  await page.get('textarea').setValue('她每天傍晚点灯，也替晚归的人留一盏，从不问他们去了哪里。')
  await tap('📤 发布到广场')
  await vi.waitFor(() => expect(page.text()).toContain('内容审核中'), SLOW_MS)
  await tap('关闭')
  // Questions first, closings second. `close` only counts, so the dialog stays mounted and the
  // same publish can still be refused below.
  expect([ask.mock.calls.length, close.mock.calls.length]).toEqual([0, 1])

  review.give({ success: false, error: '审核未通过' })
  await vi.waitFor(() => expect(toasts()).toContain('审核未通过'), SLOW_MS)
  await tap('关闭')
  // The text is the user's only copy again, so this close asks once, and the "no" keeps the
  // closings at 1.
  expect([ask.mock.calls.length, close.mock.calls.length]).toEqual([1, 1])
})
