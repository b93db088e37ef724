/*
 * Runs the private chat against a fake service and checks what the user sees, what the device
 * stores and which requests go out. `openChat` prepares the store and the routes and mounts the
 * chat, and its `say` sends a text and lets time pass. Tests change the service's answers while
 * the chat is open, so the order of answering, sending and waiting decides what each one shows.
 * The long waits let repeats, polls and time limits come round.
 */
import { expect, test, vi } from 'vitest'
import type { Agent } from '../../contract/characters/agent.ts'
import type { GiftSent } from '../conversation/chatkit/gifts/giftCard.ts'
import { newKey } from '../kit/ids.ts'
import { deviceStorage, tabStorage } from '../kit/storage.ts'
import { question } from '../shell/notices/notices.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import {
  dataLines,
  type FakeRequest,
  type FakeRoutes,
  fakeService,
  heldAnswer,
  offline,
  refused,
} from '../testing/fakeService.ts'
import { mountComposable } from '../testing/mountScreen.ts'
import { resolveChatAgent } from './chatAgent.ts'
import { messagesOf } from './history/privateMessage.ts'
import { providePrivateChat } from './usePrivateChat.ts'

const REPLY = 'POST /api/agent/private_chat'
const words = (content: string) => ({ type: 'content', content })
/**
 * The stream is built inside the returned function, so a repeated request gets one of its own.
 */
const answer = (content: string) => () => dataLines([words(content), { type: 'done' }])

async function openChat(routes: FakeRoutes = {}, stored: Partial<Agent> = {}) {
  // Stored chats and greeting days are keyed by the agent's id, so a new id keeps the tests apart.
  const id = newKey('a')
  agentStore.reset()
  // The routes of a test are spread in last and replace a default with the same key.
  const service = fakeService({
    'GET /api/agent/profile/list': { agents: [{ id, name: '晚', setting: '电台主持人', ...stored }] },
    'POST /api/agent/profile/save': { status: 'ok' },
    'POST /api/agent/history/import': {},
    'GET /api/proactive/status': { agents: [{ slug: id, enabled: true }] },
    'GET /api/chat/*/history': [],
    'GET /api/settings': {},
    [REPLY]: answer('好。'),
    ...routes,
  })
  const opened = await mountComposable(() => providePrivateChat({ id, name: '晚' }))
  const { state: chat, wait } = opened
  async function say(text: string, ms = 300) {
    chat.draft.value = text
    // Not awaited, because a held answer would otherwise stop the test before it could look at the
    // chat in the middle of a reply.
    void chat.sendPrivateMessage()
    await wait(ms)
  }
  return {
    ...opened,
    id,
    chat,
    service,
    say,
    texts: () => chat.history.messages.value.map(({ content }) => content),
  }
}

test('a partial record is completed from the store, and opening the chat loses nothing of the stored one', async () => {
  const { id, say, service } = await openChat({
    'GET /api/agent/*/relationship': { level: '熟悉', history: [{ ts: '2025-03-02' }, { ts: '2025-01-09' }] },
  })
  await say('在吗')
  // The earliest date of the relationship's history becomes `known_since`, although it stands
  // second in the list. The setting isn't part of what `openChat` hands over, so it must come from
  // the store.
  const whole = { agent: { id, name: '晚', setting: '电台主持人', known_since: '2025-01-09' } }
  expect(service.bodies('POST /api/agent/profile/save')).toEqual([{ ...whole, changed: ['known_since'] }])
  // The message being sent travels as `message` and isn't repeated in the history.
  expect(service.bodies(REPLY)).toMatchObject([{ ...whole, message: '在吗', history: [] }])
})

test('the agent is looked up by id before name, and a hand-off for another agent is dropped', async () => {
  agentStore.reset()
  fakeService({
    'GET /api/agent/profile/list': {
      agents: [
        { id: 'x', name: '晚' },
        { id: 'y', name: '晚' },
      ],
    },
    'POST /api/agent/profile/delete': { status: 'ok' },
  })
  // Both agents bear the same name, so a lookup by name would end at x, the first in the list.
  expect(await resolveChatAgent({ id: 'y', name: '晚' })).toMatchObject({ id: 'y' })
  // The hand-off names x while z is asked for. No listed agent has the id z, so the expected
  // record uses the id as its name.
  tabStorage.setJson('pc_agent', { id: 'x' })
  deviceStorage.setJson('rerev_private_chat_z', [])
  expect(await resolveChatAgent({ aid: 'z' })).toMatchObject({ id: 'z', name: 'z', emoji: '?' })
  await agentStore.deleteAgent('z')
  expect(await resolveChatAgent({ aid: 'z' })).toBeUndefined() // Its chat would still charge
  expect(await resolveChatAgent({})).toBeUndefined()
})

// Each row holds the service's answer, the number of requests made before the chat gives up, and
// the text it then shows. Missing credits and an error event end the send after one request, while
// a busy service is asked three times.
test.each<[string, FakeRoutes[string], number, string]>([
  ['no network', offline, 4, '网络中断了，这条没收到回复'],
  ['a stream cut before any text', () => dataLines([], { isCut: true }), 2, '网络中断了，这条没收到回复'],
  ['silence', heldAnswer().answer, 2, '连接超时了，这条没收到回复'],
  ['a busy service', refused(429), 3, '网络繁忙，请稍后再试'],
  ['no credits', refused(403, { error: '积分不足' }), 1, '积分不足'],
  ['an error event', () => dataLines([words('半句'), { type: 'error' }]), 1, '出错了，请重试'],
])('%s ends in its failure text, and the retry repeats the same send', async (_, failing, tries, text) => {
  const { chat, say, service, texts, wait } = await openChat({ [REPLY]: failing })
  // The silent service is asked twice, and both requests have to run out of time, hence the 181
  // seconds. The other rows are settled within 9.
  await say('你好', text.includes('超时') ? 181_000 : 9000)
  // In the last row the half sentence that came before the error event makes no message, unlike
  // text that came before a cut.
  expect([chat.failureText.value, chat.isReplying.value, texts()]).toEqual([text, false, ['你好']])
  expect(service.sent(REPLY)).toHaveLength(tries)

  service.answer({ [REPLY]: answer('来了。') })
  void chat.retryLastSend()
  await wait(300)
  expect([chat.failureText.value, texts()]).toEqual(['', ['你好', '来了。']])
  const sendIds = new Set(service.bodies(REPLY).map(({ client_msg_id }) => client_msg_id))
  // The set has one member even after the manual retry, so the service can recognise a repeat by
  // its id.
  expect([...sendIds]).toEqual([expect.stringMatching(/^pc-\d{13}-[a-z\d]{1,8}$/)])
})

test('a reply that the service wrote in spite of a lost connection arrives, and ends the notice of its failure', async () => {
  const { chat, say, service, texts, wait } = await openChat({
    [REPLY]: offline,
    'GET /api/agent/history': offline,
  })
  await say('你好', 9000)
  expect(chat.failureText.value).not.toBe('')
  const [question] = chat.history.messages.value
  // The reply has the question's `ts` and the next id, which places it right behind the question.
  const reply = { role: 'assistant', content: '在呢', ts: question?.ts, id: (question?.id ?? 0) + 1 }
  service.answer({ 'GET /api/agent/history': { messages: [question, reply], isWriting: false } })
  // Together with the 9 seconds before, this stays under the 60 of `FOLLOW_UP_MS`, so the reply
  // doesn't have to wait for that poll.
  await wait(40_000)
  expect([chat.failureText.value, texts()]).toEqual(['', ['你好', '在呢']])
})

test('a reply that arrives while its lost request is repeated leaves no notice of a failure', async () => {
  const { chat, say, service, texts, wait } = await openChat({ [REPLY]: offline })
  // The history can be read from the start here, so the reply may turn up between two tries. The
  // try that fails afterwards must not bring the notice back.
  service.answer({
    'GET /api/agent/history': () => {
      // The question's id is known only once it has been sent, so the answer is worked out at each
      // request and is empty before that.
      const [question] = chat.history.messages.value
      const reply = question && { ...question, role: 'assistant', content: '在呢', id: question.id + 1 }
      return { messages: reply ? [question, reply] : [], isWriting: false }
    },
  })
  await say('你好', 9000)
  await wait(40_000)
  expect([chat.failureText.value, texts()]).toEqual(['', ['你好', '在呢']])
})

test('a chat that comes to the front again goes on from what another device has said and switched off', async () => {
  const { id, say, service, wait } = await openChat()
  // Ids count in thousandths of `ts`: 5000 belongs to second 5.
  const elsewhere = { id: 5000, ts: 5, role: 'user', content: '明天去看海' }
  service.answer({ 'GET /api/agent/history': { messages: [elsewhere], isWriting: false } })
  // The switch is on here and off at the service, so the last expectation holds only if the
  // service's value wins.
  autoReadStore.setAutoReadFor(id, true, true)
  service.answer({ 'GET /api/chat/*/auto-read': { auto_read: false } })
  document.dispatchEvent(new Event('visibilitychange'))
  await wait(100)
  await say('几点出发？')
  expect(service.bodies(REPLY)).toMatchObject([{ history: [{ content: '明天去看海' }] }])
  expect(autoReadStore.isAutoRead(id)).toBe(false)
})

test('a chat that stays in view learns what was said on another device, and leaves a reader further up alone', async () => {
  const { chat, service, texts, wait } = await openChat()
  const elsewhere = { id: 5000, ts: 5, role: 'user', content: '明天去看海' }
  service.answer({ 'GET /api/agent/history': { messages: [elsewhere], isWriting: false } })
  await wait(1000)
  // Stands for a reader who has scrolled up. Loading the new message must not set it back to true.
  chat.view.isNearEnd.value = false
  // One full `FOLLOW_UP_MS`, so the poll comes round once without the chat having been hidden.
  await wait(60_000)
  expect([texts(), chat.view.isNearEnd.value]).toEqual([['明天去看海'], false])
})

test('an edit keeps its row while it is written, and one whose message is gone does not keep the chat from learning', async () => {
  const { chat, say, service, texts, wait } = await openChat()
  await say('你好')
  const [own] = chat.history.messages.value
  const elsewhere = { id: 5000, ts: 5, role: 'user', content: '明天去看海' }
  service.answer({ 'GET /api/agent/history': { messages: [elsewhere], isWriting: false } })
  // While the history has the message with this id, `catchUp` returns before it loads anything, so
  // the poll within the next 61 seconds changes nothing.
  chat.editedId.value = own?.id
  await wait(61_000)
  expect(texts()).not.toContain('明天去看海')
  // No message has this id, so `catchUp` no longer holds back and the next poll fetches the
  // history.
  chat.editedId.value = 4711
  await wait(60_000)
  expect(texts()).toContain('明天去看海')
})

test('a reply that is arriving is not fetched a second time when the chat comes to the front again', async () => {
  const { chat, service, wait } = await openChat()
  chat.history.append({ role: 'assistant', content: '一。', instead: [] })
  // Counted after the opening, whose own looks at the history are not at issue. One more look
  // after the event would fail the test.
  const looks = service.sent('GET /api/agent/history').length
  document.dispatchEvent(new Event('visibilitychange'))
  await wait(100)
  expect(service.sent('GET /api/agent/history')).toHaveLength(looks)
})

test('a cut stream keeps the text and the pictures that came', async () => {
  const events = [words('一。二'), { type: 'images', images: '/api/a.png' }]
  const { chat, say, texts } = await openChat({ [REPLY]: () => dataLines(events, { isCut: true }) })
  await say('你好')
  // The full stop ends the first bubble. The rest has no ending of its own and becomes a bubble
  // when the stream breaks off, and the pictures hang on that last one.
  expect(texts()).toEqual(['你好', '一。', '二'])
  expect(chat.history.messages.value.at(-1)?.images).toEqual(['/api/a.png'])
})

test('the diary answer stands above the question, and a second tap meanwhile sends nothing', async () => {
  const diary = heldAnswer()
  const { chat, say, texts, wait } = await openChat({ 'POST */diary/ask': diary.answer })
  await say('看看日记')
  await say('看看日记')
  // The second tap was ignored and left its words in the box, so the draft now reads 看看日记还有. When
  // the first send goes through, the sent words are taken off its front and what was typed after
  // them stays.
  chat.draft.value += '还有'
  diary.give({ success: true, msg: '给你看' })
  await wait(300)
  expect([...texts(), chat.draft.value]).toEqual(['给你看', '看看日记', '好。', '还有'])
})

test('a reply that the closing of the screen cuts off is stored whole', async () => {
  const { id, screen, say, service, wait } = await openChat({ [REPLY]: heldAnswer().answer })
  await say('你好')
  // The held request never answers, so the whole reply can come only from a new request. This
  // answer has to be in place before the unmount that sets it off.
  service.answer({ [REPLY]: answer('一。二。') })
  screen.unmount()
  await wait(300)
  expect(deviceStorage.json(`rerev_private_chat_${id}`)).toMatchObject([
    { content: '你好' },
    { content: '一。' },
    { content: '二。' },
  ])
})

test('a reply that is cut off after its first bubbles and then repeated is there once', async () => {
  let stream: ReadableStreamDefaultController<Uint8Array> | undefined
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      stream = controller
      // The stream is left open after this event, so 一。 is already a bubble while 二 is still
      // waiting for its end.
      controller.enqueue(new TextEncoder().encode(`data: ${JSON.stringify(words('一。二'))}\n\n`))
    },
  })
  const { screen, say, service, texts, wait } = await openChat({ [REPLY]: () => new Response(body) })
  await say('你好')
  expect(texts()).toEqual(['你好', '一。'])
  service.answer({ [REPLY]: answer('一。二。') })
  screen.unmount()
  // The break comes after the closing. The repeated request then brings both sentences, and the
  // first must not be added to the bubble that is already there.
  stream?.error(new Error('cut'))
  await wait(300)
  expect(texts()).toEqual(['你好', '一。', '二。'])
})

test('an edit takes back the whole exchange before it sends, and recall ends after two minutes', async () => {
  const { chat, say, service, texts, wait } = await openChat({
    [REPLY]: answer('一。二。'),
    'POST /api/agent/memory/remove': {},
  })
  chat.pendingImages.value = ['/cat.png']
  await say('旧话')
  // This picture is waiting for the next message. The edit must send the old message's cat and
  // leave this one where it is.
  chat.pendingImages.value = ['/next.png']
  // Opens the menu anew each time, because its actions depend on how old the message is by then.
  const labelsFor = () => {
    const [first] = chat.history.messages.value
    if (first) chat.openMessageMenu(first, { x: 0, y: 0 })
    return chat.menu.value?.actions.map(({ label }) => label)
  }
  for (const first of chat.history.messages.value.slice(0, 1)) void chat.commitEdit(first, ' 新话 ')
  await wait(300)
  // The agent is asked to forget the old text together with its reply, whose two bubbles are
  // joined by a line break.
  expect(service.bodies('POST /api/agent/memory/remove')).toMatchObject([
    { text: '旧话', assistant_text: '一。\n二。' },
  ])
  expect(texts()).toEqual(['新话', '一。', '二。'])
  expect(service.bodies(REPLY).at(-1)).toMatchObject({
    message: '新话',
    images: ['/cat.png'],
    history: [],
  })
  expect([chat.history.messages.value[0]?.images, chat.pendingImages.value]).toEqual([
    ['/cat.png'],
    ['/next.png'],
  ])
  expect(labelsFor()).toEqual(['引用', '复制', '编辑', '撤回', '删除'])
  // With the 300 ms that have passed since the edit, the message is now just over two minutes old.
  await wait(120_000)
  expect(labelsFor()).not.toContain('撤回')
})

test('an edited text is in the chat from the start, marked as unsent, while the agent forgets the old one', async () => {
  const forgetting = heldAnswer()
  const { id, chat, say, texts, wait } = await openChat({
    'POST /api/agent/memory/remove': forgetting.answer,
  })
  await say('旧话')
  for (const first of chat.history.messages.value.slice(0, 1)) void chat.commitEdit(first, '新话')
  await wait(300)
  // The removal is still held, so no reply has been asked for. Were the chat closed now, the
  // stored mark would show that the new text has yet to go out.
  expect(deviceStorage.json(`rerev_private_chat_${id}`)).toMatchObject([{ content: '新话', isUnsent: true }])
  forgetting.give({})
  await wait(300)
  expect(texts()).toEqual(['新话', '好。'])
})

test('a transfer is answered through a hidden request in which the card reads as a sentence', async () => {
  // The later segment takes the place of the earlier one, so 谢谢你 alone becomes a message.
  const segments = ['先说的', '谢谢你'].map((content) => ({ type: 'segment', content }))
  const { chat, service, texts, wait } = await openChat({ [REPLY]: () => dataLines(segments) })
  chat.addStarMessage({
    kind: 'transfer',
    amount: 300,
    note: ' 生日快乐 ',
    count: 1,
    coverTheme: '',
    coverImg: '',
  })
  await wait(300)
  expect(texts()).toEqual(['⭐ 摘星转账 300 星币：生日快乐', '谢谢你'])
  const [body] = service.bodies(REPLY)
  // The history carries the sentence that `historyText` makes of the card, not the text shown in
  // the chat. The spaces around the note are gone in both.
  expect(body).toMatchObject({
    history: [{ content: expect.stringContaining('给你转了一笔 ⭐300 星币（附言:生日快乐）') }],
  })
  expect(body).not.toHaveProperty('client_msg_id')
})

test.each([
  ['whole', offline],
  ['half', () => dataLines([words('谢谢，')], { isCut: true })],
])('the answer to a gift arrives, once, though its %s stream was lost', async (_, lost) => {
  let kept: object[] = []
  const { chat, texts, wait } = await openChat({
    'GET /api/agent/history': () => ({ messages: kept, isWriting: false }),
    // The service stores the exchange as soon as the request arrives, and only then is the stream
    // lost. The ids follow from the request's `message_id`, so the chat can match the kept
    // question with its own.
    [REPLY]({ body }: FakeRequest) {
      const id = Number(body.message_id)
      const ts = Math.floor(id / 1000)
      kept = [
        { role: 'user', content: '🎁 送出了 🌹玫瑰', ts, id },
        { role: 'assistant', content: '谢谢，我很喜欢', ts, id: id + 1 },
      ]
      return lost()
    },
  })
  chat.addGiftMessage({ text: '🎁 送出了 🌹玫瑰' } as GiftSent)
  await wait(5000)
  // In the second row 谢谢， had already arrived, and the whole reply takes its place instead of
  // following it.
  expect(texts()).toEqual(['🎁 送出了 🌹玫瑰', '谢谢，我很喜欢'])
})

test('the agent greets once a day, and speaks up after two quiet minutes, but not a third time', async () => {
  const { id, chat, service, texts, wait } = await openChat(
    {
      'POST /api/agent/context-greeting': { msg: ' 晚上好 ' },
      'POST /api/agent/proactive': { triggered: true, content: '还在吗' },
    },
    { talkativeness: 0 },
  )
  // The first look for the greeting comes after `FIRST_LOOK_MS`, at 0.8 seconds.
  await wait(1000)
  expect(deviceStorage.text(`pc_greet_day_${id}`)).toBe('2026-01-05')
  // The greeting restarts the idle time at about 0.8 seconds, so the check at 120 seconds finds
  // just under two quiet minutes and does nothing. At 149 seconds the next check, at 150, is still
  // to come.
  await wait(148_000)
  expect(service.sent('POST /api/agent/proactive')).toEqual([])
  await wait(2000)
  // At 151 seconds the line is a preview, which becomes a message only after `PREVIEW_MS`.
  expect([chat.proactiveLine.value, texts()]).toEqual(['还在吗', ['晚上好']])
  await wait(300_000)
  // The greeting and this line are two assistant messages among the last three, so `isTimeToSpeak`
  // stays false however long the quiet lasts.
  expect(texts()).toEqual(['晚上好', '还在吗'])
  expect(service.bodies('POST /api/agent/proactive')).toMatchObject([{ agents: [{ talkativeness: 0 }] }])

  // A second opening on the same day finds the stored day and asks for no greeting.
  await (await mountComposable(() => providePrivateChat({ id, name: '晚' }))).wait(1000)
  expect(service.sent('POST /api/agent/context-greeting')).toHaveLength(1)
})

test('directions for the voice make no bubble of their own', async () => {
  const { say, texts } = await openChat({ [REPLY]: answer('语气：很轻。\n晚安。[VOICE]') })
  await say('晚安')
  // The line that sets the tone and the mark at the end are both left out, so one bubble remains
  // of the reply.
  expect(texts()).toEqual(['晚安', '晚安。'])
})

test('a quoted song reads as its title', async () => {
  const { chat, say } = await openChat({ [REPLY]: answer('听这首[music:雨停之前|旧车站|/tunes/rain.mp3|]') })
  await say('来首歌')
  for (const song of chat.history.messages.value.slice(-1)) chat.openMessageMenu(song, { x: 0, y: 0 })
  // The first action of the menu is the quote. It names the agent as the speaker and leaves out
  // the song's second field and its path.
  await chat.menu.value?.actions[0]?.run()
  expect(chat.quote.value).toEqual({ role: '晚', content: '听这首 🎵 雨停之前' })
})

test('the chat takes over the auto-read switch that the service keeps for its agent', async () => {
  const { id, wait } = await openChat({ 'GET /api/chat/*/auto-read': { auto_read: true } })
  await wait(300)
  expect(autoReadStore.isAutoRead(id)).toBe(true)
})

test('a transfer reaches the agent without a tap; one that could not waits for it, and its recall keeps the coins', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const RECEIPT = 'POST /api/agent/life/:id/star-receive'
  const sent = { kind: 'transfer', amount: 300, note: '', count: 1, coverTheme: '', coverImg: '' } as const
  const { chat, service, wait } = await openChat({
    [REPLY]: () => dataLines([]),
    [RECEIPT]: { success: true },
  })
  const opened = () => chat.history.messages.value.map(({ star }) => star?.opened)
  chat.addStarMessage(sent)
  await wait(300)
  // The first card has been received by now. From here on the receipt fails, so the second card
  // stays unopened.
  service.answer({ [RECEIPT]: offline })
  chat.addStarMessage(sent)
  await wait(300)
  expect(opened()).toEqual([true, false])
  const keys = service.bodies(RECEIPT).map(({ biz_key }) => biz_key)
  // Each key starts with the `ts` of its card and ends with the amount, which keeps two transfers
  // of 300 apart.
  expect(keys).toEqual(chat.history.messages.value.map(({ ts }) => expect.stringMatching(`^${ts}-.+-300$`)))

  const [, card] = chat.history.messages.value
  if (card) chat.openMessageMenu(card, { x: 0, y: 0 })
  // Not awaited, because the recall waits for the question that is answered below.
  void chat.menu.value?.actions.find(({ label }) => label === '撤回')?.run()
  await wait()
  expect(question).toMatchObject({ show: true, text: expect.stringContaining('星币不会退回') })
  // The user declines, so both cards are still there.
  question.answer(false)
  await wait()
  expect(opened()).toHaveLength(2)
})

test('a message that was refused stays unsent over a reload, is kept from other devices, and goes out when tried again', async () => {
  let credits = 0
  const opened = await openChat({
    'GET /api/agent/history': { messages: [], isWriting: false },
    [REPLY]: () => (credits ? answer('好。')() : refused(403, { error: '积分不足' })),
  })
  await opened.say('在吗', 1000)
  expect(opened.chat.failureText.value).toBe('积分不足')
  // Other devices learn of messages through this import, so an unsent one must not be in it.
  expect(JSON.stringify(opened.service.bodies('POST /api/agent/history/import'))).not.toContain('在吗')

  const stored = messagesOf(deviceStorage.json(`rerev_private_chat_${opened.id}`))
  expect(stored).toMatchObject([{ content: '在吗', isUnsent: true }])
  const [message] = opened.chat.history.messages.value
  if (!message) throw new Error('The message is gone')
  credits = 10
  await opened.chat.sendAgain(message)
  await opened.wait(1000)
  expect(opened.texts()).toEqual(['在吗', '好。'])
  expect(opened.chat.canSendAgain(opened.chat.history.messages.value[0] ?? message)).toBe(false)
  const [first, second] = opened.service.bodies(REPLY)
  // Both ids are those of the first try, so the service sees the same message again. The history
  // is empty because `requestFor` leaves out the message that is sent again.
  expect(second).toMatchObject({
    message_id: first?.message_id,
    client_msg_id: first?.client_msg_id,
    history: [],
  })
})

test('a message that a chat ban stopped counts as unsent', async () => {
  // The stream ends in an orderly way, so the ban alone has to mark the message as unsent.
  const ban = { type: 'safety_intervention', banned: true }
  const { chat, say } = await openChat({ [REPLY]: () => dataLines([ban, { type: 'done' }]) })
  await say('在吗')
  expect(chat.history.messages.value).toMatchObject([{ content: '在吗', isUnsent: true }])
})

test('a message whose reply failed keeps its retry over another visit, until a reply has come', async () => {
  const { id, say, service, texts } = await openChat({ [REPLY]: () => dataLines([{ type: 'error' }]) })
  await say('在吗')
  const stored = messagesOf(deviceStorage.json(`rerev_private_chat_${id}`))
  // Unlike a refused message, this one is marked as awaiting its reply, not as unsent.
  expect(stored).toMatchObject([{ content: '在吗', isAwaited: true }])

  // The second visit first finds the service still writing. A retry offered now could bring a
  // second reply.
  service.answer({ [REPLY]: answer('在。'), 'GET /api/agent/history': { messages: stored, isWriting: true } })
  const again = await mountComposable(() => providePrivateChat({ id, name: '晚' }))
  const offersRetry = () => again.state.history.messages.value.filter(again.state.canSendAgain).length
  await again.wait(300)
  expect(offersRetry()).toBe(0) // The service still writes
  service.answer({ 'GET /api/agent/history': { messages: stored, isWriting: false } })
  // Leaves time for another look at the history, which now says that nothing is being written.
  await again.wait(3500)
  expect(offersRetry()).toBe(1)

  const [question] = again.state.history.messages.value
  if (question) await again.state.sendAgain(question)
  await again.wait(1000)
  expect([texts(), offersRetry()]).toEqual([['在吗', '在。'], 0])
  const [first, second] = service.bodies(REPLY)
  expect(second).toMatchObject({ client_msg_id: first?.client_msg_id, history: [] })
})

test('what is said during a reply shows in the text box', async () => {
  const held = heldAnswer()
  const { say, chat, toasts } = await openChat({ [REPLY]: held.answer })
  await say('在吗')
  chat.isVoiceInput.value = true
  // The reply is still held, so the spoken words can't be sent. They go into the draft, and voice
  // input is switched off because its button would hide the text box.
  await chat.sendPrivateMessage({ isQuiet: true, spoken: '还有件事' })
  expect([chat.draft.value, chat.isVoiceInput.value]).toEqual(['还有件事', false])
  expect(toasts()).toEqual(['ta 还没说完，你的话先放在输入框里'])
})
