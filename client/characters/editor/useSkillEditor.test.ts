import { expect, test, vi } from 'vitest'
import { fakeService, heldAnswer, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useSkillEditor } from './useSkillEditor.ts'

const crop = new Blob(['png'], { type: 'image/png' })

async function openEditor(answers: Parameters<typeof fakeService>[0] = {}) {
  const service = fakeService({
    'GET */meta': { name: '小满', age: 0, avatar: '满', profile: { occupation: '学徒', tags: ['面包'] } },
    'GET */persona': { content: '话多' },
    'GET */memory': { content: '一起看过海' },
    'PUT /api/skills/:slug': { success: true },
    'POST */avatar': { success: true },
    'POST */generate-avatar': { status: 'ok' },
    ...answers,
  })
  const { state: editor, wait, toasts } = await mountComposable(useSkillEditor)
  void editor.open('a')
  await wait(200)
  async function save() {
    void editor.save()
    await wait(500)
  }
  return { service, editor, wait, toasts, save, updates: () => service.bodies('PUT /api/skills/:slug') }
}

test('a character that could not be read is never saved over', async () => {
  const { editor, save, updates, toasts } = await openEditor({ 'GET */meta': { error: '没有这个角色' } })
  await save()
  expect([editor.slug.value, updates(), toasts()]).toEqual(['a', [], []])
})

test('an emptied text is cleared, an unread one is left alone', async () => {
  const { editor, save, updates } = await openEditor({ 'GET */memory': refused(404, { error: '出错了' }) })
  editor.form.persona = ''
  await save()
  expect(updates()).toEqual([
    expect.objectContaining({ age: 0, temperature: 1, profile: { occupation: '学徒', tags: ['面包'] } }),
    { persona: '' },
  ])
  expect(editor.outcome.value?.text).toBe('保存成功')
})

test('a refused update ends the save as a failure', async () => {
  const { editor, save, updates } = await openEditor({ 'PUT /api/skills/:slug': { error: '内容太长' } })
  await save()
  expect([editor.outcome.value?.text, updates().length]).toEqual(['保存失败：内容太长', 1])
})

test('a refused avatar stops the save and stays pending until it is uploaded once', async () => {
  const { service, editor, save, updates } = await openEditor({
    'POST */avatar': refused(400, { error: '不是图片' }),
  })
  editor.avatar.confirmCrop(crop)
  editor.avatar.pick(new File([''], 'other.png'))
  editor.avatar.cancelCrop()
  await save()
  expect([editor.outcome.value?.text, updates(), window.avatarFile]).toEqual(['保存失败：不是图片', [], crop])

  service.answer({ 'POST */avatar': { success: true } })
  await save()
  await save()
  expect(service.sent('POST */avatar')).toHaveLength(2)
  expect([updates()[0]?.avatar, editor.avatar.isPending]).toEqual(['__img__', false])
})

test.each(['typed', 'generated'])('an avatar %s after a crop replaces the crop', async (way) => {
  const { service, editor, save, updates, wait } = await openEditor()
  editor.avatar.confirmCrop(crop)
  if (way === 'typed') editor.avatar.type('🍞')
  else void editor.avatar.generate()
  await wait(200)
  await save()
  expect(service.sent('POST */avatar')).toEqual([])
  expect(updates()[0]?.avatar).toBe(way === 'typed' ? '🍞' : '__img__')
})

test('a late text of the character before stays out of the form', async () => {
  const held = heldAnswer()
  const { editor, wait } = await openEditor({ 'GET /api/skills/a/persona': held.answer })
  void editor.open('b')
  await wait(200)
  held.give({ content: '别人的性格' })
  await wait(200)
  expect(editor.form.persona).toBe('话多')
})

test('a refused avatar drawing is told and changes nothing', async () => {
  const alert = vi.fn<() => void>()
  vi.stubGlobal('alert', alert)
  const { editor, wait } = await openEditor({ 'POST */generate-avatar': { error: '画不出来' } })
  void editor.avatar.generate()
  await wait(200)
  expect([alert.mock.calls, editor.form.avatar]).toEqual([[['画不出来']], '满'])
})
