/*
 * Tests the profile form against a fake service, chiefly by which request bodies it sends. The
 * cases cover gaps filled from the mirror, a failed load, edits that overlap a load or a save, and
 * failed saves. Edits aren't saved at once, so the tests wait before they look at what was sent.
 */
import { expect, test } from 'vitest'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useProfileForm } from './useProfileForm.ts'

const READ = 'GET /api/user/profile'
const SAVE = 'PUT /api/user/profile'
const MIRROR = 'POST /api/server/profile'
const stored = { name: '小满', gender: '', avatar: '', bio: '爱喝茶', age: 24, birthday: '' }

/**
 * Answers given by a test replace the defaults of the same route.
 */
async function openForm(answers: Parameters<typeof fakeService>[0] = {}) {
  const service = fakeService({
    [READ]: stored,
    [SAVE]: { success: true },
    [MIRROR]: { success: true },
    ...answers,
  })
  const { state, wait } = await mountComposable(useProfileForm)
  // Not awaited, because a test may hold back the answer to the read.
  void state.loadProfileForm()
  await wait(50)
  return { ...state, service, wait }
}

test.each([
  [
    'a lagging mirror fills only empty fields',
    stored,
    { nickname: '旧名', bio: '旧', gender: '女' },
    [{ gender: '女' }],
  ],
  ['a phone number is no nickname', { ...stored, name: '' }, { nickname: '13800000000' }, []],
])('%s', async (_what, local, profile, written) => {
  const { form, service, wait } = await openForm({
    [READ]: local,
    'GET /api/server/profile': { success: true, profile },
  })
  await wait(2000)
  // In the first case just the missing gender is written, not the mirror's older name and bio. In
  // the second nothing is saved and the name stays blank.
  expect(service.bodies(SAVE)).toEqual(written)
  expect(form).toMatchObject({ name: local.name, bio: '爱喝茶' })
})

test('after a failed load only the edited fields are sent', async () => {
  const { edit, service, wait } = await openForm({ [READ]: refused(400, { error: '坏了' }) })
  // "x" isn't a number, so the age goes out as null. The fields that were never read stay out of
  // the body, where their blanks would overwrite stored values.
  edit({ age: 'x' })
  await wait(900)
  expect([service.bodies(SAVE), service.bodies(MIRROR)]).toEqual([
    [{ age: null, changed: ['age'] }],
    [{ age: null, changed: ['age'] }],
  ])
})

test('what is typed during the load or during a save is kept and saved', async () => {
  const [read, save, mirror] = [heldAnswer(), heldAnswer(), heldAnswer()]
  const { edit, service, wait, saveLine } = await openForm({
    [READ]: read.answer,
    [SAVE]: save.answer,
    [MIRROR]: mirror.answer,
  })
  edit({ bio: '新签名' })
  // The read is still held, so the bio has to wait: the first body expected below already contains
  // the stored fields.
  await wait(1000)
  read.give(stored)
  await wait(50)
  edit({ gender: '女' })
  save.give({ success: true })
  await wait(50)
  // The record is saved but the mirror's answer is still held, and the line shows that the save
  // counts as running until then.
  expect(saveLine.value).toBe('⏳ 保存中…')
  edit({ age: '25' })
  await wait(1000)
  // Set before the held answer is released, so that the second save's mirror request gets an
  // answer at once.
  service.answer({ [MIRROR]: { success: true } })
  mirror.give({ success: true })
  await wait(50)
  // Gender and age were both typed while the first save ran, and go out together in a single
  // second one.
  expect(service.bodies(SAVE)).toEqual([
    { ...stored, bio: '新签名', changed: ['bio'] },
    { ...stored, bio: '新签名', gender: '女', age: 25, changed: ['gender', 'age'] },
  ])
})

test.each([
  [refused(400, { error: '年龄不对' }), '❌ 保存失败: 年龄不对'],
  [offline, '❌ 保存失败: 网络错误'],
])('a failed save stays on show and is not mirrored', async (answer, line) => {
  const { edit, service, wait, saveLine } = await openForm({ [SAVE]: answer })
  edit({ age: '999' })
  // Long enough to show that the line doesn't clear itself.
  await wait(20_000)
  expect([saveLine.value, service.sent(MIRROR)]).toEqual([line, []])
})
