/*
 * Runs `usePublish` without its dialog and judges it by what reaches the fake service and by the
 * toasts. `openPublish` sets up the service, the age answer and the consent, mounts the composable
 * under a provided plaza and hands both back. The tests then change the form, publish, and compare
 * the bodies of the signed uploads and of the final post. Those for edits also swap the service's
 * answers in between, to play another device or a recovered connection.
 */
import { expect, onTestFinished, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { askBeforeDiscarding } from '../../kit/unsaved.ts'
import { storeAgeAnswer } from '../../shell/compliance/ageAnswer.ts'
import { setConsentOpener } from '../../shell/compliance/consentLog.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { testRole } from '../testRole.ts'
import { providePlaza } from '../usePlaza.ts'
import { type Publish, usePublish } from './usePublish.ts'

const LIST = 'GET /api/server/plaza/list'
const listOf = (items: object[]) => ({ status: 'ok', items })

/** An open publish dialog of an adult who agrees to everything. */
async function openPublish(opening: Parameters<typeof usePublish>[0], answers = {}) {
  deviceStorage.setJson('plaza_my_ids', ['one'])
  // The answers of a test are spread last and replace these. By default the list holds just the
  // edited role, or nothing for a new one.
  const service = fakeService({
    [LIST]: listOf(opening.role ? [opening.role] : []),
    'GET */data.json': opening.data ?? {},
    'POST */upload-url': { status: 'ok', upload_url: '/signed', object_key: 'uploaded' },
    'PUT /signed': {},
    'POST */plaza/upload': { success: true },
    ...answers,
  })
  storeAgeAnswer(true)
  setConsentOpener(async (itemKey) => ({ ok: true, checked: true, itemKey }))
  // Assigned when the setup of `Dialog` runs, which is during `mountScreen`, so it may be read
  // only after that await.
  let publish!: Publish
  const Dialog = defineComponent(() => {
    publish = usePublish(opening)
    return () => null
  })
  const { toasts, wait } = await mountScreen(
    defineComponent(() => {
      providePlaza()
      return () => h(Dialog)
    }),
  )
  return { service, publish, toasts, wait }
}

test('strangers get no text that the author erased, and no picture that the author removed', async () => {
  const picture = 'data:image/png;base64,AA=='
  const character = {
    id: 'a1',
    name: '阿灯',
    appearance: '红发',
    backstory: '真名是林树',
    chatBackground: picture,
  }
  const { service, publish } = await openPublish({})
  // The one picture fills both the cover and the chat background, which is why a single removal
  // below has to empty both.
  await publish.prefillPublishForm(character)
  Object.assign(publish.form, { appearance: '', backstory: '' })
  publish.removePublishBackground()
  await publish.publishRole()
  // `toMatchObject` also compares the array's length: one body means that only the data file was
  // sent and no picture.
  expect(service.bodies('PUT /signed')).toMatchObject([
    { appearance: '', backstory: '', chat_background: '' },
  ])
  expect(service.bodies('POST */plaza/upload')).toMatchObject([{ background: '', chat_background: '' }])
})

test('another character is put in the place of a written introduction only when the author agrees', async () => {
  askBeforeDiscarding(async () => false)
  onTestFinished(() => askBeforeDiscarding(async () => true))
  const { publish } = await openPublish({})
  // The first two fills ask nothing, since no field differs from what was filled in. After the
  // introduction is typed the third one asks, gets a "no", and leaves the second character with
  // all 28 characters of the text.
  await publish.prefillPublishForm({ id: 'a1', name: '阿灯' })
  await publish.prefillPublishForm({ id: 'a2', name: '小满' })
  publish.form.intro = '她每天傍晚点灯，也替晚归的人留一盏，从不问他们去了哪里。'
  await publish.prefillPublishForm({ id: 'a1', name: '阿灯' })
  expect([publish.form.name, publish.form.intro.length]).toEqual(['小满', 28])
})

test("an edit takes no chat background from the user's own character", async () => {
  // Shares its id with the published role, so a lookup by id among the user's characters would
  // find this picture.
  const own = { id: 'one', name: '阿灯', chatBackground: 'data:image/png;base64,AA==' }
  fakeService({ 'GET /api/agent/profile/list': { agents: [own] } })
  await agentStore.loadAgents()
  const { service, publish } = await openPublish({ role: testRole('one'), data: { setting: '设定' } })
  await publish.publishRole()
  expect(service.bodies('POST */plaza/upload')).toMatchObject([{ chat_background: '' }])
})

test('an edit is not saved without its data file, and keeps the voice and what the user typed', async () => {
  const voice = { id: 'v', name: '我的', source: 'clone' }
  const { service, publish } = await openPublish(
    { role: testRole('one', { voice, avatar: 'agent-plaza/one/avatar.jpg' }) },
    { 'GET */data.json': refused(500, {}) },
  )
  // Typed while the old backstory is still unknown. The form counts it as changed, so the file
  // that arrives later must not replace it.
  publish.form.backstory = '新写的'
  await publish.publishRole()
  // The save asks for the data file again, fails, and returns to the preview before any upload
  // starts.
  expect([publish.step.value, service.bodies('PUT /signed')]).toEqual(['preview', []])

  service.answer({ 'GET */data.json': { setting: '设定', backstory: '旧的' } })
  await publish.publishRole()
  // The setting comes from the file now readable, the backstory from the user. The avatar's
  // address has been turned back into its storage key, so it isn't uploaded a second time.
  expect(service.bodies('PUT /signed')).toMatchObject([{ setting: '设定', backstory: '新写的', voice }])
  expect(service.bodies('POST */plaza/upload')).toMatchObject([
    { id: 'one', voice, avatar: 'agent-plaza/one/avatar.jpg', creator_token: '' },
  ])
})

test('an edit changes nothing that another device has changed meanwhile, and brings no deleted role back', async () => {
  const now = testRole('one', { intro: '新写的', collection: '山里', price: 3 })
  // The collection remembered on this device is out of date too; the one in the list must win over
  // it.
  deviceStorage.setJson('plaza_role_collections_v1', { one: '海边' })
  const { service, publish, toasts } = await openPublish(
    { role: testRole('one', { intro: '旧的', collection: '海边' }), data: {} },
    { [LIST]: listOf([now]) },
  )
  // The only field the user touches. Everything else has to follow `now`, although the editor was
  // opened with the older role.
  publish.form.tagsStr = '灯'
  await publish.publishRole()
  const { intro, collection, price } = now
  expect(service.bodies('POST */plaza/upload')).toMatchObject([{ intro, collection, price, tags: ['灯'] }])

  // With an empty list the role counts as deleted, and the save must stop before it posts
  // anything.
  const late = await openPublish({ role: now }, { [LIST]: listOf([]) })
  await late.publish.publishRole()
  expect(late.service.bodies('POST */plaza/upload')).toEqual([])
  expect(toasts().join()).toContain('在别处删除')
})

test('what another device does while the editor is open holds, too', async () => {
  const role = testRole('one', { intro: '真名是林树' })
  const { service, publish, toasts, wait } = await openPublish({ role })
  // Lets the check made on opening finish with the old answer, so that only the one before the
  // save can notice the change.
  await wait(100)
  service.answer({ [LIST]: listOf([{ ...role, intro: '守灯的人' }]) })
  publish.form.tagsStr = '灯'
  await publish.publishRole()
  expect(service.bodies('POST */plaza/upload')).toMatchObject([{ intro: '守灯的人', tags: ['灯'] }])

  service.answer({ [LIST]: listOf([]) })
  await publish.publishRole()
  // Still the one post from the first save.
  expect(service.bodies('POST */plaza/upload')).toHaveLength(1)
  expect(toasts().join()).toContain('在别处删除')
})

test.each([
  ['可能已经公开了', offline],
  ['名字太长', refused(400, { error: '名字太长' })],
])('a publish that ends in "%s" says so', async (text, answer) => {
  const { publish, toasts } = await openPublish({}, { 'POST */plaza/upload': answer })
  // A new role needs a character first: without one `publishRole` returns at once.
  await publish.prefillPublishForm({ id: 'a1', name: '阿灯' })
  await publish.publishRole()
  // The expected text is only a part of the toast, hence the search in the whole list as one
  // string.
  expect(JSON.stringify(toasts())).toContain(text)
})
