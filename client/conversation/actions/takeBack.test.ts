/*
 * Checks deleting and recalling against a fake service: which requests go out, which entries stay
 * on the screen and which toasts appear. The tests fill a real chat state, act on one of its
 * entries and compare both sides. Much of it turns on timestamps, because bubbles with the same
 * stamp and role are one stored message, and a local entry must first learn its stamp from the
 * history.
 */
import { expect, test, vi } from 'vitest'
import { question } from '../../shell/notices/notices.ts'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { type ChatEntry, entryOf } from '../entries.ts'
import { kept } from '../testService.ts'
import { useChatState } from '../useChatState.ts'
import { canRecall, deleteMessage, recallMessage } from './takeBack.ts'

async function chatWith(messages: ChatEntry[]) {
  // A refused deletion is logged by the code under test, which would clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { state: chat, toasts } = await mountComposable(() => useChatState('gu'))
  const entries = messages.map(entryOf)
  chat.replace(entries)
  return {
    chat,
    toasts,
    first: entries[0] as ChatEntry,
    // A function, so that the messages are read after the action and not when the chat is set up.
    left: () => chat.messages.value.map(({ content }) => content),
  }
}

test('the recall window is read to the minute', () => {
  // The seconds of the stamp don't count: 10:00:50 is read as 10:00. At 10:01:59 that is 119
  // seconds ago, inside the window of 120; at 10:02 it is exactly 120 and too late.
  const message = { role: 'user', content: '', ts: '20260105_100050_000000' }
  expect(canRecall(message, new Date(2026, 0, 5, 10, 1, 59).getTime())).toBe(true)
  expect(canRecall(message, new Date(2026, 0, 5, 10, 2).getTime())).toBe(false)
})

test('a recall also removes the replies by their service timestamps, a split message only once', async () => {
  const [asked, one, two, next] = [
    kept('user', '问'),
    kept('assistant', '一'),
    kept('assistant', '二'),
    kept('user', '再问'),
  ]
  const service = fakeService({ 'GET */history': [asked, one, two, next], 'POST *': { success: true } })
  // The local entry has a stamp that the service doesn't know. The delete expected below carries
  // the one from the history, so it must be adopted before anything is posted.
  const own = { ...asked, ts: '20260105_205959_000000', _isLocal: true }
  // The entry with 三 shares its stamp with the one before. Both go with a single delete, yet the
  // words of both belong in the text to forget.
  const { chat, first, left } = await chatWith([own, one, two, { ...two, content: '三' }, next])
  await recallMessage(chat, first)
  expect(service.bodies('POST */delete')).toEqual([asked, one, two].map(({ ts, role }) => ({ ts, role })))
  expect(service.bodies('POST */memory/remove')).toEqual([{ text: '问', assistant_text: '一\n二\n三' }])
  expect(left()).toEqual(['再问'])
})

test('a recall takes the replies along that are written but not shown yet', async () => {
  const [asked, one, two] = [kept('user', '问'), kept('assistant', '一'), kept('assistant', '二')]
  const service = fakeService({ 'GET */history': [asked, one, two], 'POST *': { success: true } })
  // The screen shows one reply while the history already holds two; the second is found through
  // the history alone.
  const { chat, first, left } = await chatWith([asked, one])
  await recallMessage(chat, first)
  expect(service.bodies('POST */delete')).toEqual([asked, one, two].map(({ ts, role }) => ({ ts, role })))
  expect(service.bodies('POST */memory/remove')).toEqual([{ text: '问', assistant_text: '一\n二' }])
  expect(left()).toEqual([])
})

test('what the service refuses to delete stays, with a toast', async () => {
  const [asked, reply] = [kept('user', '问'), kept('assistant', '答')]
  fakeService({
    'POST *': ({ body }) =>
      JSON.stringify(body).includes('"user"') ? refused(409, { error: '删不掉' }) : { success: true },
  })
  const { chat, first, left, toasts } = await chatWith([asked, reply])
  await recallMessage(chat, first)
  expect(left()).toEqual(['问'])
  expect(toasts()).toEqual(['删不掉'])
})

test('a message that another device has deleted goes here too', async () => {
  fakeService({ 'POST *': refused(404, { error: '这条消息不在记录里了' }) })
  const { chat, first, left, toasts } = await chatWith([kept('assistant', '答')])
  await deleteMessage(chat, first)
  expect([left(), toasts()]).toEqual([[], []])
})

test('one picture of a message goes alone; words and pictures together go after a question', async () => {
  const message = { ...kept('user', '看'), images: ['/1.png'] }
  const service = fakeService({ 'POST *': { success: true } })
  // Both entries have the same stamp and role, so they are two bubbles of one message. The second
  // has no words and a single picture, which lets it go by itself.
  const { chat, left } = await chatWith([message, { ...message, content: '', images: ['/2.png'] }])
  const [words, second] = chat.messages.value as [ChatEntry, ChatEntry]
  await deleteMessage(chat, second)
  expect(service.bodies('POST */delete/picture')).toEqual([
    { ts: message.ts, role: 'user', picture: '/2.png' },
  ])
  expect(left()).toEqual(['看'])

  // Not awaited, because the call is waiting for the answer. Nothing is requested before the
  // question here, so it is already open on the next line.
  const asked = deleteMessage(chat, words)
  question.answer(false)
  await asked
  expect(left()).toEqual(['看'])
})

test('where a service knows no single pictures, nothing goes before a question', async () => {
  const message = { ...kept('user', '看'), images: ['/1.png'] }
  const service = fakeService({ 'POST */delete': { success: true } })
  const { chat, left } = await chatWith([message, { ...message, content: '', images: ['/2.png'] }])
  // After a no the message is still there, so the second round can ask about the same entry. After
  // a yes both bubbles go with one delete, as they share a stamp.
  for (const isSure of [false, true]) {
    const asked = deleteMessage(chat, chat.messages.value[1] as ChatEntry)
    // The question comes after the picture request has failed, so it isn't open at once.
    await vi.waitUntil(() => question.show)
    expect([left(), service.sent('POST */delete')]).toEqual([['看', ''], []])
    question.answer(isSure)
    await asked
  }
  expect([left(), service.bodies('POST */delete')]).toEqual([[], [{ ts: message.ts, role: 'user' }]])
})

test.each([
  ['deleting', deleteMessage],
  ['taking back', recallMessage],
])(
  '%s a failed message leaves the same words alone that were sent from another device',
  async (_what, takeBack) => {
    const failed = { ...kept('user', '在吗'), _isLocal: true, _failed: true, client_msg_id: 'cv-here' }
    // Same words, other `client_msg_id`: matching by text would give the failed entry this stamp
    // and delete the other device's message.
    const elsewhere = kept('user', '在吗', { client_msg_id: 'cv-phone' })
    const service = fakeService({ 'GET */history': [elsewhere, kept('assistant', '在')], 'POST *': {} })
    const { chat, first, left } = await chatWith([failed])
    await takeBack(chat, first)
    expect([left(), service.sent('POST *')]).toEqual([[], []])
  },
)

test('a message that never reached the service is deleted here alone', async () => {
  // An empty history still counts as read. It shows that the entry is nowhere else, so no delete
  // is posted.
  const service = fakeService({ 'GET */history': [] })
  const { chat, first, left } = await chatWith([
    { ...kept('user', '没发出去'), _isLocal: true, _failed: true },
  ])
  await deleteMessage(chat, first)
  expect(left()).toEqual([])
  expect(service.sent('POST *')).toEqual([])
})
