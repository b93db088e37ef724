/*
 * Runs the group chat on the mounted agents page against a fake service. `openGroup` stores two
 * groups, mounts the page and returns helpers that act as the user would. The tests then compare
 * three things: the messages kept on the device, the requests sent and the words shown. Device
 * storage and the stores are shared by all tests here, so `openGroup` writes the groups and resets
 * the agents each time, and some tests tidy up what it doesn't cover.
 */
import { expect, test, vi } from 'vitest'
import InputPanels from '../../conversation/chatkit/input/InputPanels.vue'
import { deviceStorage } from '../../kit/storage.ts'
import { question } from '../../shell/notices/notices.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { dataLines, fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { fakeMicrophone, fakeSpeaker, speech } from '../../testing/fakeSound.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import AgentPage from '../AgentPage.vue'
import { pageNotice } from '../pageNotice.ts'
import type { GroupChat } from './groupRecord.ts'
import './GroupsTab.vue'

const STREAM = 'POST /api/groupchat/stream'
/**
 * January 5, 2026, 21:30 in local time, as months count from 0.
 */
const now = new Date(2026, 0, 5, 21, 30)
const agents = [
  { id: 'a', name: '阿岚', remark: '岚岚' },
  { id: 'b', name: '白露' },
]
/**
 * The events of a reply that has begun but not ended. Without `agent_done` it stands for a member
 * who is still speaking or was cut off.
 */
const begins = (agentId: string, content: string) => [
  { type: 'routing', message: '想一想' },
  { type: 'agent', agentId, agentName: agents.find(({ id }) => id === agentId)?.name },
  { type: 'content', content },
]
const says = (agentId: string, text: string) => [...begins(agentId, text), { type: 'agent_done' }]
const user = (text: string, more = {}) => ({ type: 'user', text, timestamp: now.getTime(), ...more })
const reply = (text: string) => ({ ...user(text), type: 'agent', agentId: 'a', name: '阿岚' })

/**
 * Reads what the device holds and not what the page shows, so it also works after the page is
 * unmounted.
 */
const stored = (place = 0) => (deviceStorage.json('wx_zq_groups') as GroupChat[])[place]?.messages ?? []
/**
 * One short text per message: "我:嗨!" is the user's "嗨" marked as failed, "阿岚:在" a member's reply.
 */
const lines = (place = 0) =>
  stored(place).map(({ name = '我', text, _sendFailed }) => `${name}:${text}${_sendFailed ? '!' : ''}`)

async function openGroup(first: object = {}, query = 'group=g1') {
  // Makes the page load the agents from this test's service instead of keeping those of the test
  // before.
  agentStore.reset()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // "gone" is a member without an agent. It shows which requests go to existing agents only and
  // which to each stored member.
  deviceStorage.setJson('wx_zq_groups', [
    { id: 'g1', name: '灯塔', memberIds: ['a', 'gone', 'b'], createdAt: Math.random(), ...first },
    { id: 'g2', name: '电台', memberIds: ['b'] },
  ])
  const service = fakeService({
    'GET /api/agent/profile/list': { agents },
    // Unless a test replaces it, each message is answered by 阿岚 with "在".
    [STREAM]: () => dataLines(says('a', '在')),
  })
  const mounted = await mountScreen(AgentPage, { at: `/agent?tab=groupchat&${query}`, now })
  const { page, tap, wait } = mounted
  return {
    ...mounted,
    service,
    requests: () => service.bodies(STREAM),
    send: async (text: string) => {
      await page.get('textarea').setValue(text)
      await tap('发送')
      await wait(300)
    },
    choose: async (bubble: string, action: string) => {
      // A plain mouse event has no pointer type, so it is added by hand; this opens the menu as a
      // right click does.
      const event = Object.assign(new MouseEvent('contextmenu'), { pointerType: 'mouse' })
      page
        .findAll('.bubble')
        .find((one) => one.text() === bubble)
        ?.element.dispatchEvent(event)
      await wait()
      await tap(action)
      await wait(300)
    },
    switchTo: async (name: string) => {
      await tap('返回群列表')
      await tap(name)
    },
  }
}

test('a mention goes with one message, and members are finished in order while pictures are awaited', async () => {
  const { service, requests, send, tap, wait, page } = await openGroup({ messages: [user('早')] })
  // 阿岚 answers with a picture only, and 白露 speaks after it in the same stream.
  service.answer({ [STREAM]: () => dataLines([...says('a', '![img](/api/a.png)'), ...says('b', '好看')]) })
  await tap('提及成员')
  await tap('岚岚')
  await send('看看')
  // 白露's reply follows a picture, so both are looked for only after a good four seconds.
  await wait(4100)
  expect(lines()).toEqual(['我:早', '我:看看', '阿岚:![img](/api/a.png)', '白露:好看'])
  expect(stored().at(-1)?._mentionOnly).toBe(true)
  expect(page.text()).toContain('本回答由 AI 生成')
  // The second message shows that the mention was used up by the first: its `mentionedAgentId` is
  // null.
  await send('再来')
  // The agent list leaves out "gone", and the history holds only "早", without the message being
  // sent.
  expect(requests()).toMatchObject([
    {
      message: '看看',
      mentionedAgentId: 'a',
      agents: [{ id: 'a' }, { id: 'b' }],
      history: [{ name: '用户' }],
    },
    { mentionedAgentId: null },
  ])
})

const broke = { type: 'error', error: '积分用完了', code: 'no_credits' }
// The user's message is marked for a retry only when no member has finished. In the last row "在"
// was complete before the error, so "嗨" stays unmarked. A half reply with text is kept, an empty
// one is dropped.
test.each([
  [
    'a cut stream',
    () => dataLines(begins('a', '半句'), { isCut: true }),
    ['我:嗨!', '阿岚:半句'],
    '网络异常，AI 回复失败',
  ],
  [
    'a stream cut before its first event',
    () => dataLines([], { isCut: true }),
    ['我:嗨!'],
    '网络异常，AI 回复失败',
  ],
  ['no network', offline, ['我:嗨!'], '网络异常，AI 回复失败'],
  ['a refusal', refused(403, { error: '积分不足' }), ['我:嗨!'], '积分不足'],
  [
    'an error',
    () => dataLines([...begins('a', ''), { type: 'error' }]),
    ['我:嗨!'],
    'AI 回复失败，点击消息重试',
  ],
  [
    'no credits within a round',
    () => dataLines([...says('a', '在'), broke]),
    ['我:嗨', '阿岚:在'],
    '积分用完了',
  ],
])('%s leaves a sound list and a clear word', async (_, answer, list, word) => {
  const { service, send, toasts, page } = await openGroup()
  service.answer({ [STREAM]: answer })
  await send('嗨')
  // Exactly one toast is expected, so the same failure must not be reported twice.
  expect([lines(), toasts()]).toEqual([list, [word]])
  expect(page.find('.thinking').exists()).toBe(false)
})

test('an answer that was cut off is asked for again under the same key and of the same member, also after a reload', async () => {
  const first = await openGroup({ messages: [user('早')] })
  // 阿岚 gets as far as "半" before the stream breaks.
  first.service.answer({ [STREAM]: () => dataLines(begins('a', '半'), { isCut: true }) })
  await first.tap('提及成员')
  await first.tap('岚岚')
  await first.send('嗨')
  first.screen.unmount()
  const open = () => deviceStorage.keys().filter((key) => key.startsWith('rerev_open_request_'))
  expect(open()).toHaveLength(1) // All that outlives the page

  // The argument is read before `openGroup` writes the groups again, so the new page starts with
  // the messages the first one left.
  const { service, page, wait, send } = await openGroup({ messages: stored() })
  service.answer({ [STREAM]: () => dataLines(says('a', '半句话')) })
  await page.get('.failed').trigger('click')
  await wait(300)
  // The retry replaces the half reply "半" instead of adding a second one below it.
  expect(lines()).toEqual(['我:早', '我:嗨', '阿岚:半句话'])
  // The same words sent anew are a new request, unlike the retry, and must get a key of their own.
  await send('嗨')
  const keyOf = ({ headers }: { headers: Headers }) => headers.get('Idempotency-Key')
  const [lost] = first.service.sent(STREAM)
  const [again, next] = service.sent(STREAM)
  // The shared key marks both requests as one, so the retry is not a second purchase.
  expect(again && keyOf(again)).toBe(lost && keyOf(lost))
  expect(again?.body).toMatchObject({ message: '嗨', mentionedAgentId: 'a' })
  expect(next && keyOf(next)).not.toBe(lost && keyOf(lost))
  // Once answered, no request may remain recorded as open.
  expect(open()).toEqual([])
})

test('a typed @ offers the members without taking the focus, and the tag clears the mention', async () => {
  const { page, wait, tap, send, requests } = await openGroup()
  const box = page.get('textarea')
  box.element.focus()
  await box.setValue('@')
  await wait()
  expect(page.text()).toContain('选择要@的成员')
  // Losing the focus would interrupt the typing.
  expect(document.activeElement).toBe(box.element)
  await tap('白露')
  // A tap on the tag takes the chosen mention back before the message is sent.
  await page.get('.bar .mention').trigger('click')
  await send('嗨')
  expect(requests()).toMatchObject([{ mentionedAgentId: null }])
})

test('memories that could not be loaded are not shown as none', async () => {
  const { service, page, tap, wait } = await openGroup()
  service.answer({ 'GET */agent_memory': refused(500, {}) })
  await tap('更多')
  // The panel is loaded on demand and must be there before its entries can be tapped.
  await vi.dynamicImportSettled()
  await wait()
  await tap('角色记忆')
  await wait(30_000)
  expect(page.text()).toContain('记忆加载失败')
  // An empty list or a count of 0 would tell the user that the memories are gone.
  expect(page.text()).not.toMatch(/暂无记忆|0 条/)
})

test('a message sent while the agents could not be loaded is marked, and its retry loads them', async () => {
  const { service, send, page, wait } = await openGroup()
  // Drops the agents that the page has already loaded, so sending has to ask for them again.
  agentStore.reset()
  service.answer({ 'GET /api/agent/profile/list': refused(500, {}) })
  await send('嗨')
  await wait(30_000)
  // The message is kept and marked although there were no agents to send it to.
  expect(lines()).toEqual(['我:嗨!'])
  service.answer({ 'GET /api/agent/profile/list': { agents } })
  // This time the list can be loaded, so one tap has to fetch the agents and then send the
  // message.
  await page.get('.failed').trigger('click')
  await wait(300)
  expect(lines()).toEqual(['我:嗨', '阿岚:在'])
})

test('a message that a chat ban stopped counts as failed', async () => {
  const { service, send } = await openGroup()
  // The stream ends properly but brings no reply, so the ban alone must mark the message.
  service.answer({ [STREAM]: () => dataLines([{ type: 'safety_intervention', banned: true }]) })
  await send('嗨')
  expect(lines()).toEqual(['我:嗨!'])
})

test('of two failed messages the tapped one is asked again', async () => {
  const failed = { _sendFailed: true }
  const { page, wait, requests } = await openGroup({ messages: [user('一', failed), user('二', failed)] })
  await page.get('.failed').trigger('click')
  await wait(300)
  // The history holds the other message, "二", but not "一" itself, which is being asked.
  expect(requests()).toMatchObject([{ message: '一', history: [{ text: '二' }] }])
  // Only the mark of "一" goes away, and the reply is added at the end of the list.
  expect(lines()).toEqual(['我:一', '我:二!', '阿岚:在'])
})

test('a late reply lands in its own group, also after the page has gone; a quote stays behind', async () => {
  const { service, send, choose, switchTo, screen, wait, page } = await openGroup()
  // Holds the answer back until the user has left both the group and the page.
  const held = heldAnswer()
  service.answer({ [STREAM]: held.answer })
  await send('嗨')
  await choose('嗨', '💬 引用')
  expect(page.find('.quote-bar').exists()).toBe(true)
  await switchTo('电台')
  // The quote was meant for a message to 灯塔 and must not be sent to 电台.
  expect(page.find('.quote-bar').exists()).toBe(false)
  screen.unmount()
  // Nothing is mounted any more, so the reply has to reach the device without the page.
  held.give(dataLines(says('a', '在')))
  await wait(300)
  expect([lines(0), lines(1)]).toEqual([['我:嗨', '阿岚:在'], []])
})

test('a picture waits for a message to the group for which it was chosen', async () => {
  const { send, switchTo, screen, page, wait } = await openGroup()
  // Emits the event of the input panels directly, in place of choosing a picture from the album.
  screen.findComponent(InputPanels).vm.$emit('albumPictures', ['/api/files/a.png'])
  await wait()
  expect(page.findAll('.attachments img')).toHaveLength(1)
  await switchTo('电台')
  // Sent from the other group first: if the picture were shared, it would go out with this
  // message.
  await send('嗨')
  await switchTo('灯塔')
  await send('看')
  expect([stored(0)[0]?.images, stored(1)[0]?.images]).toEqual([['/api/files/a.png'], undefined])
})

test('a picture waits in its group while another screen is open', async () => {
  const { screen, wait } = await openGroup()
  screen.findComponent(InputPanels).vm.$emit('albumPictures', ['/api/files/b.png'])
  await wait()
  screen.unmount()
  // Writes the stored groups anew, so the picture is not waiting in their messages.
  const { page, switchTo, send } = await openGroup()
  expect(page.findAll('.attachments img')).toHaveLength(1)
  await switchTo('电台')
  expect(page.findAll('.attachments img')).toHaveLength(0)
  await switchTo('灯塔')
  await send('看') // The next test has the same groups
})

test('a message that is taken back while it is answered gets no answer', async () => {
  const { service, send, choose, wait } = await openGroup()
  const held = heldAnswer()
  service.answer({ [STREAM]: held.answer, 'POST */agent_memory/remove': {} })
  await send('说错了')
  await choose('说错了', '↩️ 撤回')
  // Both replies arrive after the message is gone; neither may be stored without it.
  held.give(dataLines([...says('a', '什么错了'), ...says('b', '没关系')]))
  await wait(300)
  expect(lines()).toEqual([])
})

test('a reply that is deleted while it grows does not come back whole', async () => {
  const { service, send, choose, wait } = await openGroup()
  const rest = heldAnswer()
  // One event in the form of a server-sent stream: a data line followed by a blank line.
  const lineOf = (event: object) => new TextEncoder().encode(`data: ${JSON.stringify(event)}\n\n`)
  const body = new ReadableStream<Uint8Array>({
    async start(stream) {
      for (const event of begins('a', '半句')) stream.enqueue(lineOf(event))
      // The stream pauses here with "半句" on the screen, until the test has deleted that reply.
      await rest.answer()
      // The closing event carries the full text, which must not restore the deleted reply. 白露's
      // turn follows to show that the rest of the stream is still read.
      for (const event of [{ type: 'agent_done', fullReply: '半句话' }, ...says('b', '在')])
        stream.enqueue(lineOf(event))
      stream.close()
    },
  })
  service.answer({ [STREAM]: () => new Response(body) })
  await send('嗨')
  await choose('半句', '↩️ 撤回')
  rest.give({})
  await wait(300)
  expect(lines()).toEqual(['我:嗨', '白露:在'])
})

test('an edit is saved at once, and answered when the members have forgotten the old exchange', async () => {
  const { service, choose, page, tap, wait, requests } = await openGroup({
    messages: [
      { ...user('旧话'), images: ['https://a.test/cat.png'] },
      reply('甲'),
      reply('乙'),
      user('后来'),
    ],
  })
  const held = heldAnswer()
  // The service confirms the removal only when `held` is released, which leaves time to look at
  // the state in between.
  service.answer({ 'POST */agent_memory/remove': async () => held.answer().then(() => ({})) })
  await choose('旧话', '✏️ 编辑')
  await page.get('[aria-label="编辑消息"]').setValue(' 新话 ')
  await tap('确认')
  // The old message and both replies are gone at once, and the edited text stands at the end
  // without its outer spaces. No request has gone out, as the members could still answer from the
  // old exchange.
  expect([lines(), requests()]).toEqual([['我:后来', '我:新话'], []])
  expect(stored().at(-1)?._isAwaited).toBe(true) // A reload now leaves it with its retry
  held.give({})
  await wait(300)
  // Each stored member is asked to forget, even "gone". The two replies go as one text, joined by
  // a line break.
  expect(service.bodies('POST */agent_memory/remove')).toEqual(
    ['a', 'gone', 'b'].map((agent_id) => ({ agent_id, text: '旧话', assistant_text: '甲\n乙' })),
  )
  expect(requests()).toMatchObject([{ message: '新话' }])
  // The edit changes only the text; the picture of the old message goes with the new one.
  expect(page.html()).toContain('/cat.png')

  // Taking the new message back removes the answer it has received as well.
  await choose('新话', '↩️ 撤回')
  expect([lines(), pageNotice.value]).toEqual([['我:后来'], '已撤回'])
})

test('a quote leads to its message also after earlier ones were deleted', async () => {
  // The stored index 2 lies past the end of this list, which has places 0 and 1. The quoted
  // message therefore has to be found in another way than by its index.
  const { tap, page, wait } = await openGroup({
    messages: [user('要问的'), user('就问这个', { replyTo: { msgIndex: 2, name: '你', text: '要问的' } })],
  })
  await tap('要问的')
  await wait()
  expect(page.find('.group-row.is-highlighted .bubble').text()).toBe('要问的')
})

test('a new group that the full device did not keep is not called created', async () => {
  const { page, tap } = await openGroup({}, 'newGroup=1')
  // Replaced only after `openGroup`, whose groups must still be stored. From here each write
  // fails, as on a full device.
  vi.spyOn(deviceStorage, 'setText').mockReturnValue(false)
  await page.get('input').setValue('灯下')
  await tap('创建')
  expect(pageNotice.value).toBe('本机存储空间不足，没有保存')
})

test.each(['🗑️ 删除', '↩️ 撤回'])(
  '%s is not called done when the full device keeps the message',
  async (action) => {
    const { choose, wait, page } = await openGroup({ messages: [user('秘密')] })
    vi.spyOn(deviceStorage, 'setText').mockReturnValue(false)
    await choose('秘密', action)
    // Answers the confirmation if the chosen action asks for one.
    if (question.show) question.answer(true)
    await wait(300)
    // The page has dropped the message while the device still holds it, so the notice has to say
    // that nothing was saved.
    expect(page.text()).not.toContain('秘密')
    expect([lines(), pageNotice.value]).toEqual([['我:秘密'], '本机存储空间不足，没有保存'])
  },
)

test('autonomous talk begins after a reply, stays with its group and ends with the page', async () => {
  const { service, send, wait, switchTo, screen } = await openGroup({
    proactiveEnabled: true,
    talkativeness: 0.8,
  })
  const held = heldAnswer()
  const ticks = () => service.bodies('POST */proactive')
  service.answer({ 'POST */proactive': held.answer })
  // Half a minute without any message, which must not start the talk.
  await wait(31_000)
  await send('嗨')
  // With the 300 ms inside `send`, about 14.3 seconds have passed since the message and there is
  // no tick yet. The next 1.5 seconds lead to about 15.8, and the first tick falls between the
  // two.
  await wait(14_000)
  expect(ticks()).toEqual([])
  await wait(1500)
  expect(ticks()).toMatchObject([{ groupId: 'g1', message: '在', agents: [{ talkativeness: 0.8 }, {}] }])
  // The user leaves while the tick is unanswered; its reply must still go to 灯塔.
  await switchTo('电台')
  held.give({ triggered: true, content: '起风了', agentId: 'b', agentName: '白露' })
  await wait(16_000)
  expect([lines(0).at(-1), lines(1)]).toEqual(['白露:起风了', []])
  await switchTo('灯塔')
  screen.unmount()
  // Long enough for further ticks if the timer had survived the page, yet the count stays at one.
  await wait(31_000)
  expect(ticks()).toHaveLength(1)
})

test('a hidden page asks for nothing, and pays for no talk among the members', async () => {
  const { service, send, wait } = await openGroup({ proactiveEnabled: true, aiDialogueEnabled: true })
  // Marks the point in the stream after which the members talk to each other and no longer answer
  // the user.
  const among = { type: 'routing', message: '', isAmongMembers: true }
  service.answer({ [STREAM]: () => dataLines([...says('a', '在'), among, ...says('b', '我也在')]) })
  await send('嗨')
  // The first message was sent while the page was visible and got both replies. The second gets
  // only 阿岚's, which comes before the mark.
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await send('还在吗')
  expect(lines()).toEqual(['我:嗨', '阿岚:在', '白露:我也在', '我:还在吗', '阿岚:在'])
  // A minute would bring several ticks on a visible page.
  await wait(61_000)
  expect(service.sent('POST */proactive')).toEqual([])
  // The timer must have outlasted the hidden time, as ticks are expected again without a new
  // message.
  isHidden.mockRestore()
  await wait(31_000)
  expect(service.sent('POST */proactive')).not.toEqual([])
})

test.each([
  ['one of them is removed', ['更多', '群聊成员', '白露']],
  ['the user goes back to the list', ['返回群列表']],
])('the members stop talking, and charging, among themselves when %s', async (_, taps) => {
  const { service, send, tap, wait } = await openGroup({ aiDialogueEnabled: true })
  const among = { type: 'routing', message: '', isAmongMembers: true }
  // The answer waits until the taps are done, so the change happens in the middle of the round.
  const held = heldAnswer()
  service.answer({ [STREAM]: held.answer })
  await send('嗨')
  for (const name of taps) {
    await tap(name)
    // Some taps open panels that are loaded on demand, and the next name is found only once they
    // are there.
    await vi.dynamicImportSettled()
  }
  held.give(dataLines([...says('a', '在'), among, ...says('b', '我也在')]))
  await wait(300)
  // What came before the mark is still an answer to the user and is kept; 白露's part is dropped.
  expect(lines()).toEqual(['我:嗨', '阿岚:在'])
})

test('only new replies of members with auto-read are spoken and charged; a replay is free', async () => {
  const speaker = fakeSpeaker()
  // Only 阿岚 is read aloud, so 白露's reply in the same stream must stay silent.
  autoReadStore.setAutoReadFor('a', true, true)
  const { service, send, wait, page, tap } = await openGroup({ messages: [reply('旧的')] })
  service.answer({
    'POST */tts': () => speech(),
    [STREAM]: () => dataLines([...says('b', '不读'), ...says('a', '要读')]),
  })
  await send('嗨')
  await wait(1000)
  // Ends the reading of the new reply before the old one is played.
  speaker.finish()
  // The first bubble of a member is "旧的", which was there when the page opened and has not been
  // read by itself.
  await page.get('.bubble.agent').trigger('click')
  await tap('再听一遍')
  await wait(1000)
  const spoken = service.bodies('POST /api/chat/a/tts') as { text: string; charge?: boolean }[]
  // The new reply is charged. The replay carries no charge, and the order shows that "旧的" was
  // spoken only on request.
  expect(spoken.map(({ text, charge }) => [text, charge])).toEqual([
    ['要读', true],
    ['旧的', undefined],
  ])
  expect(service.sent('POST /api/chat/b/tts')).toEqual([])
  // The setting outlives the page and would make the tests that follow speak.
  autoReadStore.setAutoReadFor('a', false, true)
})

test('a member whose voice another device has switched off is neither read aloud nor charged', async () => {
  fakeSpeaker()
  autoReadStore.setAutoReadFor('a', true, true)
  // Starts in 电台, which 阿岚 is not in, so the service's answer about the voice can be set before 灯塔
  // is opened.
  const { service, send, wait, switchTo } = await openGroup({}, 'group=g2')
  service.answer({ 'GET /api/chat/a/auto-read': { auto_read: false }, 'POST */tts': () => speech() })
  await switchTo('灯塔')
  await send('嗨')
  await wait(1000)
  expect(service.sent('POST */tts')).toEqual([])
})

test('no coins are paid for a red packet that has nobody to open it', async () => {
  // The group has a member, but no agent exists for it, so nobody could take the coins.
  const { page, tap, wait } = await openGroup({ memberIds: ['gone'] })
  await tap('更多功能')
  await vi.dynamicImportSettled()
  await wait(300)
  await tap('群红包')
  await vi.dynamicImportSettled()
  await wait(300)
  // The check comes before the form opens, so no amount can be entered at all.
  expect(page.find('input[aria-label="转账金额"]').exists()).toBe(false)
  expect(pageNotice.value).toContain('先邀请角色进群')
})

/**
 * Sends coins to 阿岚 through the panels, with a service that accepts both the payment and the
 * receipt. The waits let each panel load before the next tap.
 */
async function transferCoins() {
  const opened = await openGroup()
  const { service, tap, wait } = opened
  service.answer({
    'GET /api/user/star-wallet': { success: true, balance_coin: 300 },
    'POST /api/user/star-send': { success: true },
    'POST */star-receive': { success: true },
  })
  await tap('更多功能')
  await vi.dynamicImportSettled()
  await wait(300)
  await tap('转账')
  await tap('岚岚')
  await vi.dynamicImportSettled()
  await wait(300)
  await tap('✦')
  return opened
}

test('a transfer reaches its member without a tap', async () => {
  const { service, page, wait } = await transferCoins()
  await wait(1000)
  // Exactly one receipt, as a second one would claim the same coins again.
  expect(service.sent('POST /api/agent/life/a/star-receive')).toHaveLength(1)
  expect(page.get('.star-card').text()).toContain('已收款')
})

test('lost answers to a card, which has no retry, are asked for again by themselves and not paid twice', async () => {
  const { service, wait, toasts } = await transferCoins()
  // The first request finds no network, the second breaks after "谢"; only the third is answered in
  // full.
  const answers = [offline, () => dataLines(begins('a', '谢'), { isCut: true })]
  service.answer({ [STREAM]: () => (answers.shift() ?? (() => dataLines(says('a', '谢谢'))))() })
  await wait(9000)
  // The first line is the card itself and is skipped. Neither the half reply nor a failure notice
  // may remain, since the user could do nothing about them.
  expect([lines().slice(1), toasts()]).toEqual([['阿岚:谢谢'], []])
  const keys = service.sent(STREAM).map(({ headers }) => headers.get('Idempotency-Key'))
  // Three requests under a single key count as one purchase.
  expect([keys.length, new Set(keys).size]).toEqual([3, 1])
})

test('only the user sends cards, and a divider needs more than five minutes', async () => {
  const text = '🧧 群红包 ⭐200 星币（2 个）'
  // Places the messages a day before `now`, which is why the dividers show 1/4.
  const at = (ms: number) => ({ timestamp: now.getTime() - 24 * 3600_000 + ms })
  // The second message comes exactly 300,000 ms after the first and gets no divider. The third
  // comes 300,001 ms after the second and gets one, at 21:40.
  const { page } = await openGroup({
    messages: [user(text, at(0)), { ...reply(text), ...at(300_000) }, user('哦', at(600_001))],
  })
  // 阿岚's message has the same text as the user's card but must stay an ordinary bubble.
  expect(page.findAll('.star-card').map((card) => card.text())).toEqual([
    expect.stringContaining('⭐200 · 2个 · 点击拆开'),
  ])
  expect(page.findAll('.aside').map((divider) => divider.text())).toEqual(['1/4 21:30', '1/4 21:40'])
})

// Each row names a text that must appear and one that belongs to another view. An existing group
// wins over `newGroup`, an unknown one leads to the list, and 电台 counts 2 because the user is
// added to its one member.
test.each([
  ['group=g2&newGroup=1', '电台 · 2 人群', '先起个名字'],
  ['group=none', '阿岚, 白露', '输入消息'],
  ['editGroup=g1', '编辑群聊名称', '先起个名字'],
  ['newGroup=1', '先起个名字', '人群'],
])('the link %s shows %s', async (query, shown, hidden) => {
  const { page } = await openGroup({}, query)
  expect(page.text()).toContain(shown)
  expect(page.html()).not.toContain(hidden)
})

test.each(['released', 'silent'])(
  'words that are recognised after the user has gone to another group wait in their own ($0)',
  async (how) => {
    // Loads both modules beforehand, so that the short wait after the switch to voice is enough.
    await Promise.all([import('../../media/voice/HoldToTalk.vue'), import('../../media/voice/recorder.ts')])
    const { service, requests, page, tap, wait, switchTo } = await openGroup()
    const microphone = fakeMicrophone()
    const late = heldAnswer()
    service.answer({ 'POST /api/mimo-tts/asr': late.answer })
    await tap('切换到语音')
    await wait(300)
    await page.get('.hold-to-talk').trigger('pointerdown')
    await wait(1600)
    microphone.hear(0.2, 3)
    await page.get('.hold-to-talk').trigger('pointermove', { clientX: window.innerWidth / 2 })
    // The recording ends in one of two ways: by lasting silence while the finger is still down, or
    // by letting go.
    if (how === 'silent') microphone.hear(0, 71)
    else await page.get('.hold-to-talk').trigger('pointerup')
    await wait(300)
    await switchTo('电台')
    // The words arrive when 电台 is already open.
    late.give({ status: 'ok', text: '只说给灯塔听' })
    await wait(1000)
    // Nothing is sent to either group, since the user can no longer see where the words would go.
    expect([lines(0), lines(1), requests()]).toEqual([[], [], []])
    await tap('切回文字输入')
    // The text must not turn up in the input of the group that happens to be open.
    expect(page.get('textarea').element.value).toBe('')
    await switchTo('灯塔')
    expect(page.get('textarea').element.value).toBe('只说给灯塔听')
    await page.get('textarea').setValue('') // The next test has the same groups
  },
)
