/*
 * Tests the conversation screen from the outside: a test fakes the service's answers by path,
 * opens the screen, lets time pass and compares bubbles, toasts, chatInfo or the requests sent.
 * Several tests change their history array on the way, so that a reload finds what the service has
 * kept by then. The stamps from `kept` count on through the whole file, a second apart, which
 * keeps messages in the order they were made.
 */
import { expect, test, vi } from 'vitest'
import type { SkillMessage } from '../../contract/chat/chat.ts'
import { question } from '../shell/notices/notices.ts'
import { chatInfo } from '../shell/stores/chatInfo.ts'
import { chatService, kept, openChat } from './testService.ts'

/**
 * Gives milliseconds, where `kept` by itself writes a text stamp. It counts back from 21:30, so
 * five hours give 16:30 and seven give 14:30 of the same day.
 */
const hoursAgo = (hours: number) => new Date(2026, 0, 5, 21, 30).getTime() - hours * 3_600_000

test('the screen names the character, and shows the pictures of old messages one by one', async () => {
  chatService({
    history: () => [kept('assistant', '看![img](/a.png)和![img](/b.png)')],
    meta: () => ({ name: '林小满', gender: '女', avatar: '__img__' }),
  })
  const { bubbles, screen } = await openChat('小满')
  // The words on both sides of the first picture join in one bubble, and the second bubble has no
  // text, hence the empty string.
  expect(bubbles()).toEqual(['看和', ''])
  expect(screen.findAll('.picture img').map((image) => image.attributes('src'))).toEqual(['/a.png', '/b.png'])
  expect(chatInfo.value).toMatchObject({
    name: '林小满',
    slug: '小满',
    type: 'rerev',
    avatarImage: `/api/skills/${encodeURIComponent('小满')}/avatar`,
    typing: false,
  })
})

test('an empty conversation invites to talk', async () => {
  chatService({ history: () => [] })
  const { screen } = await openChat()
  // The fake answers meta with an empty record here, so the slug has to serve as the name.
  expect(screen.find('.list').text()).toBe('💌和 小满 说说话吧ta 一直在等着你')
})

// The last column is the context that the greeting request must carry. Undefined means that no
// request may go out, while an empty list means one with no messages in it. The second row has ten
// messages, "0" to "8" and the reply, of which the last eight are sent: "2" to "8" and "在".
test.each([
  ['five quiet hours', () => [kept('user', '在吗', { ts: hoursAgo(5) })], undefined],
  [
    'seven quiet hours',
    () => [
      ...Array.from({ length: 9 }, (_, place) => kept('user', `${place}`)),
      kept('assistant', '在', { ts: hoursAgo(7) }),
    ],
    ['2', '3', '4', '5', '6', '7', '8', '在'],
  ],
  ['an empty conversation', () => [], []],
  ['a history that could not be read', () => new Response('{"error":"x"}', { status: 500 }), undefined],
])('after %s', async (_, history, context) => {
  const service = chatService({ history, 'context-greeting': () => ({ msg: ' 好久不见 ' }) })
  const { wait, bubbles } = await openChat()
  // The greeting starts 800 ms after the history was loaded, so one second covers it.
  await wait(1000)
  const asked = service.bodies('context-greeting')
  // Comparing the list of all requests also checks their number: one or none.
  expect(asked.map((body) => (body.context as { content: string }[]).map(({ content }) => content))).toEqual(
    context ? [context] : [],
  )
  expect(bubbles().includes('好久不见')).toBe(Boolean(context))
})

test.each([
  ['keeps it in two messages', ['好久不见', '在忙吗'], ['好久不见', '在忙吗']],
  ['keeps none', [], ['好久不见 在忙吗']],
])(
  'what was sent while the character wrote its greeting stands after that, where the service %s',
  async (_, greeting, shown) => {
    // Replaced by the promise's resolver once the greeting is asked for, which lets the test
    // choose when the character answers.
    let greet = (_answer: unknown) => {}
    const history: SkillMessage[] = []
    chatService({
      history: () => history,
      'context-greeting': () => new Promise((resolve) => (greet = resolve)),
      send: ({ body: { client_msg_id } }) => {
        // The service files the greeting before the user's message, although the screen gets to
        // see it later.
        history.push(...greeting.map((line) => kept('assistant', line)))
        // The id that the screen sent comes back with the kept message. The test expects a single
        // "在吗", not the sent and the kept one side by side.
        history.push(kept('user', '在吗', { client_msg_id: String(client_msg_id) }), kept('assistant', '在'))
        return { reply: '在' }
      },
    })
    const { wait, write, bubbles } = await openChat()
    await wait(1000)
    await write('在吗')
    await wait(1000)
    // Arrives after the message was sent. Kept as two messages it fills two bubbles; if the
    // service keeps none, it stays one bubble whose line break shows as a space.
    greet({ msg: '好久不见\n在忙吗' })
    await wait(4000)
    expect(bubbles()).toEqual([...shown, '在吗', '在'])
  },
)

test('a reply still being written is shown as it grows, then as it was kept', async () => {
  const history = [kept('user', '讲个故事')]
  const written = ['从前', '从前有座山', '']
  chatService({
    history: () => history,
    pending: () => {
      const content = written.shift() ?? ''
      // An empty text tells the screen that the writing is over, so the finished reply must be in
      // the history by the same moment.
      if (!content) history.push(kept('assistant', '从前有座山。'), kept('assistant', '讲完了。'))
      return { content }
    },
  })
  const { wait, bubbles, screen } = await openChat()
  // The first poll belongs to loading the screen, so its text is there before any waiting. Each
  // two seconds below let one more poll through.
  expect(bubbles()).toEqual(['讲个故事', '从前'])
  expect(chatInfo.value.typing).toBe(true)
  await wait(2000)
  expect(bubbles()).toEqual(['讲个故事', '从前有座山'])
  await wait(2000)
  expect(bubbles()).toEqual(['讲个故事', '从前有座山。', '讲完了。'])
  expect([chatInfo.value.typing, screen.find('.is-writing').exists()]).toEqual([false, false])
})

test('a failed poll leaves what is written so far, and is the last', async () => {
  const written = [{ content: '从前' }, Response.json({ error: '服务出错了' }, { status: 500 })]
  const service = chatService({ history: () => [kept('user', '讲个故事')], pending: () => written.shift() })
  const { wait, bubbles } = await openChat()
  await wait(10_000)
  expect([bubbles(), chatInfo.value.typing]).toEqual([['讲个故事', '从前'], false])
  // Ten seconds would leave room for more polls, so exactly two means that the error ended them.
  expect(service.sent('*/pending')).toHaveLength(2)
})

test('a history that the service could not give is asked for once', async () => {
  const service = chatService({ history: () => new Response('{"error":"x"}', { status: 500 }) })
  const { wait, toasts } = await openChat()
  await wait(20_000)
  // The fake list of characters is empty, which doesn't count as proof that this one is unknown,
  // so the suggestions are still warmed up once. The failure itself raises no toast.
  expect([service.sent('*/history').length, service.sent('*/suggest').length, toasts()]).toEqual([1, 1, []])
})

test("today's messages are labelled yesterday after midnight", async () => {
  chatService({ history: () => [kept('assistant', '晚安')] })
  const { wait, screen } = await openChat()
  expect(screen.find('.divider').text()).toMatch(/^21:/)
  // Moving the clock alone changes nothing on the screen. The label follows when the minute timer
  // in useMessages next reads the date, hence the wait of 60 seconds.
  vi.setSystemTime(new Date(2026, 0, 6, 8, 0))
  await wait(60_000)
  expect(screen.find('.divider').text()).toMatch(/^昨天 21:/)
})

test('a message that the character sends by itself comes, and what failed stays', async () => {
  const history = [kept('assistant', '早')]
  let hasFired = false
  chatService({
    history: () => history,
    send: () => new Response('{"error":"x"}', { status: 500 }),
    followup: () => {
      if (hasFired) return { fired: false }
      hasFired = true
      history.push(kept('assistant', '想你了', { ts: '20260105_223000_000000' }))
      return { fired: true }
    },
  })
  const { write, wait, bubbles, screen } = await openChat()
  await write('在吗')
  await wait(4500)
  // The service never kept "在吗", so a reload that simply took over its history would lose the
  // bubble.
  expect(bubbles()).toEqual(['早', '在吗', '想你了'])
  expect(screen.findAll('.again')).toHaveLength(1)
})

test('the conversation is cleared when the user is sure and the service did it', async () => {
  let isRefused = true
  const service = chatService({
    history: () => [kept('assistant', '早')],
    clear: () => (isRefused ? { success: false, error: '现在不行' } : { success: true }),
  })
  const { wait, bubbles, toasts } = await openChat()
  const clear = async (isSure: boolean) => {
    chatInfo.value.tools.clearChat?.()
    // The tool runs up to its question before it returns, so the question is already open when it
    // is answered here.
    question.answer(isSure)
    await wait(10)
    return bubbles()
  }
  expect(await clear(false)).toEqual(['早'])
  // Saying no must stop before the request, not just keep the bubbles.
  expect(service.bodies('clear')).toEqual([])
  expect(await clear(true)).toEqual(['早'])
  expect(toasts()).toEqual(['现在不行'])
  isRefused = false
  expect(await clear(true)).toEqual([])
})

test('the export opens where the service answers plain requests alone, and a refusal is told', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const refusal = () => Response.json({ error: '没有' }, { status: 404 })
  const answers = [new Response('你好'), refusal()]
  // Any method but GET is refused, so an export that tried the address in another way first would
  // fail the test.
  chatService({ history: () => [], export: ({ method }) => (method === 'GET' ? answers.shift() : refusal()) })
  const { wait, toasts } = await openChat()
  for (const shown of [[], ['导出失败，请重试']]) {
    chatInfo.value.tools.exportChat?.()
    await wait(10)
    // The window count stays at one in both rounds: the first opens it, the second only adds the
    // toast.
    expect([open.mock.calls.length, toasts()]).toEqual([1, shown])
  }
})

test('nothing is asked for once the screen was left', async () => {
  const service = chatService({ history: () => [], pending: () => ({ content: '还在写' }) })
  const { wait, screen } = await openChat()
  screen.unmount()
  const asked = () => service.requests.length
  const before = asked()
  // Longer than the minute timer, so a timer that outlived the screen would get its chance to ask.
  await wait(70_000)
  // A count above zero shows that the screen did ask while it was open; without it, two zeros
  // would pass.
  expect([before > 0, asked()]).toEqual([true, before])
})

test('a blocked character neither greets nor follows up', async () => {
  localStorage.setItem('zq_blocked_小满', '1')
  const service = chatService({ history: () => [] })
  const { wait } = await openChat()
  await wait(5000)
  // Removed before the check, so that a failing expectation can't leave the character blocked for
  // the tests after this one.
  localStorage.removeItem('zq_blocked_小满')
  expect([...service.sent('*/context-greeting'), ...service.sent('*/followup')]).toEqual([])
})

test('an uploaded picture that was not sent waits in its chat, and shows in no other', async () => {
  chatService({ history: () => [], 'upload-image': () => ({ url: '/cat.png' }) })
  async function open(slug: string) {
    const chat = await openChat(slug)
    async function waiting() {
      // Parts of the screen are loaded on demand, which moving the clock doesn't speed up, so the
      // imports settle first.
      await vi.dynamicImportSettled()
      await chat.wait(200)
      return chat.screen.findAll('.attachments img').map((image) => image.attributes('src'))
    }
    return { ...chat, waiting }
  }
  const first = await open('小满')
  await first.waiting()
  const chooser = first.screen.find('input[type=file]')
  // A script can't choose files in a file input, so the list is defined on the element and the
  // change event sent by hand.
  Object.defineProperty(chooser.element, 'files', { value: [new File(['cat'], 'cat.png')] })
  await chooser.trigger('change')
  await first.waiting()
  expect(await first.waiting()).toEqual(['/cat.png'])
  first.screen.unmount()

  const other = await open('零雨')
  expect(await other.waiting()).toEqual([])
  other.screen.unmount()
  // The same slug as the first visit, now in a newly mounted screen: the picture has to come from
  // what was stored for the chat.
  expect(await (await open('小满')).waiting()).toEqual(['/cat.png'])
})

test('a song that has no source is told, and the player stays closed', async () => {
  await import('./chatkit/music/findSong.ts') // Loaded on demand, which may take longer than the test's clock waits
  chatService({
    history: () => [kept('assistant', '听听[music:夜航|某歌手|]')],
    search: () => ({ code: 200 }),
  })
  const { tap, wait, toasts, router } = await openChat()
  await tap('夜航')
  await vi.dynamicImportSettled() // The clock of `wait` doesn't wait for a busy machine
  await wait(500)
  // The route still stands at its start, so no player page was opened.
  expect([toasts(), router.currentRoute.value.path]).toEqual([['这首歌现在没有可播的音源，换一首试试'], '/'])
})
