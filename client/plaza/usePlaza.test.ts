/*
 * Tests the plaza as a whole, with its real composables mounted against a fake service. Each test
 * opens it through openPlaza, changes the answers as it goes, and looks at state, toasts, storage
 * and sent requests. Held answers let a test decide the order in which replies arrive, and wait
 * lets timers and pending promises run.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type PlazaRole, roleFolder } from '../../contract/characters/plaza.ts'
import { defaultVoice } from '../../contract/chat/speech.ts'
import { deviceStorage } from '../kit/storage.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { userStore } from '../shell/stores/userStore.ts'
import { dataLines, fakeService, heldAnswer, offline, refused } from '../testing/fakeService.ts'
import { fillStorage } from '../testing/fullStorage.ts'
import { mountComposable } from '../testing/mountScreen.ts'
import { testRole } from './testRole.ts'
import { providePlaza } from './usePlaza.ts'

const LIST = 'GET /api/server/plaza/list'
const CHAT = 'POST /api/agent/private_chat'
const [one, two] = [testRole('one'), testRole('two')]
const listOf = (items: PlazaRole[]) => ({ status: 'ok', items })

// The store is shared by the module, so characters loaded in one test would show up in the next.
beforeEach(() => agentStore.reset())

/**
 * Given routes are spread last and so replace the default answers.
 */
async function openPlaza(routes: Parameters<typeof fakeService>[0] = {}) {
  const service = fakeService({
    [LIST]: listOf([one, two]),
    'GET /api/agent/profile/list': { agents: [] },
    ...routes,
  })
  const mounted = await mountComposable(providePlaza)
  // The list is loaded before the test begins, so one and two are there from the start.
  await mounted.state.lists.loadPlazaList()
  return { ...mounted, ...mounted.state, service }
}

test.each(['13800000000', 'lin@example.com', '小雨'])(
  'strangers see no login as the author: %s',
  async (username) => {
    userStore.username = username
    const { creator } = await openPlaza()
    // A phone number or mail address yields an empty name; an ordinary name is used as it is.
    expect(creator.plazaCreatorName.value).toBe(username === '小雨' ? username : '')
  },
)

test('a late list changes nothing, and a full page has more even when the free tab drops some of it', async () => {
  const { lists, service, wait } = await openPlaza()
  // Holds back the reply for the tab new, so that it can arrive after the one for free.
  const late = heldAnswer()
  service.answer({ [LIST]: late.answer })
  lists.chooseTab('new')
  await wait(1)
  // Twenty roles, of which the first three cost 3. The free tab drops those and leaves 17, yet
  // hasMore must go by the twenty received.
  service.answer({
    [LIST]: listOf(Array.from({ length: 20 }, (_, at) => testRole(`r${at}`, { price: at < 3 ? 3 : 0 }))),
  })
  lists.chooseTab('free')
  await wait(1)
  // The older request is answered last; if it counted, a single role would be visible.
  late.give(listOf([one]))
  await wait(1)
  expect([lists.visible.value.length, lists.hasMore.value]).toEqual([17, true])
})

test('a reply lands with the role that was asked, a failure is no line, and a fresh list keeps the role', async () => {
  const reply = heldAnswer()
  const { lists, view, trial, service, wait } = await openPlaza({ [CHAT]: reply.answer })
  view.showSingle(one)
  await wait(1)
  trial.draft.value = '在吗'
  void trial.sendTrialMessage(one)
  // Moves on to the second role while the first still owes its reply.
  view.index.value = 1
  await wait(1)
  reply.give(dataLines([{ type: 'content', content: '在' }]))
  await wait(1)
  // The reply stands with one, though two was shown when it came.
  expect([one, two].map((role) => trial.trialLinesOf(role).map(({ text }) => text))).toEqual([
    ['我是one', '在吗', '在'],
    ['我是two'],
  ])

  // The order of the list is turned round as well, so that keeping the index alone would end at
  // the wrong role.
  service.answer({ [CHAT]: refused(500, { error: '坏了' }), [LIST]: listOf([two, one]) })
  trial.draft.value = '你呢'
  await trial.sendTrialMessage(two)
  expect(trial.trialLinesOf(two).at(-1)).toMatchObject({ text: '（坏了）', isHint: true })
  // Only the answered line for one is counted; the failed attempt with two leaves no entry.
  expect(deviceStorage.json('plaza_trial_quota_v2')).toEqual({ one: { date: '2026-1-5', count: 1 } })
  await lists.loadPlazaList()
  expect(view.current.value?.id).toBe('two')
})

test('a role that the list does not hold is tried all the same, until it is hidden', async () => {
  const { lists, records, view, wait } = await openPlaza()
  const elsewhere = testRole('elsewhere')
  view.showSingle(elsewhere)
  await wait(1)
  await lists.loadPlazaList()
  // The two listed roles and the one from elsewhere make three, even after a reload.
  expect([view.current.value?.id, lists.visible.value.length]).toEqual(['elsewhere', 3])
  records.hide('elsewhere')
  await wait(1)
  expect(view.current.value?.id).toBe('one')
  view.showSingle(elsewhere)
  // Back in the grid the foreign role is no longer among the listed ones.
  view.showGrid()
  expect(lists.visible.value.map(({ id }) => id)).toEqual(['one', 'two'])
})

test('five lines in a conversation close the trial on a later day too', async () => {
  const { view, trial, wait } = await openPlaza()
  const msgs = Array.from({ length: 5 }, () => ({ role: 'me', text: '嗨' }))
  // Only the conversation is stored, no daily count. Its five user lines alone must bring the
  // remaining count to 0.
  deviceStorage.setJson('plaza_trial_msgs_v1_one', { ts: Date.now(), msgs })
  view.showSingle(one)
  await wait(1)
  expect(trial.statusLine.value).toBe('今日试聊已满，点上方「带走继续聊」继续')
})

test('a refused save opens no chat, and the chat waits for the answer about a full shelf', async () => {
  const { download, service, wait, toasts, router } = await openPlaza({
    'POST /api/server/plaza/download/one': { success: true },
    'GET */data.json': { voice: { id: 'v', source: 'clone' } },
    'POST /api/agent/profile/save': { status: 'error', error: '满了' },
  })
  // Five voices fill the shelf when no extra slot is unlocked, so the role's voice leads to a
  // question.
  deviceStorage.setJson(
    'rerev_my_voices',
    [1, 2, 3, 4, 5].map((id) => ({ id })),
  )
  await download.downloadRole(one)
  expect(toasts()).toContain('下载失败: 满了')
  // The first attempt failed at the save; now it succeeds and only the open question about the
  // voice holds back the chat.
  service.answer({ 'POST /api/agent/profile/save': { status: 'ok' } })
  await download.downloadRole(one)
  await wait(2000)
  // Two seconds are not enough for the chat to open by itself while the dialog waits.
  expect(router.currentRoute.value.path).not.toBe('/private-chat')
  download.voices.closeSlotDialog()
  await wait(500)
  expect(router.currentRoute.value.query).toMatchObject({ agentId: 'one', noGreet: '1' })
})

test('a voice slot whose answer was lost is said to be perhaps paid, and asked for again as the same one', async () => {
  const UNLOCK = 'POST /api/mimo-tts/unlock-slot'
  const { download, service, wait, toasts } = await openPlaza({ [UNLOCK]: offline })
  // Six voices with one unlocked slot: the shelf is full again, and the next slot is the second.
  deviceStorage.setJson('rerev_my_voices', { slots: [1, 2, 3, 4, 5, 6].map((id) => ({ id })), unlocked: 1 })
  // Not awaited, because it waits for the decision about the slot that the test makes below.
  void download.voices.keepRoleVoice({ ...defaultVoice, voice_id: 'v', source: 'mimo-clone' }, 'one')
  await wait(1)
  void download.voices.unlockVoiceSlot()
  // Leaves time for the repeated attempts to run out.
  await wait(3500)
  expect(toasts().at(-1)).toContain('可能已经付了')

  service.answer({ [UNLOCK]: { status: 'ok' } })
  await download.voices.unlockVoiceSlot()
  const keys = service.sent(UNLOCK).map(({ headers }) => headers.get('Idempotency-Key'))
  // All four requests, the repeats and the later retry, carry one key named after slot 2, so they
  // can be recognised as one purchase.
  expect([keys.length, new Set(keys)]).toEqual([4, new Set(['voice-slot-2'])])
  // The lost voice request is completed too: six voices and the kept one make seven.
  expect(deviceStorage.json('rerev_my_voices')).toMatchObject({ unlocked: 2, slots: { length: 7 } })
})

test('a role whose data cannot be read costs nothing; one that could not be saved says that it is paid', async () => {
  const DOWNLOAD = 'POST /api/server/plaza/download/one'
  const SAVE = 'POST /api/agent/profile/save'
  const { download, service, toasts } = await openPlaza({
    'GET */data.json': offline,
    [DOWNLOAD]: { success: true, charged: 3 },
    [SAVE]: { status: 'error', error: '满了' },
  })
  await download.downloadRole(one)
  // First the data could not be reached, now it is reported as missing; the two give different
  // messages.
  service.answer({ 'GET */data.json': refused(404, {}) })
  await download.downloadRole(one)
  // The data is read before the paid request, so neither failure got as far as paying or saving.
  expect([service.sent(DOWNLOAD), service.sent(SAVE)]).toEqual([[], []])
  // Readable data lets the download go through with 3 charged, and then the save fails. The
  // message must therefore mention the payment.
  service.answer({ 'GET */data.json': {} })
  await download.downloadRole(one)
  expect(toasts()).toEqual([
    expect.stringMatching(/^下载失败: /),
    '下载失败: 这个角色的资料不见了',
    '下载失败: 满了（积分已扣，再次下载不会重复扣费）',
  ])
  // With no answer it is unknown whether the price of 3 was taken, so the text says only that it
  // may have been.
  service.answer({ [DOWNLOAD]: offline })
  await download.downloadRole({ ...one, price: 3 })
  expect(toasts().at(-1)).toContain('积分可能已扣，再次下载不会重复扣费')
})

test('a downloaded character keeps its pictures, whatever its author does to them later', async () => {
  // Decoding and encoding are stubbed, so the pictures can pass through the canvas without real
  // image data.
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1, close() {} }))
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((take) => take(new Blob(['x'])))
  const picture = () => new Response('x')
  const { download, service } = await openPlaza({
    'POST /api/server/plaza/download/one': { success: true },
    'GET */data.json': {},
    'GET */avatar.jpg': picture,
    'GET */chatbg.jpg': picture,
    'POST /api/agent/profile/save': { status: 'ok' },
  })
  const folder = roleFolder('one')
  await download.downloadRole(
    testRole('one', { avatar: `${folder}/avatar.jpg`, chat_background: `${folder}/chatbg.jpg` }),
  )
  // A data: address holds the picture itself, so the saved character does not depend on the
  // author's file.
  const isKept = expect.stringMatching(/^data:/)
  expect(service.bodies('POST /api/agent/profile/save')).toMatchObject([
    { agent: { avatarImage: isKept, chatBackground: isKept } },
  ])
})

test('a paid role that is taken from its trial, or got a price since it was listed, is confirmed first', async () => {
  const DOWNLOAD = 'POST /api/server/plaza/download/one'
  const { download, lists, service, wait } = await openPlaza({
    'GET /api/user/credits': { success: true, credits: 9 },
    'GET */data.json': {},
    [DOWNLOAD]: refused(409, { success: false, error: '改价了', price: 3 }),
  })
  download.takeRoleToChat({ ...one, price: 3 }, [])
  await wait(100)
  // The price is known beforehand, so the dialog opens without a single download request.
  expect([download.paidRole.value?.price, service.sent(DOWNLOAD)]).toEqual([3, []])
  download.cancelPaidDownload()

  // Here the role is listed as free. The request goes out with price 0, is refused with the new
  // price, and that price reaches both the dialog and the list.
  download.takeRoleToChat(one, [])
  await wait(100)
  expect([download.paidRole.value?.price, lists.visible.value[0]?.price]).toEqual([3, 3])
  download.confirmPaidDownload()
  await wait(100)
  // Confirming sends the price that the user has seen, not the one from the list before.
  expect(service.bodies(DOWNLOAD)).toEqual([{ price: 0 }, { price: 3 }])
})

test("trial lines are new messages in the chat, also beside another device's with the same words", async () => {
  const { download } = await openPlaza({
    'GET /api/agent/profile/list': { agents: [{ id: 'one', name: 'one' }] },
  })
  // The character is owned already, so its trial lines can go straight into the existing chat.
  await agentStore.loadAgents()
  download.takeRoleToChat(one, [
    { role: 'me', text: '在吗' },
    { role: 'ai', text: '在' },
  ])
  const line = { id: expect.any(Number) }
  // Each line has a numeric id of its own, which equal words on another device do not have.
  expect(deviceStorage.json('rerev_private_chat_one')).toMatchObject([line, line])
})

test('trial lines for which the device has no room are said to be left behind', async () => {
  const { download, toasts } = await openPlaza({
    'GET /api/agent/profile/list': { agents: [{ id: 'one', name: 'one' }] },
  })
  await agentStore.loadAgents()
  // Filled only after the agents are loaded, so that it is the transfer of the lines that meets
  // the full storage.
  fillStorage()
  download.takeRoleToChat(one, [{ role: 'me', text: '在吗' }])
  expect(toasts()).toContain('本机存储空间不足，试聊的内容没能带过来')
})
