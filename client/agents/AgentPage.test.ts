/*
 * Runs the agents page and the detail page against a fake service, and compares what the user sees
 * with what was sent or stored. `serviceWith` keeps the service's agents in a map, so a save or
 * delete shows in the next list that is read. `open` mounts the page at an address and adds
 * helpers for typing and for drafting a persona. A test replaces single answers through
 * `service.answer` before the tap that needs them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Agent } from '../../contract/characters/agent.ts'
import { askBeforeDiscarding } from '../kit/unsaved.ts'
import { askConfirm, question } from '../shell/notices/notices.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { userStore } from '../shell/stores/userStore.ts'
import { fakeService, heldAnswer, offline, refused } from '../testing/fakeService.ts'
import { mountScreen } from '../testing/mountScreen.ts'
import AgentDetailPage from './AgentDetailPage.vue'
import AgentPage from './AgentPage.vue'
import './editor/AgentEditorTab.vue'
import { pageNotice } from './pageNotice.ts'

/**
 * `fromPlaza` stands for the fields that the form doesn't show; a save that dropped it would fail
 * the comparisons below.
 */
const lan = {
  id: 'a1',
  name: '阿岚',
  gender: 'female',
  identity: '守塔人',
  setting: '话少',
  talkativeness: 0,
  remark: '岚岚',
  createdAt: '2025-01-01T00:00:00.000Z',
  fromPlaza: { kept: true },
}
const persona = { name: '林霜', gender: 'female', identity: '店主', setting: '高冷' }

function serviceWith(...agents: Agent[]) {
  // The store is shared by all tests here, so agents of an earlier one could otherwise still be
  // listed.
  agentStore.reset()
  const stored = new Map(agents.map((agent) => [agent.id, agent]))
  const service = fakeService({
    'GET /api/agent/profile/list': () => ({ agents: [...stored.values()] }),
    'POST /api/agent/profile/save': ({ body }) => {
      const { agent } = body as { agent: Agent }
      stored.set(agent.id, agent)
      return { status: 'ok' }
    },
    'POST /api/agent/profile/delete': ({ body }) => {
      stored.delete((body as { agentId: string }).agentId)
      return { status: 'ok' }
    },
    'POST /api/agent/generate-persona': { status: 'ok', persona, credits: 48 },
  })
  return { service, stored }
}

async function open(at: string) {
  const mounted = await mountScreen(AgentPage, { at })
  // Modules imported on demand have to arrive before the page can be queried.
  await vi.dynamicImportSettled()
  await mounted.wait()
  const type = (placeholder: string, text: string) =>
    mounted.page.get(`[placeholder^="${placeholder}"]`).setValue(text)
  // Fills the description and has a persona generated from it, which is the shortest way to a form
  // that can be saved.
  async function draft() {
    await type('例如：一个高冷', '高冷的店主')
    await mounted.tap('智能生成')
  }
  return { ...mounted, type, draft, address: () => mounted.router.currentRoute.value.fullPath }
}

test('agents that could not be loaded are not said to be none, and can be asked for again', async () => {
  const { service } = serviceWith()
  service.answer({ 'GET /api/agent/profile/list': refused(500, {}) })
  const { page, tap } = await open('/agent?tab=list')
  expect(page.text()).not.toContain('还没有创建')
  service.answer({ 'GET /api/agent/profile/list': { agents: [lan] } })
  await tap('重试')
  expect(page.text()).toContain('阿岚')
})

test('an edit keeps the fields that the form does not show, and the image mode is saved alone at once', async () => {
  const { service, stored } = serviceWith(lan)
  const { page, tap, type, address } = await open('/agent?tab=create&edit=a1&back=/moments')
  expect(page.text()).toContain('沉默')
  await type('给你的智能体', '小岚')
  await tap('主动发图')
  // The typed name must be absent here: `toEqual` compares the whole agent, so a save of the
  // entire form would fail.
  expect(stored.get('a1')).toEqual({ ...lan, image_sharing: 'active' })

  await tap('保存修改')
  expect(stored.get('a1')).toMatchObject({ ...lan, name: '小岚', updatedAt: expect.stringMatching(/Z$/) })
  // The save names just the fields it changes, so it lays no claim to those that the user left
  // alone.
  expect(service.bodies('POST */save').at(-1)?.changed).toEqual(['name', 'updatedAt'])
  expect([pageNotice.value, address()]).toEqual(['✅ 智能体「小岚」更新成功！', '/moments'])
})

test('a text keeps what another device has written into it since it was read', async () => {
  const { stored } = serviceWith({ ...lan, setting: '话少\n怕黑' })
  const { tap, type } = await open('/agent?tab=create&edit=a1')
  // Plays the other device: the service now holds a third line that the open form has never read.
  stored.set('a1', { ...lan, setting: '话少\n怕黑\n会修灯' })
  await type('用一段话定义', '话不多\n怕黑')
  await tap('保存修改')
  // The user's new first line and the other device's added line both survive.
  expect(stored.get('a1')?.setting).toBe('话不多\n怕黑\n会修灯')
})

test('a link to an agent that is not listed leads to the list', async () => {
  // The service does return `a2`, but `_rerev` keeps it out of the user's own agents, so its link
  // counts as not found.
  serviceWith(lan, { id: 'a2', name: '内置的', _rerev: true })
  const { page, address } = await open('/agent?tab=create&edit=a2')
  expect([pageNotice.value, address()]).toEqual(['找不到该智能体', '/agent?tab=list'])
  expect(page.findAll('li').map((row) => row.get('strong').text())).toEqual(['阿岚'])
})

test('a refused save says so and keeps the form; further taps make one agent', async () => {
  const { service } = serviceWith()
  const { tap, draft, wait, address } = await open('/agent?tab=create')
  await draft()
  // The number comes with the persona's reply and has to reach the user store.
  expect(userStore.credits).toBe(48)
  service.answer({ 'POST /api/agent/profile/save': refused(400, { error: '存不下了' }) })
  await tap('创建智能体')
  expect([pageNotice.value, address()]).toEqual(['存不下了', '/agent?tab=create'])

  // The answer is held back so that the second tap falls into the running save.
  const held = heldAnswer()
  service.answer({ 'POST /api/agent/profile/save': held.answer })
  await tap('创建智能体')
  await tap('创建智能体')
  held.give({ status: 'ok' })
  await wait()
  // The first body belongs to the refused save. Matching the rest against an array of one also
  // checks its length: two taps sent one request, and it reuses the id of the refused attempt, so
  // a retry can't create a second agent.
  const [first, ...later] = service.bodies('POST */save') as { agent: Agent }[]
  expect(later).toMatchObject([{ agent: { ...persona, id: first?.agent.id, emoji: '🤖' } }])
  expect([pageNotice.value, address()]).toEqual(['🎉 智能体「林霜」创建成功！', '/'])
})

// A 403 with a credit count reads as too few credits and another refusal as a failed generation,
// while a lost reply promises that the next tap fetches the result.
test.each([
  [refused(403, { credits: 1 }), '积分不足'],
  [refused(400, {}), '生成失败'],
  [offline, '网络错误: 上次的结果没有收到，再点一次就能取回'],
])('a persona that is not generated tells why (%#)', async (answer, text) => {
  serviceWith().service.answer({ 'POST /api/agent/generate-persona': answer })
  const { page, draft, wait } = await open('/agent')
  await draft()
  await wait(10_000)
  expect(page.get('.field-error').text()).toContain(text)
})

test('a persona that was being written when the page closed is fetched by the next tap, and paid once', async () => {
  const { service } = serviceWith()
  // This answer is never given, so the first page's request is still open when the second page
  // mounts.
  const held = heldAnswer()
  service.answer({ 'POST /api/agent/generate-persona': held.answer })
  const first = await open('/agent')
  await first.draft()
  const kept = localStorage.getItem('rerev_open_request_persona') // All that outlives the page
  expect(kept).toEqual(expect.stringContaining('高冷的店主'))
  const { page, tap, wait } = await open('/agent')
  expect(page.get('.field-error').text()).toContain('不会重复扣积分')
  service.answer({ 'POST /api/agent/generate-persona': { status: 'ok', persona, credits: 48 } })
  await tap('智能生成')
  await wait()
  // The same idempotency key on both requests is what lets a service recognise the second as a
  // repeat instead of charging again.
  const keys = service
    .sent('POST /api/agent/generate-persona')
    .map(({ headers }) => new Headers(headers).get('Idempotency-Key'))
  expect(keys).toEqual([keys[0], keys[0]])
  // With the result received, a third page must no longer mention an open request.
  await open('/agent')
  expect(page.find('.field-error').exists()).toBe(false)
})

test.each(['重置', '智能生成'])('%s asks before it takes away what the user wrote', async (label) => {
  askBeforeDiscarding(() => askConfirm('不保存了吗？'))
  // The guard set above outlasts this test, so it is replaced by one that agrees without asking.
  onTestFinished(() => askBeforeDiscarding(async () => true))
  const { service } = serviceWith()
  // The added backstory makes generating a threat to the user's own text too; `persona` alone has
  // none to put in its place.
  service.answer({
    'POST */generate-persona': { status: 'ok', persona: { ...persona, backstory: '开过店' } },
  })
  const { type, tap, page } = await open('/agent?tab=create')
  const own = '他每天五点起床去修灯，话很少，但记得每个人爱喝什么。'
  const isKept = () => page.findAll('textarea').some(({ element }) => element.value === own)
  await type('例如：一个高冷', '高冷的店主')
  await type('描述角色的背景故事', own)
  await tap(label)
  // The question is still unanswered here, so nothing may be gone yet. Answering false keeps the
  // text, and the next tap has to ask afresh.
  expect(isKept()).toBe(true)
  question.answer(false)
  await tap(label)
  question.answer(true)
  // The answer takes effect asynchronously, hence the polling.
  await vi.waitFor(() => expect(isKept()).toBe(false))
})

test('a portrait before the first save makes a placeholder, which the save then fills', async () => {
  const { service, stored } = serviceWith()
  service.answer({ 'POST /api/image/portrait/:id': {} })
  const { page, tap, draft, wait } = await open('/agent?tab=create')
  const picker = page.get('.portrait input[type="file"]')
  // A file input's `files` accepts only a FileList, so the property is redefined to hold a plain
  // array, and the change event is fired by hand.
  Object.defineProperty(picker.element, 'files', { value: [new File(['x'], 'a.png')] })
  await picker.trigger('change')
  await wait(200)
  // The portrait's address contains an agent id, so an agent must be stored before the picture can
  // be sent.
  expect([...stored.values()]).toMatchObject([{ name: '未命名' }])
  expect(page.text()).toContain('✅ 上传成功，已保存为生图参考图')
  await draft()
  await tap('保存修改')
  // Still exactly one agent: the save filled the placeholder and added none beside it.
  expect([...stored.values()]).toMatchObject([persona])
})

test('the delete question stays with its agent over a refusal and a shifted list', async () => {
  const { service, stored } = serviceWith(lan)
  const { page, tap } = await open('/agent?tab=list')
  await tap('更多')
  await tap('🗑️ 删除')
  // Changes the list while the question about `a1` is open; a question tied to a row instead of an
  // id could now mean another agent.
  await agentStore.saveAgent({ id: 'a2', name: '新来的' })
  // Given out in turn: the first tap is refused, the second succeeds.
  const answers = [{ status: 'error', error: '稍后再试' }, { status: 'ok' }]
  service.answer({ 'POST /api/agent/profile/delete': () => answers.shift() })
  await tap('确定删除')
  expect(pageNotice.value).toBe('稍后再试')
  expect(page.text()).toContain('确定删除「阿岚」吗？')

  // The agent disappears from the service in between, yet the second tap must still name `a1` and
  // not whichever agent is left.
  stored.delete('a1')
  await tap('确定删除')
  expect(service.bodies('POST */delete')).toEqual([{ agentId: 'a1' }, { agentId: 'a1' }])
  expect(pageNotice.value).toBe('已删除')
  expect(page.text()).toContain('新来的')
})

test('the detail page dates the first meeting without saving a partial hand-over record', async () => {
  const { service, stored } = serviceWith(lan)
  // Out of order on purpose, and with an empty `ts`, which a plain sort of the texts would put
  // first.
  const history = [{ ts: '2026-01-04T00:00:00Z' }, { ts: '' }, { ts: '2025-12-26T12:00:00Z' }]
  service.answer({ 'GET /api/agent/a1/relationship': { emoji: '🤝', level: '朋友', history } })
  // The hand-over record has only an id and a name; saving it as it stands would lose the other
  // fields of `lan`.
  sessionStorage.setItem('agent_detail', JSON.stringify({ id: 'a1', name: '阿岚' }))
  const { page } = await mountScreen(AgentDetailPage, { now: new Date('2026-01-05T13:00:00Z') })
  expect(stored.get('a1')).toEqual({ ...lan, known_since: '2025-12-26T12:00:00Z' })
  // From noon on 26 December to 13:00 on 5 January are 10 days and 1 hour, rounded down to 10.
  expect(page.text()).toMatch(/岚岚.*认识10天.*🤝 朋友/s)
  // The record serves a single visit, so the page has to remove it.
  expect(sessionStorage.getItem('agent_detail')).toBeNull()
})
