/*
 * Exercises the private history through its public methods, with a fake service answering the
 * requests and the stored text laid down beforehand. Most tests go through `open`, which writes a
 * list to the device, loads it once and hands back the history, the storage key and the service.
 * After that, a test appends, removes or clears, swaps the service's answers if it needs to, and
 * loads again to see what the two copies become together. Requests that go out with a delay are
 * waited for before the next look, because an earlier look would still get the old copy.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Fields, listOf, recordOf } from '../../../contract/fields.ts'
import { newKey } from '../../kit/ids.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { type FakeRequest, type FakeRoutes, fakeService, heldAnswer } from '../../testing/fakeService.ts'
import sessionSteps from '../sessionSteps.ts'
import { privateHistoryOf } from './historyStore.ts'
import { storedFormOf } from './privateMessage.ts'

/**
 * Histories are kept in a map for as long as the module lives, so a new agent id gives each call
 * an empty list of its own. A string in `stored` is written as it is, which lets a test store text
 * that isn't valid JSON.
 */
async function open(stored: unknown, routes: FakeRoutes = {}) {
  const id = newKey('a')
  const key = `rerev_private_chat_${id}` as const
  deviceStorage.setText(key, typeof stored === 'string' ? stored : JSON.stringify(stored))
  const service = fakeService({ 'POST /api/agent/history/import': {}, ...routes })
  const history = privateHistoryOf(id)
  // The name isn't only for show: cards rebuilt from card texts take it as their `targetName`.
  await history.loadPrivateHistory('晚')
  return { id, key, service, history, texts: () => history.messages.value.map(({ content }) => content) }
}
/**
 * Without `ts` the field drops out of the JSON, and the message is read with time and id 0 until a
 * load stamps it.
 */
const said = (content: string, ts?: number | string, role = 'assistant') => ({ role, content, ts })

test("the service's copy fills gaps, and costs no local message or card", async () => {
  const star = { kind: 'redpacket', amount: 8, opened: true }
  const { history, texts, service } = await open(
    [
      said('一', 1000),
      said('二', 1000),
      { ...said('✨ 撒星红包 8 星币', 2000, 'user'), star },
      said('甲'),
      said('乙'),
    ],
    { 'GET /api/agent/history': { messages: [said('早', 500, 'bot'), said('旧的一', 1000)] } },
  )
  // 旧的一 shares role and time with 一, so it counts as the same message and the local wording stays.
  // 早 has no local counterpart and is added in front, and its role `bot` is read as `assistant`.
  expect(texts()).toEqual(['早', '一', '二', '✨ 撒星红包 8 星币', '甲', '乙'])
  expect(history.messages.value[3]?.star).toMatchObject(star)
  history.append({ role: 'user', content: '丙' }, { role: 'user', content: '丁' })
  // 甲 and 乙 were stamped with now and now + 1 by the load. `nextTime` starts after the last
  // message, so 丙 and 丁 can't share a time with them even within the same millisecond.
  expect(new Set(history.messages.value.slice(-4).map(({ ts }) => ts)).size).toBe(4)
  expect(service.sent('POST /api/agent/history/import')).toHaveLength(1)
})

test('a chat that the service does not keep is handed over once, not at every look', async () => {
  const { history, service } = await open([said('一', 1000)], { 'GET /api/agent/history': { messages: [] } })
  await history.loadPrivateHistory('晚')
  expect(service.sent('GET /api/agent/history')).toHaveLength(2)
  expect(service.sent('POST /api/agent/history/import')).toHaveLength(1)
})

test('a reply that arrives after its agent was deleted does not bring the chat back', async () => {
  const { key, history } = await open([said('讲讲你的店', 1000, 'user')])
  // The history still remembers the text it loaded, so a missing key means that the chat was
  // deleted. `change` then updates the list in memory but skips the write.
  deviceStorage.remove(key)
  history.append({ role: 'assistant', content: '好。' })
  expect(deviceStorage.text(key)).toBeUndefined()
})

test('a reply that an older version stored as bubbles makes room for the one of the service', async () => {
  // Nothing here has an id, so each message is read as old. The bubbles of 2000 and 2500 together
  // make up the service's text and give way to it, while 3000 isn't part of it and stays, ahead of
  // the reply of 4000.
  const stored = [said('你好', 1000, 'user'), said('一。', 2000), said('二。', 2500), said('只在这里', 3000)]
  const written = { role: 'assistant', content: '一。\n二。', id: 4_000_123, ts: 4000 }
  const { texts } = await open(stored, {
    'GET /api/agent/history': { messages: [said('你好', 1000, 'user'), written], isWriting: false },
  })
  expect(texts()).toEqual(['你好', '只在这里', '一。\n二。'])
})

test('a reply that was cut off stands there once when the service has it whole, also while it writes the next', async () => {
  const question = { ...said('你好', 1000, 'user'), id: 1_000_000 }
  // An empty `instead` says that the service's version isn't known yet. Which replies are still
  // arriving is held in memory only, so after a load such a bubble is one that broke off.
  const cutOff = { ...said('一。', 2000), id: 2_000_000, instead: [] }
  const whole = { ...said('一。二。', 3000), id: 3_000_000 }
  const { texts } = await open([question, cutOff], {
    'GET /api/agent/history': { messages: [question, whole], isWriting: true },
  })
  expect(texts()).toEqual(['你好', '一。二。'])
})

test('what was deleted of a reply that was cut off is taken out of the whole one, and out of no other', async () => {
  const question = { ...said('在吗', 1000, 'user'), id: 1_000_000 }
  const cutOff = { ...said('好。', 2000), id: 2_000_000, instead: [] }
  const { history, texts, service } = await open([question, cutOff], {
    'GET /api/agent/history': { messages: [question], isWriting: true },
  })
  // This notes the words 好。 together with the id of the question before them, 1_000_000. The whole
  // reply comes under another id, so the id of the removed bubble alone couldn't keep the words
  // away.
  history.remove(history.messages.value.slice(1))
  // Both replies begin with the removed words and follow the same question, but the note is good
  // for one reply: the first loses 好。 and the second keeps it.
  const replies = ['好。再见。', '好。晚安'].map((text, place) => ({
    ...said(text, 3000 + place),
    id: (3000 + place) * 1000,
  }))
  service.answer({ 'GET /api/agent/history': { messages: [question, ...replies], isWriting: true } })
  await history.loadPrivateHistory('晚')
  expect(texts()).toEqual(['在吗', '再见。', '好。晚安'])
})

test('a quote outlives a reload, and what looks like a picture stays in the words that a person typed', async () => {
  const quoted = { role: '苏晚', content: '去看海吧' }
  const typed = '![重要](明天九点) [IMG:猫]'
  const { history } = await open([said(typed, 1, 'user')])
  history.append({ role: 'user', content: '好呀', replyTo: quoted })
  // Goes through the stored form into a second agent's history, since the first one would answer
  // from its list in memory.
  const { history: again } = await open(history.messages.value.map(storedFormOf))
  expect(again.messages.value).toMatchObject([{ content: typed }, { content: '好呀', replyTo: quoted }])
})

test('a load rebuilds cards from card texts only, and lifts pictures', async () => {
  const { history } = await open([
    said('⭐ 摘星转账 20 星币：谢谢', 1, 'user'),
    said('⭐ 撒星红包', 2, 'user'),
    said('收到我的撒星红包了吗', 3, 'user'),
    said('[IMG:猫]', 4),
    null,
    said('![图](/api/a.png)', 5),
  ])
  // Six entries become four: `null` is no message, and [IMG:猫] has neither text nor picture left
  // once its marker is dropped. The picture of the last entry keeps it in the list although its
  // text is empty. The third only mentions a red packet and gets no card.
  expect(history.messages.value.map(({ star, images }) => star ?? images)).toMatchObject([
    { kind: 'transfer', amount: 20, note: '谢谢', opened: true, targetName: '晚' },
    { kind: 'redpacket', amount: 100, opened: false },
    undefined,
    ['/api/a.png'],
  ])
})

test('a reply that another device has got already stays in view until its version has come', async () => {
  const { history, texts, service } = await open([said('你好', 1, 'user')])
  // Holds the service's copy back, so that the list can be checked while the load is still waiting
  // for it.
  const copy = heldAnswer()
  service.answer({
    'GET /api/agent/history': copy.answer,
    'POST /api/agent/history/import': ({ body }: FakeRequest) => ({
      refused: listOf(body.messages, (message) => recordOf(message).instead && recordOf(message).id),
    }),
  })
  const bubbles = history.append({ role: 'assistant', content: '在。', instead: [] })
  // No message in the list has the id 7_000_000, so the bubble stays and names it in `instead`.
  // That is how the service's version can later take its place.
  history.replyArrived(bubbles, [7_000_000])
  const load = history.loadPrivateHistory('晚')
  await vi.waitFor(() => expect(service.sent('GET /api/agent/history')).toHaveLength(2))
  expect(texts()).toEqual(['你好', '在。'])
  copy.give({ messages: [{ ...said('在。怎么了？', 7000), id: 7_000_000 }], isWriting: false })
  await load
  expect(texts().filter((text) => text.includes('在'))).toEqual(['在。怎么了？'])
})

test('with a service that knows messages by role and time only, each is there once and what was removed stays away', async () => {
  let copy: Fields[] = []
  const { history, texts, service } = await open([], {
    'GET /api/agent/history': () => ({ messages: copy }),
    'POST /api/agent/history/import': ({ body }: FakeRequest) => {
      // Drops the ids, so that only role and time are left to match by. The copy is replaced by
      // what was sent, so three messages at the end mean that the last request carried the whole
      // list.
      copy = listOf(body.messages, recordOf).map(({ role, content, ts }) => ({ role, content, ts }))
      return {}
    },
  })
  expect(service.sent('GET /api/agent/history')[0]?.query.get('whole')).toBe('1')
  const look = () => history.loadPrivateHistory('晚')
  for (const content of ['一', '二', '三']) {
    history.append({ role: 'user', content })
    // Without this wait the next look could be answered with a copy that lacks the new message.
    await vi.waitFor(() => expect(copy.at(-1)).toMatchObject({ content }))
    await look()
  }
  expect([texts(), copy.length]).toEqual([['一', '二', '三'], 3])

  const kept = copy
  history.remove(history.messages.value.slice(1, 2))
  const removed = () => service.bodies('POST /api/agent/history/import').at(-1)?.removed
  await vi.waitFor(() => expect(removed()).toContain(kept[1]?.ts))
  // Puts the removed message back into the service's copy, so that only the device's own note can
  // keep it out of the list.
  copy = kept
  await look()
  expect(texts()).toEqual(['一', '三'])

  history.clear()
  // `clear` drops the single removals and stores one upper id instead, so 二 isn't named again, but
  // the times of the two messages that were still there are told.
  await vi.waitFor(() => expect(removed()).toEqual([kept[0]?.ts, kept[2]?.ts]))
  copy = kept
  await look()
  expect(texts()).toEqual([])
})

test('a removed message stays away, also while the service has not heard of it', async () => {
  const copy = [said('留', 1), said('删', 2)]
  const { history, texts, service } = await open(copy, { 'GET /api/agent/history': { messages: copy } })
  // With the request failing, the removal stays noted on the device, and the next load has to
  // filter 删 out of a copy that still holds it. Its id 2000 comes from its time 2.
  service.answer({ 'POST /api/agent/history/import': () => new Response('', { status: 500 }) })
  history.remove(history.messages.value.slice(1))
  await history.loadPrivateHistory('晚')
  expect(texts()).toEqual(['留'])
  expect(service.bodies('POST /api/agent/history/import').at(-1)).toMatchObject({ removed_ids: [2000] })
})

test('a message that was never sent does not make the service send a long chat whole each time', async () => {
  const sent = Array.from({ length: 202 }, (_, place) => ({
    ...said('好', 5 + place),
    id: (5 + place) * 1000,
  }))
  const unsent = { ...said('没发出去', 1, 'user'), id: 1000, isUnsent: true }
  const { service } = await open([unsent, ...sent])
  const [asked] = service.sent('GET /api/agent/history')
  // Of the 202 sent messages only the two oldest, 5000 and 6000, go into the sum. The unsent one
  // with id 1000 is left out, as the service has never seen it and couldn't reach the same sum.
  expect(asked?.query.get('sum')).toBe(String(5000 + 6000))
})

test('pushed messages come once each: by their time, or by their text when they have none', async () => {
  const weekly = [said('周一好', '20260105_090000_000000'), said('周一好', '20260112_090000_000000')]
  // Trimmed, the first equals the local 在吗 and adds nothing. The other two both become 看 with a
  // picture and count as one.
  const untimed = [said(' 在吗 '), said('看 ![img](/a.png)'), said('看 ![img](/a.png)')]
  const { history, texts } = await open([said('在吗', 1)], {
    'GET /api/chat/*/history': [...weekly, ...untimed],
  })
  await history.loadPushedMessages()
  await history.loadPushedMessages()
  // Sorted on both sides, because messages without a time are stamped on arrival and their place
  // isn't what is tested.
  expect(texts().sort()).toEqual(['周一好', '周一好', '在吗', '看'].sort())
})

test('an unreadable value is put aside before it is written over', async () => {
  const { id, history } = await open('[{"role":"user","cont')
  // The load has read the broken text as an empty list, so this write replaces it under the chat's
  // key.
  history.append({ role: 'user', content: '新' })
  expect(deviceStorage.text(`rerev_damaged_chat_${id}`)).toBe('[{"role":"user","cont')
})

test('a full storage loses embedded pictures first, and keeps times and cards', async () => {
  const { key, history, service } = await open([])
  // Bound before the spy is set, so that the replacement can still reach the real method.
  const setText = deviceStorage.setText.bind(deviceStorage)
  vi.spyOn(deviceStorage, 'setText').mockImplementation(
    (name, text) => !text.includes('data:') && setText(name, text),
  )
  const star = { kind: 'transfer', amount: 5 } as const
  history.append({
    role: 'user',
    content: '图',
    ts: 7,
    star,
    images: ['data:image/png;base64,AA', '/api/a.png'],
  })
  // The whole form is refused, and the first reduction already fits: it drops the `data:` address
  // and keeps the other picture. The id has a random part, so only its type is checked.
  expect(deviceStorage.json(key)).toEqual([
    { id: expect.any(Number), role: 'user', content: '图', ts: 7, star, images: ['/api/a.png'] },
  ])
  expect(service.sent('POST /api/agent/history/import')).toEqual([])
})

test('what was taken back just before the page ended is told at the next start, though its chat stays closed', async () => {
  vi.useFakeTimers()
  // Registered at once, so that real timers return even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  const id = newKey('a')
  const removals = { removed: [4_000_123], cleared: 0, words: [] }
  deviceStorage.setJson(`rerev_removed_messages_${id}`, removals)
  const service = fakeService({ 'POST /api/agent/history/import': { refused: [] } })
  await sessionSteps.ready()
  await vi.advanceTimersByTimeAsync(1000)
  // The id 4_000_123 is told in both forms, as itself and as its time: 4_000_123 / 1000, rounded
  // down, is 4000.
  expect(service.bodies('POST /api/agent/history/import')).toContainEqual({
    agentId: id,
    messages: [],
    removed: [4000],
    removed_ids: [4_000_123],
    cleared: 0,
  })
  // Once the service has taken the removals, nothing is left to note, and the key goes instead of
  // holding an empty record.
  expect(deviceStorage.text(`rerev_removed_messages_${id}`)).toBeUndefined()
})
