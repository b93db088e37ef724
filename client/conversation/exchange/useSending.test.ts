/*
 * Drives the chat screen through whole turns: typed text is gathered for a moment, sent to a fake
 * service, and answered with bubbles that appear with pauses. The fake answers decide whether a
 * send succeeds, fails, hangs or loses its response, and the history tells whether a message
 * arrived all the same. The tests then compare bubbles, toasts, retry buttons and the bodies of
 * the sends. `client_msg_id` in those bodies shows whether a retry counts as a repeat or as a new
 * turn.
 */
import { expect, test } from 'vitest'
import { chatStamp, type SkillMessage } from '../../../contract/chat/chat.ts'
import { sleep } from '../../kit/time.ts'
import { offline } from '../../testing/fakeService.ts'
import { chatService, kept, openChat } from '../testService.ts'

/** A service that keeps what is said and answers with the given replies. */
function talkingService(...replies: Partial<SkillMessage>[]) {
  const history: SkillMessage[] = []
  const answers = {
    history: () => [...history],
    send: ({ body }: { body: Record<string, unknown> }) => {
      // Stored without `client_msg_id`, so the page has to recognise its own message by other
      // means.
      history.push(kept('user', String(body.message), { ts: chatStamp(new Date()) }))
      history.push(...replies.map(({ content = '', ...more }) => kept('assistant', content, more)))
      // The response holds the replies in one text with the stamp of the last one, while the
      // history holds them singly.
      return { reply: replies.map(({ content }) => content).join('\n'), assistant_ts: history.at(-1)?.ts }
    },
  }
  return { history, answers }
}

test('what is submitted within a moment goes out as one message', async () => {
  const service = chatService({ history: () => [] })
  const { write, wait, bubbles } = await openChat()
  await write('hi')
  await wait(100)
  // This follows `hi` by 100 ms and joins it; `again` comes 250 ms later and goes out alone. The
  // blank input between them starts no message.
  await write('there')
  await wait(250)
  await write('  ')
  await write('again')
  await wait(300)
  expect(service.bodies('send').map(({ message }) => message)).toEqual(['hi\n===\nthere', 'again'])
  expect(bubbles()).toEqual(['hithere', 'again'])
})

test('replies come one by one, as a person sends them', async () => {
  const { answers } = talkingService({ content: '在' }, { content: '怎么了' }, { content: '[VOICE]说呀' })
  chatService(answers)
  const { write, wait, bubbles, screen } = await openChat()
  await write('在吗')
  await wait(350)
  expect(bubbles()).toEqual(['在吗', '在'])
  const notice = () => screen.findAll('.state').find((state) => state.text().includes('本回答由 AI 生成'))
  expect(notice()?.isVisible()).toBe(false)
  // A pause takes 1200 to 2000 ms. At 1450 ms after the typing the first one is still running, at
  // 2350 ms it is over, and by 4350 ms the second is too.
  await wait(1100)
  expect(bubbles()).toHaveLength(2)
  await wait(900)
  expect(bubbles()).toHaveLength(3)
  await wait(2000)
  expect(bubbles()).toEqual(['在吗', '在', '怎么了', '说呀'])
  expect(notice()?.isVisible()).toBe(true)
  expect(notice()?.text()).toBe('本回答由 AI 生成，内容仅供参考，请仔细甄别')
})

test('two answers under way bring each reply once', async () => {
  const { history, answers } = talkingService()
  let open = () => {}
  // Holds the first send until the second has stored its message too, so both responses find both
  // replies in the history.
  const both = new Promise<void>((resolve) => {
    open = resolve
  })
  chatService({
    ...answers,
    async send({ body }) {
      history.push(kept('user', String(body.message)))
      if (history.length === 2) open()
      await both
      // The send that gets here first stores both replies; the other finds four entries and adds
      // none.
      if (history.length === 2) history.push(kept('assistant', '答一'), kept('assistant', '答二'))
      return { reply: '答' }
    },
  })
  const { write, wait, bubbles } = await openChat()
  await write('一')
  await wait(400)
  await write('二')
  await wait(5000)
  // Either response would bring both replies; those queued by the first are in `arriving` and are
  // left out the second time.
  expect(bubbles()).toEqual(['一', '二', '答一', '答二'])
})

test('a message whose reply fails after another one was answered can be sent again', async () => {
  const { history, answers } = talkingService({ content: '好' })
  const service = chatService({
    ...answers,
    async send(asked) {
      const { message, client_msg_id } = asked.body
      // Only the first try of 二 fails. It stays in the history for 5000 ms, during which the
      // answer to 一 reads it there, and is then taken out as the reply fails.
      if (message === '二' && service.bodies('send').length === 2) {
        history.push(kept('user', '二', { client_msg_id: String(client_msg_id), ts: chatStamp(new Date()) }))
        await sleep(5000)
        history.splice(
          history.findIndex(({ content }) => content === '二'),
          1,
        )
        return Response.json({ error: '忙' }, { status: 502 })
      }
      await sleep(1000)
      return answers.send(asked)
    },
  })
  const { write, wait, bubbles, screen } = await openChat()
  await write('一')
  await wait(400)
  await write('二')
  await wait(6000)
  await screen.find('.again').trigger('click')
  await wait(3000)
  expect(service.bodies('send').map(({ message }) => message)).toEqual(['一', '二', '二'])
  expect([bubbles(), screen.findAll('.again').length]).toEqual([['一', '好', '二', '好'], 0])
})

test('a reply is shown from the answer when the history cannot be read', async () => {
  // The history is readable while the chat opens and fails from the send on, which leaves the
  // response as the only source of the reply.
  let isOpening = true
  chatService({
    history: () => (isOpening ? [] : new Response('<html>', { status: 502 })),
    send: () => {
      isOpening = false
      return { reply: '一。二。三。四。五。六。', assistant_ts: '20260105_213001_000000' }
    },
  })
  const { write, wait, bubbles } = await openChat()
  await write('数数')
  await wait(12_000)
  expect(bubbles()).toEqual(['数数', '一。', '二。', '三。', '四。', '五。六。'])
})

// The toast about credits is built from `need` and `credits`: the row with 402 has only `x` as its
// error and gets the same text. A status of 200 without JSON counts as a failure too.
test.each([
  ['out of credits', 403, { error: '积分不足', need: 5, credits: 2 }, '积分不足，需要 5 积分，当前仅 2 积分'],
  [
    'out of credits, told by 402',
    402,
    { error: 'x', need: 5, credits: 2 },
    '积分不足，需要 5 积分，当前仅 2 积分',
  ],
  ['a refusal', 500, { error: '服务出错了' }, '发送失败: 服务出错了'],
  ['no JSON', 200, '<html>', '发送失败: 网络错误'],
])('%s is told, and the message keeps its retry', async (_, status, body, toast) => {
  chatService({
    history: () => [],
    send: () => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }),
  })
  const { write, wait, toasts, screen } = await openChat()
  await write('在吗')
  await wait(350)
  expect(toasts()).toEqual([toast])
  expect(screen.find('.again').exists()).toBe(true)
})

test('a silent answer shows nothing', async () => {
  chatService({ history: () => [], send: () => ({}) })
  const { write, wait, bubbles, toasts } = await openChat()
  await write('在吗')
  await wait(350)
  expect([bubbles(), toasts()]).toEqual([['在吗'], []])
})

test('the retry button sends its own message again, as a new turn', async () => {
  const texts = ['一', '二']
  const service = chatService({
    history: () => [],
    // The request being answered is counted already, so the first two fail and the third, the
    // retry, goes through.
    send: ({ body }) =>
      service.bodies('send').length > 2 ? {} : Response.json({ error: body.message }, { status: 500 }),
  })
  const { write, wait, screen, bubbles } = await openChat()
  for (const text of texts) {
    await write(text)
    await wait(350)
  }
  await screen.find('.again').trigger('click')
  await wait(10)
  const sent = service.bodies('send')
  expect(sent.map(({ message }) => message)).toEqual(['一', '二', '一'])
  // The history can be read and lacks the message, so the retry gets a fresh id. Its bubble moves
  // to the end, and the button left belongs to 二.
  expect(new Set(sent.map(({ client_msg_id }) => client_msg_id)).size).toBe(3)
  expect(screen.findAll('.again')).toHaveLength(1)
  expect(bubbles()).toEqual(['二', '一'])
})

test('while nobody can tell whether a message has arrived, its retry counts as a repeat', async () => {
  const service = chatService({
    // With the history unreadable, `hasArrived` gives undefined. The retry then keeps its id, by
    // which a service can tell a repeat from a second message.
    history: () => Response.json({ error: '忙' }, { status: 500 }),
    send: () => Response.json({ error: '忙' }, { status: 500 }),
  })
  const { write, wait, screen } = await openChat()
  await write('在吗')
  await wait(350)
  await screen.find('.again').trigger('click')
  await wait(5000)
  const ids = service.bodies('send').map(({ client_msg_id }) => client_msg_id)
  expect([ids.length, new Set(ids).size]).toEqual([2, 1])
})

test('a message whose answer got lost is not sent again', async () => {
  const { history, answers } = talkingService({ content: '在呢' })
  let isLost = true
  const service = chatService({
    ...answers,
    pending: offline,
    send: (asked) => {
      // The first try is stored and answered before its response is lost; repeated tries find the
      // history filled and store nothing more.
      const answer = isLost && history.length ? undefined : answers.send(asked)
      if (isLost) throw new TypeError('Failed to fetch')
      return answer
    },
  })
  const { write, wait, screen, bubbles } = await openChat()
  await write('在吗')
  await wait(4000)
  const tries = service.bodies('send')
  expect(new Set(tries.map(({ client_msg_id }) => client_msg_id)).size).toBe(1)
  isLost = false
  // The tap reads the history first, finds the message with its reply and shows that instead of
  // sending.
  await screen.find('.again').trigger('click')
  await wait(100)
  expect(bubbles()).toEqual(['在吗', '在呢'])
  expect(screen.text()).not.toContain('发送失败')
  expect(service.bodies('send')).toHaveLength(tries.length)

  service.answer({ '*/pending': {} }) // Only now the device learns that its copy isn't needed any more
  history.push(kept('assistant', '怎么了'))
  await write('好')
  await wait(1000)
  expect(bubbles()).toEqual(['在吗', '在呢', '怎么了', '好', '在呢'])
  expect(localStorage.getItem('rerev_unsent_小满')).toBeNull()
})

test('a text that the service would refuse for its length stays in the box', async () => {
  const service = chatService({ history: () => [] })
  const { write, wait, screen, toasts } = await openChat()
  const text = '长'.repeat(20_001)
  await write(text)
  await wait(350)
  expect([service.bodies('send'), toasts()]).toEqual([[], ['一次最多发 20000 字']])
  expect(screen.find('textarea').element.value).toBe(text)
})

test('a text typed to one character is sent to it after another was opened, and nothing of it shows there', async () => {
  const service = chatService({
    history: ({ path }) =>
      path.includes('阿舟')
        ? [kept('assistant', '我是阿舟')]
        : [kept('user', '晚安'), kept('assistant', '好梦')],
    send: () => ({ reply: '好梦' }),
  })
  const { write, wait, screen, bubbles } = await openChat('小满')
  await write('晚安')
  // The chat changes before the typed text has gone out, so the send has to hold on to the slug it
  // was typed for.
  await screen.setProps({ slug: '阿舟' })
  await wait(5000)
  expect(service.sent('*/send').map(({ path }) => path)).toEqual(['/api/chat/小满/send'])
  expect(bubbles()).toEqual(['我是阿舟'])
})

test('a message waits with its retry when the page closes right after the send', async () => {
  chatService({ history: () => [], send: () => new Promise(() => {}) })
  const closing = await openChat()
  await closing.write('晚安')
  // No time has passed since the typing, so the message must be in the storage by the end of this
  // event.
  window.dispatchEvent(new Event('pagehide'))
  const stored = Object.entries<string>(localStorage)
  closing.screen.unmount()
  localStorage.clear()
  for (const [key, text] of stored) localStorage.setItem(key, text) // What the closed page would still have done is undone
  const { wait, bubbles, screen } = await openChat()
  await wait(200)
  expect([bubbles(), screen.find('.again').exists()]).toEqual([['晚安'], true])
})

test('a message is still there after leaving right after the send and coming back', async () => {
  const { answers } = talkingService({ content: '好梦' })
  chatService(answers)
  const { write, wait, screen, bubbles } = await openChat('小满')
  await write('晚安')
  await screen.setProps({ slug: '阿舟' })
  await screen.setProps({ slug: '小满' })
  // The message may come from the device and from the history, and must stand there once.
  await wait(200)
  expect(bubbles()).toEqual(['晚安', '好梦'])
})

test('a reply that the service wants spoken becomes a voice message, unless what came is no recording', async () => {
  const speech = (type: string) => new Response(new Blob(['x'.repeat(600)], { type }))
  // Only the first becomes a voice message: 81 characters are too many, and the third gets JSON in
  // place of sound. In `speak` a failure ends the loop, but what was spoken before it stays.
  const { answers } = talkingService(
    { content: '早点睡，明天还要上班呢', voice: true },
    { content: '说'.repeat(81), voice: true },
    { content: '听不见', voice: true },
  )
  const service = chatService({
    ...answers,
    tts: ({ body }) => speech(body.text === '听不见' ? 'application/json' : 'audio/mpeg'),
    save: () => ({ ok: true, url: '/voice/1.mp3' }),
  })
  const { write, wait, screen } = await openChat()
  await write('晚安')
  await wait(8000)
  expect(service.bodies('save')).toMatchObject([
    { duration: 2, mime: 'audio/mpeg', asr: '早点睡，明天还要上班呢' },
  ])
  expect(service.bodies('mark')).toMatchObject([{ audio: '/voice/1.mp3', duration: 2 }])
  expect(screen.findAll('.voice').map((voice) => voice.text())).toEqual(['2″'])
})

test('asking for the diary also sends the message', async () => {
  const service = chatService({
    history: () => [],
    // `msg` appears as a reply of its own and `unlocked` brings the toast, beside the ordinary
    // send.
    ask: () => ({ success: true, msg: '就给你看一页', unlocked: true }),
  })
  const { write, wait, bubbles, toasts } = await openChat()
  await write('日记给我看看')
  await wait(350)
  expect(service.bodies('send')).toHaveLength(1)
  expect(bubbles()).toEqual(['日记给我看看', '就给你看一页'])
  expect(toasts()).toEqual(['🔓 日记已解锁，可以去看看了'])
})

test('a blocked turn brings no reply and no toast, and can be sent again later', async () => {
  const safety = { level: 'high', banned: true, expires_at: 1 }
  chatService({ history: () => [], send: () => ({ type: 'safety_intervention', reply: '不显示', safety }) })
  const { write, wait, bubbles, toasts, screen } = await openChat()
  await write('坏话')
  // Long enough for the reply text in the answer to show up, were it treated as one.
  await wait(5000)
  expect([bubbles(), toasts()]).toEqual([['坏话'], []])
  expect(screen.text()).toContain('重试')
})
