/*
 * Runs the editor composable against a faked service and checks which requests its saves send and
 * what the user is told. `openEditor` opens character `a` with default answers that a test can
 * replace, at the start or later through `service.answer`. The tests cover partial updates,
 * merging with texts changed elsewhere, failed saves, the pending avatar and answers that arrive
 * late.
 */
import { expect, test, vi } from 'vitest'
import { textsOf } from '../../../contract/fields.ts'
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
    'POST */generate-avatar': { status: 'ok', path: '/api/image/generated/1.png' },
    'GET /api/image/generated/1.png': () =>
      new Response('drawn', { headers: { 'content-type': 'image/png' } }),
    ...answers,
  })
  const { state: editor, wait, toasts } = await mountComposable(useSkillEditor)
  void editor.open('a')
  await wait(200)
  async function save() {
    void editor.save()
    await wait(500)
  }
  /** What each update changes. */
  const updates = () =>
    service.bodies('PUT /api/skills/:slug').map(({ changed, ...fields }) => {
      // A body with `changed` is cut down to the fields named there. A long text is sent without
      // that list, so its body is returned as it is.
      const names = textsOf(changed)
      return names.length > 0 ? Object.fromEntries(names.map((name) => [name, fields[name]])) : fields
    })
  return { service, editor, wait, toasts, save, updates }
}

// `save` returns early while `name` has not been read. Otherwise the blank form would overwrite
// the stored fields, and so there is neither an update nor a notice.
test('a character that could not be read is never saved over', async () => {
  const { editor, save, updates, toasts } = await openEditor({ 'GET */meta': { error: '没有这个角色' } })
  editor.form.name = '大满'
  await save()
  expect([editor.slug.value, updates(), toasts()]).toEqual(['a', [], []])
})

// The age of 0 must not turn into null, and the profile's `tags`, which the empty form doesn't
// have, must survive. `temperature` is 1 because the reply has none.
test('the basic fields are sent together, and what was read is sent back as it was', async () => {
  const { service, editor, save } = await openEditor()
  editor.form.impression = '爱笑'
  await save()
  expect(service.bodies('PUT /api/skills/:slug')).toEqual([
    {
      name: '小满',
      gender: '',
      age: 0,
      avatar: '满',
      profile: { occupation: '学徒', tags: ['面包'] },
      impression: '爱笑',
      temperature: 1,
      style_tags: '',
      boundaries: '',
      image_sharing: 'passive',
      changed: ['impression'],
    },
  ])
})

// The three fields fail at different steps: `name` at the update itself, `boundaries` and `memory`
// already at the read that comes before their merge. All must end in the same message.
test.each(['name', 'boundaries', 'memory'] as const)(
  'a character that another device has deleted is told as gone by a save of its %s',
  async (field) => {
    const { service, editor, save } = await openEditor()
    service.answer({ '*/api/skills/*': refused(404, { success: false, error: '没有这个角色' }) })
    editor.form[field] = '改过的'
    await save()
    expect(editor.outcome.value?.text).toBe('保存失败：没有这个角色')
  },
)

// A reply without `content` is read as an empty string, not as a failure, so the field doesn't
// land in `unread` and can be saved.
test('a text that the service leaves out is an empty one', async () => {
  const { editor, save, updates } = await openEditor({ 'GET */memory': {} })
  editor.form.memory = '一起看过海'
  await save()
  expect([[...editor.unread], updates()]).toEqual([[], [{ memory: '一起看过海' }]])
})

// Two saves give two updates in all: the first sends the age and then the persona, the second
// finds nothing changed. Emptying the persona counts as a change, since a text had been read. The
// memory was never read, so what was typed there is held back, and a later successful read
// replaces it.
test('a save changes what was changed since the last one, and an unread text only after it was read', async () => {
  const { service, editor, save, updates, wait } = await openEditor({
    'GET */memory': refused(404, { error: '出错了' }),
  })
  editor.form.age = 20
  editor.form.persona = ''
  editor.form.memory = '没读到就写的'
  await save()
  await save()
  expect(updates()).toEqual([{ age: 20 }, { persona: '' }])
  expect(editor.outcome.value?.text).toBe('保存成功')

  service.answer({ 'GET */memory': { content: '一起看过海' } })
  void editor.readLongText('memory')
  await wait(200)
  expect(editor.form.memory).toBe('一起看过海')
})

test.each([
  ['boundaries', 'meta'],
  ['persona', 'persona'],
  ['memory', 'memory'],
] as const)(
  'a saved %s neither returns what was deleted meanwhile nor loses what was added',
  async (field, path) => {
    // One reply serves all three cases: the meta reader takes `boundaries` from it, the long text
    // readers take `content`.
    const stored = (content: string) => ({ [`GET */${path}`]: { content, boundaries: content } })
    const { service, editor, save, updates } = await openEditor(stored('- 海边\n- 秘密'))
    service.answer(stored('- 海边\n- 新学到的'))
    // Three versions meet here. The text read first has 海边 and 秘密, the typed one adds 爬山, and the
    // stored one has meanwhile lost 秘密 and gained 新学到的. The merge keeps 海边, 爬山 and 新学到的, and 秘密
    // doesn't come back.
    editor.form[field] += '\n- 爬山'
    await save()
    expect([updates(), editor.form[field]]).toEqual([
      [{ [field]: '- 海边\n- 爬山\n- 新学到的' }],
      '- 海边\n- 爬山\n- 新学到的',
    ])
    expect(editor.outcome.value?.isDone).toBe(true)
  },
)

// The failed request may still have reached the service, which here did store 秘密. The typed text
// is then put back to what was read at the start, so a comparison with that alone would find no
// change, and a merge would take 秘密 for a line added elsewhere.
test('what was taken out after a save without an answer is taken out of the character too', async () => {
  const { service, editor, save, updates, wait } = await openEditor()
  service.answer({ 'PUT /api/skills/:slug': () => Promise.reject(new TypeError('Failed to fetch')) })
  editor.form.memory = '一起看过海\n秘密'
  await save()
  await wait(20_000)
  expect(editor.outcome.value?.isDone).toBe(false)
  service.answer({
    'PUT /api/skills/:slug': { success: true },
    'GET */memory': { content: '一起看过海\n秘密' },
  })
  editor.form.memory = '一起看过海'
  await save()
  expect(updates().at(-1)).toEqual({ memory: '一起看过海' })
  expect(editor.outcome.value?.isDone).toBe(true)
})

// The basic fields go first and their refusal ends the save, so the persona isn't sent. Neither
// counts as saved, which is why the second save sends both.
test('a refused update ends the save as a failure', async () => {
  const { service, editor, save, updates } = await openEditor({
    'PUT /api/skills/:slug': { error: '内容太长' },
  })
  Object.assign(editor.form, { name: '大满', persona: '话少' })
  await save()
  expect([editor.outcome.value?.text, updates()]).toEqual(['保存失败：内容太长', [{ name: '大满' }]])
  service.answer({ 'PUT /api/skills/:slug': { success: true } })
  await save()
  expect(updates().slice(1)).toEqual([{ name: '大满' }, { persona: '话少' }])
})

// The empty body brings no reason of its own, so the fallback text is used in both places.
test('a save without an answer gives one reason, beside the form and as a notice', async () => {
  const { editor, save, toasts } = await openEditor({ 'PUT /api/skills/:slug': refused(500, {}) })
  editor.form.name = '大满'
  await save()
  expect([editor.outcome.value?.text, ...toasts()]).toEqual(['保存失败：网络错误', '保存失败: 网络错误'])
})

// Cancelling a second pick must leave the first crop pending. Of the three saves the first is
// refused, the second uploads and the third has nothing left to send, which makes two uploads. No
// field is updated until the upload has succeeded.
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

// Typing drops the waiting crop, so the save sends the text alone and uploads nothing.
test('an avatar typed after a crop replaces the crop', async () => {
  const { service, editor, save, updates } = await openEditor()
  editor.avatar.confirmCrop(crop)
  editor.avatar.type('🍞')
  await save()
  expect([service.sent('POST */avatar'), updates()]).toEqual([[], [{ avatar: '🍞' }]])
})

// The drawing is only held as a pending crop until the save, which then uploads one picture: the
// drawn one and not the crop before it.
test('a drawn avatar replaces a crop and is stored by the save only', async () => {
  const { service, editor, save, wait } = await openEditor()
  editor.avatar.confirmCrop(crop)
  void editor.avatar.generate()
  await wait(200)
  expect([editor.avatar.isPending, service.sent('POST */avatar')]).toEqual([true, []])
  expect(await window.avatarFile?.text()).toBe('drawn')
  await save()
  expect(service.sent('POST */avatar')).toHaveLength(1)
})

// An `ok` without a `path` means that there is no draft to fetch. The form takes the mark of an
// uploaded avatar, and nothing is left for a save to upload.
test('an avatar that a service has drawn and stored already is shown', async () => {
  const { service, editor, wait } = await openEditor({ 'POST */generate-avatar': { status: 'ok' } })
  void editor.avatar.generate()
  await wait(200)
  expect(editor.avatar.face.picture).toContain('/api/skills/a/avatar?_t=')
  expect([editor.form.avatar, editor.avatar.isPending]).toEqual(['__img__', false])
  expect(service.sent('GET /')).toEqual([])
})

// The persona of `a` is held back until `b` is open. `readLongText` compares the slug it started
// with and drops the late text, so the form keeps the default answer given for `b`.
test('a late text of the character before stays out of the form', async () => {
  const held = heldAnswer()
  const { editor, wait } = await openEditor({ 'GET /api/skills/a/persona': held.answer })
  void editor.open('b')
  await wait(200)
  held.give({ content: '别人的性格' })
  await wait(200)
  expect(editor.form.persona).toBe('话多')
})

// The service's own reason is shown rather than the fallback, and the avatar that was read stays
// in the form.
test('a refused avatar drawing is told and changes nothing', async () => {
  const alert = vi.fn<() => void>()
  vi.stubGlobal('alert', alert)
  const { editor, wait } = await openEditor({ 'POST */generate-avatar': { error: '画不出来' } })
  void editor.avatar.generate()
  await wait(200)
  expect([alert.mock.calls, editor.form.avatar]).toEqual([[['画不出来']], '满'])
})
