/*
 * Exercises the voice studio against a fake service, through its composable, its mounted screens
 * and a few plain functions. `openStudio` mounts the composable on top of `studioService`, while
 * the screen tests call `studioService` themselves and then mount. Shelves and profiles are
 * written to device storage before mounting, and what is stored there outlives an unmount, which
 * lets a second `openStudio` stand for a reload. Actions that send requests run beside `wait` in
 * one `Promise.all`, so that time passes while they are pending.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { voiceCatalogueOf } from '../../../contract/chat/publicVoice.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { holdsUnsaved } from '../../kit/unsaved.ts'
import { setConsentOpener } from '../../shell/compliance/consentLog.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { type FakeRoutes, fakeService, offline, refused } from '../../testing/fakeService.ts'
import { fakeSpeaker, speech } from '../../testing/fakeSound.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { type BrowseFilters, visibleVoices } from './browse/catalogue.ts'
import { convertCloneSample } from './create/cloneSample.ts'
import { slotFor } from './mine/useShelf.ts'
import type { Target } from './target/useTarget.ts'
import { provideStudio } from './useStudio.ts'
import VoiceAssignPanel from './VoiceAssignPanel.vue'
import VoiceSquare from './VoiceSquare.vue'
import { loadVoiceSlots, saveVoiceSlots } from './voiceSlots.ts'

const SAVE = 'POST /api/agent/profile/save'
/**
 * The name equals the id, so expectations can use one string for both. The type makes
 * `toVoiceSetting` choose the source `mimo-clone`.
 */
const voice = (id: string) => ({ id, name: id, intro: '', type: 'clone' })

/**
 * Characters of an earlier test are dropped first. `routes` is spread last, so a test replaces a
 * default reply by using exactly the same key.
 */
function studioService(routes: FakeRoutes) {
  agentStore.reset()
  return fakeService({
    'GET /api/mimo-tts/voices': { status: 'ok', preset: [], items: [] },
    'GET /api/agent/profile/list': { agents: [{ id: 'a1', name: '晚', setting: '主持人' }] },
    'GET /api/server/profile': { profile: { phone: '139', name: '阿青' } },
    [SAVE]: { status: 'ok' },
    ...routes,
  })
}

/**
 * Mounts the studio with consent given to whatever asks for it. `fixed` plays the character set by
 * the link; without it the user would choose one. The result merges the mounting helpers with the
 * studio's own parts, so a test can take `shelf`, `wait` and `service` from one object.
 */
async function openStudio(routes: FakeRoutes = {}, fixed?: Target) {
  const service = studioService(routes)
  const onAssigned = vi.fn<() => void>()
  setConsentOpener(async (itemKey) => ({ ok: true, checked: true, itemKey }))
  // The opener is shared by the whole module, so a refusing one is put back; otherwise consent
  // would leak into later tests.
  onTestFinished(() => setConsentOpener(async (itemKey) => ({ ok: false, itemKey })))
  const opened = await mountComposable(() => provideStudio({ assignTarget: () => fixed, onAssigned }))
  return { ...opened, ...opened.state, service, onAssigned }
}

// Null and the entry without an id are dropped, the number 7 becomes the text '7', and the missing
// `unlocked` reads as 0. Of the two ids kept, `local_1` is the one taken for a local draft.
test('an old shelf is read entry by entry, and an unreadable one is kept aside', () => {
  deviceStorage.setJson('rerev_my_voices', [null, { name: '无' }, { id: 'local_1' }, { id: 7 }])
  expect(loadVoiceSlots()).toMatchObject({
    slots: [
      { id: 'local_1', localOnly: true },
      { id: '7', localOnly: false },
    ],
    unlocked: 0,
  })
  deviceStorage.setText('rerev_my_voices', '{"unlocked":3,"slo')
  saveVoiceSlots(loadVoiceSlots())
  // The first save has replaced the broken text with a readable shelf. The second one shows that
  // the copy set aside is not overwritten by a later save.
  saveVoiceSlots(loadVoiceSlots())
  expect(deviceStorage.text('rerev_my_voices_unreadable')).toBe('{"unlocked":3,"slo')
})

// Designs come before clones even when sorting by downloads: d2 with 1 passes d1 with none, yet c1
// with 99 stays last. Searching trims the words and ignores case, so ' radio ' finds 'Night
// RADIO'. The filter for the user's own voices gives d2 alone, since c2 is still generating.
test.each<[Partial<BrowseFilters>, string]>([
  [{}, 'd1 d2 c1'],
  [{ isHotFirst: true }, 'd2 d1 c1'],
  [{ search: ' radio ' }, 'c1'],
  [{ isMineOnly: true }, 'd2'],
  [{ type: 'clone' }, 'c1'],
])('the public list with %o shows %s', (filters, ids) => {
  // The id d1 occurs twice with different types. It is listed once, and the clone filter shows
  // just c1, so the design is the one that remains. The unknown type of x keeps it off the list.
  const { items } = voiceCatalogueOf({
    items: [
      { id: 'c1', type: 'clone', intro: 'Night RADIO', download_count: 99 },
      { id: 'd1', type: 'clone' },
      { id: 'c2', type: 'clone', status: 'generating', is_mine: true },
      { id: 'x', type: 'other' },
      { id: 'd1', type: 'voice_design' },
      { id: 'd2', type: 'voice_design', download_count: 1, is_mine: true },
    ],
  })
  const shown = visibleVoices(items, {
    search: '',
    isHotFirst: false,
    isMineOnly: false,
    type: 'all',
    ...filters,
  })
  expect(shown.map(({ id }) => id).join(' ')).toBe(ids)
})

// Five slots plus the two bought make seven. The second 'a' is a duplicate and takes no room, 'a'
// to 'g' fill the shelf, and 'h' finds none. Removing 'b' then leaves six, and the empty stored id
// means the default voice.
test('bought slots widen the shelf, and removing the current voice returns to the default', async () => {
  const { shelf, wait } = await openStudio({
    'GET /api/mimo-tts/voices': { status: 'ok', unlocked_slots: 2 }, // Bought on another device
  })
  // The bought slots arrive with the catalogue reply; adding voices before it would stop at five.
  await wait()
  for (const id of 'aabcdefgh') shelf.addVoiceSlot(slotFor(voice(id)))
  shelf.setActiveVoice('b')
  shelf.removeVoiceSlot(slotFor(voice('b')))
  const { slots, unlocked } = loadVoiceSlots()
  expect([slots.map(({ id }) => id).join(''), unlocked]).toEqual(['acdefg', 2])
  expect(deviceStorage.text('rerev_active_voice')).toBe('')
})

// The catalogue reply names v1 as deleted, so loading it must both clear the shelf entry and end
// v1's role as the active voice. The other voice, v2, is also missing from `items` but stays:
// absence alone is no deletion.
test('a voice that was deleted on another device leaves the shelf, and speaks for nobody', async () => {
  saveVoiceSlots({ unlocked: 0, slots: ['v1', 'v2'].map((id) => slotFor(voice(id))) })
  deviceStorage.setText('rerev_active_voice', 'v1')
  const { shelf, wait } = await openStudio({
    'GET /api/mimo-tts/voices': { status: 'ok', preset: [], items: [], deleted: ['v1'] },
  })
  await wait(100)
  expect(loadVoiceSlots().slots.map(({ id }) => id)).toEqual(['v2'])
  expect(shelf.activeVoiceName.value).toBe('默认（冰糖）')
})

// The repeated quick word is ignored, which gives the description '温柔，磁性'. After the refusal the
// same description is used again, this time answered with speech.
test('a refusal is no take; a kept take that is published turns its draft into a public voice', async () => {
  deviceStorage.setJson('mi-rel-user-profile', { avatar: 'me.png' })
  const { design, service, toasts, wait } = await openStudio({
    'POST */voice-design': refused(502, { error: '模型没有回应' }),
    'POST */publish': { status: 'ok', id: 'v9' },
  })
  for (const word of ['温柔', '磁性', '温柔']) design.addQuickWord(word)
  await Promise.all([design.generateVoiceDesign(), wait(100)])
  expect([design.takes.value, toasts().at(-1)]).toEqual([[], '生成失败：模型没有回应'])

  service.answer({ 'POST */voice-design': () => speech() })
  await Promise.all([design.generateVoiceDesign(), wait(100)])
  design.openForm(design.draftForm)
  // The take is kept as a draft before it is published, so the shelf already has an entry that
  // publishing must replace instead of adding a second.
  design.saveDesignTake()
  design.openForm(design.publishForm)
  await Promise.all([design.publishTake(), wait(100)])
  const text = '温柔，磁性'
  // Matching against an array also compares its length, so this proves that a single request was
  // sent. The creator is the phone number from the service's profile, as the stored one had just
  // an avatar.
  expect(service.bodies('POST */publish')).toMatchObject([
    { name: text, intro: text, desc: text, creator: '139' },
  ])
  expect(loadVoiceSlots().slots).toMatchObject([{ id: 'v9', localOnly: false, voiceType: 'voice_design' }])
  // The fetched profile is merged into the stored one: the phone is added and the avatar survives.
  expect(deviceStorage.json('mi-rel-user-profile')).toMatchObject({ avatar: 'me.png', phone: '139' })
})

// With nothing unlocked, five entries fill the shelf. Saving the take must neither push one out
// nor count as saved, so the shelf stays at five and leaving still needs a question.
test('a take that found no room among the voices is asked about before it is left', async () => {
  const slots = [1, 2, 3, 4, 5].map((id) => ({ id: `v${id}` }))
  deviceStorage.setJson('rerev_my_voices', { slots, unlocked: 0 })
  const { design, wait } = await openStudio({ 'POST */voice-design': () => speech() })
  design.description.value = '清亮、带一点笑意的少年音，适合在深夜里聊天'
  await Promise.all([design.generateVoiceDesign(), wait(100)])
  design.openForm(design.draftForm)
  design.saveDesignTake()
  expect([loadVoiceSlots().slots.length, holdsUnsaved()]).toEqual([5, true])
})

// The description counts as unsaved while it exists just in the form. Once the lost request has
// kept it, the reopened studio shows it again without counting it as unsaved, until the text
// differs from what was restored.
test('a description whose rewriting got lost is there again, and nobody is asked about it before it is changed', async () => {
  const wanted = '清亮、带一点笑意的少年音，适合在深夜里聊天'
  const first = await openStudio({ 'POST */optimize-desc': offline })
  first.design.description.value = wanted
  expect(holdsUnsaved()).toBe(true)
  // The longer wait leaves room for the request to be given up as unanswered, not merely refused.
  await Promise.all([first.design.optimizeVoiceDescription(), first.wait(20_000)])
  expect(first.design.hint.value).toContain('不会重复扣积分')
  first.screen.unmount()
  const { design } = await openStudio()
  expect([design.description.value, holdsUnsaved()]).toEqual([wanted, false])
  design.description.value += '，慢一点'
  expect(holdsUnsaved()).toBe(true)
})

// Follows one upload through lost answers. `sample1` is kept for me.m4a, another file gets
// `sample2`, and returning to the first file under a new name sends `sample1` again. A refusal is
// an answer, so it ends that reuse.
test('a clone whose answer was lost is asked for with the same upload, also renamed after a reload and another clone; a refused one uploads anew', async () => {
  // Declared outside the routes, so the count goes on across both studios and a new key always
  // means a new upload.
  let uploads = 0
  const routes = {
    'POST */upload': () => ({ status: 'ok', object_key: `sample${++uploads}` }),
    'POST */clone': offline,
  }
  type Studio = Awaited<ReturnType<typeof openStudio>>
  // Gives the sample key of the last clone request, which tells whether the upload was reused.
  async function sampleOf({ cloning, service, wait }: Studio, name: string, file = 'me.m4a') {
    cloning.form.name = name
    // A File without `lastModified` takes the current time. Fixing it makes two picks of one name
    // alike in name, size and time.
    cloning.pickCloneFile(new File(['x'], file, { lastModified: 1 }))
    await Promise.all([cloning.cloneVoice(), wait(20_000)])
    return service.bodies('POST */clone').at(-1)?.sample_key
  }
  const first = await openStudio(routes)
  await sampleOf(first, '我')
  first.screen.unmount()
  const kept = localStorage.getItem('rerev_open_request_voice-clone_me.m4a 1 1') // All that outlives the page
  expect(kept).toEqual(expect.stringContaining('sample1'))
  const second = await openStudio(routes)
  expect(await sampleOf(second, '雨夜', 'rain.m4a')).toBe('sample2')
  expect(await sampleOf(second, '河边')).toBe('sample1')
  second.service.answer({ 'POST */clone': refused(403, { error: '积分不足' }) })
  // This attempt still sends `sample1` and gets the refusal. Had it uploaded, the next one would
  // be `sample4`, not `sample3`.
  await sampleOf(second, '河边')
  expect(await sampleOf(second, '河边')).toBe('sample3')
})

// Each description has its own open attempt, so publishing '磁性' in between must not disturb the
// one kept for '温柔'.
test('a voice whose publishing got no answer is published once, also after another one, and anew when it was taken back', async () => {
  const { design, service, wait } = await openStudio({
    'POST */voice-design': () => speech(),
    'POST */publish': offline,
  })
  // Publishes a fresh take of `desc` and gives the distinct attempts sent for it. The slice leaves
  // out earlier publishings, and the Set joins repeated sends of one attempt.
  async function attemptsToPublish(desc: string) {
    const before = service.bodies('POST */publish').length
    design.clearStage()
    design.description.value = desc
    await Promise.all([design.generateVoiceDesign(), wait(100)])
    design.openForm(design.publishForm)
    await Promise.all([design.publishTake(), wait(20_000)])
    const sent = service.bodies('POST */publish').slice(before)
    return [...new Set(sent.map(({ attempt }) => attempt))]
  }
  const [lost] = await attemptsToPublish('温柔')
  await attemptsToPublish('磁性')
  service.answer({
    'POST */publish': { status: 'ok', id: 'v1' },
    'GET /api/mimo-tts/voices': { status: 'ok', items: [{ ...voice('v1'), status: 'unlisted' }] },
  })
  // The repeated attempt is answered with v1, but the catalogue has v1 as unlisted. `publish`
  // therefore closes the attempt and sends a second one, whose number must differ.
  expect(await attemptsToPublish('温柔')).toEqual([lost, expect.not.stringMatching(String(lost))])
  service.answer({
    'GET /api/mimo-tts/voices': { status: 'ok', items: [{ ...voice('v1'), status: 'generating' }] },
  })
  // A voice that is still generating has not been taken back, so the kept attempt is enough and
  // nothing is published anew.
  expect(await attemptsToPublish('磁性')).toHaveLength(1)
})

// The target has a name but no id, so 'a1' serves as its key. The 404 means that no skill has this
// key, which is no failure by itself; the agent's failed save is what gives the toast.
test('the fixed character is reported as assigned only once the service has saved it', async () => {
  const routes = {
    'PATCH /api/skills/a1': new Response('Not Found', { status: 404 }),
    [SAVE]: { status: 'error', error: '磁盘已满' },
  }
  const { target, service, toasts, wait, onAssigned } = await openStudio(routes, { id: '', name: 'a1' })
  await Promise.all([target.assignVoiceToCharacter(voice('夜')), wait(100)])
  expect([toasts(), onAssigned.mock.calls]).toEqual([['设置失败：磁盘已满'], []])

  service.answer({ [SAVE]: { status: 'ok' } })
  // The same call succeeds after the save is answered with ok, so the earlier failure has left
  // nothing that blocks a retry.
  await Promise.all([target.assignVoiceToCharacter(voice('夜')), wait(100)])
  expect(service.bodies(SAVE).at(-1)).toMatchObject({
    agent: { id: 'a1', voice: { source: 'mimo-clone', voice_id: '夜', name: '夜' } },
  })
  expect([target.rows.value[0]?.label, onAssigned.mock.calls.length]).toEqual(['当前：夜', 1])
})

// 4500 samples at 100 per second last 45 s, of which 30 s or 3000 samples remain. The first two
// channels average (0.5 - 1) / 2 = -0.25, and -0.25 × 32768 = -8192. Including the third channel
// would give a positive value.
test('a long recording is cut to 30 s and mixed from its first two channels', async () => {
  const levels = [0.5, -1, 1]
  const getChannelData = (channel: number) => new Float32Array(4500).fill(levels[channel] ?? 0)
  vi.stubGlobal(
    'AudioContext',
    class {
      decodeAudioData = async () => ({ length: 4500, sampleRate: 100, numberOfChannels: 3, getChannelData })
      close() {}
    },
  )
  const wav = await (await convertCloneSample(new File(['x'], 'me.m4a'))).arrayBuffer()
  // The samples start after the 44 bytes of the WAV header.
  expect(new Int16Array(wav, 44)).toEqual(new Int16Array(3000).fill(-8192))
})

// Taps the same play key three times: the refusal gives a toast, the second tap must ask the
// service again, and the third pauses the sound instead of starting another.
test('the sheet caches no refused preview, pauses a playing one and saves the chosen preset', async () => {
  const speaker = fakeSpeaker()
  const preset = ['冰糖', 'Mia', '远山'].map((name) => ({ id: name, name }))
  const service = studioService({
    'GET /api/mimo-tts/voices': { status: 'ok', preset },
    'POST */speak': refused(400, { error: '不行' }),
  })
  const props = { agentId: 'a1', agentName: '晚' }
  const { screen, page, tap, wait, toasts } = await mountScreen(VoiceAssignPanel, { props })
  const tapPlayKey = async () => {
    await page.findAll('.voice-row .icon-button').at(-1)?.trigger('click')
    await wait(100)
  }
  await wait(100)
  // Mia is not offered, so the last row, which `.at(-1)` picks for playing and choosing, is 远山.
  expect(page.findAll('.voice-row-name').map((name) => name.text())).toEqual(['冰糖', '远山'])
  await tapPlayKey()
  expect(toasts()).toContain('预设备试听合成失败')
  service.answer({ 'POST */speak': () => speech() })
  await tapPlayKey()
  expect(service.sent('POST */speak')).toHaveLength(2)
  expect(speaker.sounding.size).toBe(1)
  await tapPlayKey()
  // Nothing sounds any more, yet one sound was played in total, so the last tap did not restart
  // it.
  expect([speaker.sounding.size, speaker.played.length]).toEqual([0, 1])

  await page.findAll('.voice-row-main').at(-1)?.trigger('click')
  await tap('设为该角色语音')
  await wait(100)
  expect(agentStore.getAgentById('a1')?.voice).toEqual({ source: 'mimo-preset', voice_id: '远山' })
  expect(Object.keys(screen.emitted())).toEqual(expect.arrayContaining(['assigned', 'close']))
})

// The three cards stand for a voice on the square, one that the catalogue still lists with the
// status 'unlisted', and one that it doesn't know. Being in the catalogue is thus not enough for
// the mark.
test('a voice that was taken off the square is not marked as being there', async () => {
  const items = [voice('夜灯'), { ...voice('冬晨'), status: 'unlisted', is_mine: true }]
  studioService({ 'GET /api/mimo-tts/voices': { status: 'ok', items } })
  saveVoiceSlots({ unlocked: 0, slots: ['夜灯', '冬晨', '旧友'].map(voice).map(slotFor) })
  const { page, tap, wait } = await mountScreen(VoiceSquare)
  await tap('管理')
  // Waits for modules that are imported on demand, so that the cards can be there before they are
  // counted.
  await vi.dynamicImportSettled()
  await wait(100)
  expect(page.findAll('.slot-card').map((card) => card.text().includes('已在广场'))).toEqual([
    true,
    false,
    false,
  ])
})

// The name comes from the preset list, from the shelf, or from the skill's own record. The third
// voice is in no row, so it is named at the top but nothing is marked.
test.each([
  [{ source: 'mimo-preset', voice_id: '远山' }, '远山', true],
  [{ source: 'mimo-clone', voice_id: 'voice_1' }, '夜灯', true],
  [{ source: 'mimo-clone', voice_id: 'voice_2', name: '冬晨' }, '冬晨', false],
])("the sheet names a skill's own voice and marks it: %o", async (own, name, isListed) => {
  const preset = ['冰糖', '远山'].map((name) => ({ id: name, name }))
  // The agent list has just a1, so the voice of 'gu' can come from the skill's meta record alone.
  studioService({
    'GET /api/mimo-tts/voices': { status: 'ok', preset },
    'GET /api/skills/gu/meta': { name: '顾砚', voice: own },
  })
  saveVoiceSlots({ unlocked: 0, slots: [slotFor({ ...voice('夜灯'), id: 'voice_1' })] })
  const props = { agentId: 'gu', agentName: '顾砚' }
  const { page, wait } = await mountScreen(VoiceAssignPanel, { props })
  await wait(100)
  expect(page.text()).toContain(`当前：${name}`)
  const marked = page.findAll('.voice-row').filter((row) => row.text().includes('当前'))
  expect(marked.map((row) => row.get('.voice-row-name').text())).toEqual(isListed ? [name] : [])
})

// With no presets and no public voices, the draft is the first row. The empty list of saves shows
// that it is turned down before the agent is written.
test('a draft is not set as the voice of a character, since the service could not speak in it', async () => {
  const service = studioService({ 'GET /api/mimo-tts/voices': { status: 'ok', preset: [] } })
  saveVoiceSlots({
    unlocked: 0,
    slots: [{ id: 'design_local_1', name: '冬晨', intro: '', voiceType: 'voice_design', localOnly: true }],
  })
  const props = { agentId: 'a1', agentName: '晚' }
  const { page, tap, wait, toasts } = await mountScreen(VoiceAssignPanel, { props })
  await page.get('.voice-row-main').trigger('click')
  await tap('设为该角色语音')
  await wait(100)
  expect(toasts()).toContain('「冬晨」是本地草稿，需「发布到广场」后才能作为播报语音')
  expect(service.sent('POST */profile/save')).toEqual([])
})
