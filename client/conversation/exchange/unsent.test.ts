/*
 * Follows messages that got no proper answer across visits of a chat. A fake service supplies the
 * history and the answer to a send, and closing the screen and opening the chat again stands for a
 * reload, with localStorage carrying over what the first visit stored. The bubbles then show what
 * the list holds, and the count of `.again` buttons shows how many messages are still offered for
 * sending. The waits let sends and the two-second poll for a pending reply run their course.
 */
import { expect, test } from 'vitest'
import { chatStamp } from '../../../contract/chat/chat.ts'
import { question, toasts } from '../../shell/notices/notices.ts'
import { chatInfo } from '../../shell/stores/chatInfo.ts'
import { fillStorage } from '../../testing/fullStorage.ts'
import { chatService, kept, openChat } from '../testService.ts'

test('a message that credits did not cover stays with its retry over a reload, until it went out', async () => {
  let credits = 0
  const service = chatService({
    history: () => [kept('assistant', '早')],
    send: () =>
      credits
        ? { reply: '' }
        : Response.json({ error: 'insufficient_credits', need: 2, credits }, { status: 402 }),
  })
  const first = await openChat()
  await first.write('在吗')
  await first.wait(1000)
  expect(first.screen.findAll('.again')).toHaveLength(1)
  first.screen.unmount()

  const second = await openChat()
  await second.wait(100)
  expect(second.bubbles()).toEqual(['早', '在吗'])
  credits = 10
  await second.screen.find('.again').trigger('click')
  await second.wait(1000)
  expect([second.bubbles(), second.screen.findAll('.again').length]).toEqual([['早', '在吗'], 0])
  expect(service.bodies('send').map(({ message }) => message)).toEqual(['在吗', '在吗'])
  second.screen.unmount()
  // Writing an empty list removes the key instead of storing `[]`.
  expect(localStorage.getItem('rerev_unsent_小满')).toBeNull()
})

test('a message whose answer was cut off by a reload is only offered again when the service lacks it', async () => {
  const history = [kept('assistant', '早')]
  // The sends never settle, so both messages are still stored as unsent when the screen closes.
  // The history then gains only the first, and only the second may get a retry.
  chatService({ history: () => history, send: () => new Promise(() => {}) })
  const first = await openChat()
  await first.write('到了')
  await first.wait(400)
  await first.write('没到')
  await first.wait(400)
  first.screen.unmount()
  history.push(kept('user', '到了', { ts: '20260105_213000_000000' }))
  const { screen, bubbles, wait } = await openChat()
  await wait(100)
  expect(bubbles()).toEqual(['早', '到了', '没到'])
  expect(screen.findAll('.again')).toHaveLength(1)
})

test.each([
  ['tells ids', { client_msg_id: 'cv-1' }],
  ['tells none', {}],
])(
  'a message whose reply fails after the user came back stays as unsent, where the history %s',
  async (_, told) => {
    const message = { role: 'user', content: '看', images: ['/1.png', '/2.png'], ts: chatStamp(new Date()) }
    // Stands for a message of an earlier visit whose reply is still being written: the device has
    // a copy, and the history has the message too.
    localStorage.setItem('rerev_unsent_小满', JSON.stringify([{ ...message, id: 'cv-1' }]))
    const history = [kept('assistant', '早'), { ...message, ...told }]
    const service = chatService({
      history: () => history,
      // Words are pending just as long as the history holds the message, so removing it also ends
      // the reply.
      pending: () => ({ content: history.length > 1 ? '…' : '' }),
      send: ({ body }) => {
        history.push(kept('user', String(body.message)))
        return { reply: '' }
      },
    })
    const first = await openChat()
    expect(first.screen.findAll('.again')).toHaveLength(0)
    history.pop()
    // By the end of this wait the poll has found nothing pending. The history lacks the stamp, so
    // `settle` puts the stored copy in place of the message, once for both pictures.
    await first.wait(2000)
    expect([first.bubbles(), first.screen.findAll('.again').length]).toEqual([['早', '看'], 1])

    history.push({ ...message, ...told }) // A repeat has reached the service before the retry is tapped
    await first.screen.find('.again').trigger('click')
    await first.wait(100)
    history.pop()
    await first.wait(2000)
    expect([first.bubbles(), first.screen.findAll('.again').length]).toEqual([['早', '看'], 1])
    first.screen.unmount()

    const second = await openChat()
    await second.screen.find('.again').trigger('click')
    await second.wait(1000)
    expect([second.bubbles(), second.screen.findAll('.again').length]).toEqual([['早', '看'], 0])
    // The single send is that of the second visit: the first tap found the message in the history
    // and sent nothing.
    expect(service.bodies('send')).toMatchObject([{ message: '看', images: message.images }])
    expect(localStorage.getItem('rerev_unsent_小满')).toBeNull()
  },
)

test.each(['tells ids', 'tells none'])(
  'a message that was not sent stays beside the same words that were answered a moment ago, where the history %s',
  async (told) => {
    const history = [kept('assistant', '早')]
    chatService({
      history: () => history,
      send: ({ body: { message, client_msg_id } }) => {
        // The history holds more than the greeting once the first 嗯嗯 was answered, so only the
        // second is refused. Matching by words alone would take it for the answered one.
        if (history.length > 1) return Response.json({ error: '忙' }, { status: 502 })
        const ts = chatStamp(new Date())
        history.push(
          {
            role: 'user',
            content: String(message),
            ts,
            ...(told === 'tells ids' && { client_msg_id: String(client_msg_id) }),
          },
          kept('assistant', '好'),
        )
        return { reply: '好' }
      },
    })
    const first = await openChat()
    for (let time = 0; time < 2; time++) {
      await first.write('嗯嗯')
      await first.wait(1000)
    }
    first.screen.unmount()
    const { screen, bubbles } = await openChat()
    expect([bubbles(), screen.findAll('.again').length]).toEqual([['早', '嗯嗯', '好', '嗯嗯'], 1])
  },
)

test('a full device says that a message which was not sent will not stay', async () => {
  fillStorage()
  chatService({ send: () => Response.json({ error: '出错了' }, { status: 500 }) })
  const { write, wait } = await openChat()
  await write('在吗')
  await wait(1000)
  // The failed send may raise a toast as well, so the list is searched for this one.
  expect(toasts.value.map(({ text }) => text)).toContain('本机存储空间不足，离开后这条消息不会保留')
})

test('a message that was not sent goes when its chat is cleared', async () => {
  const history = [kept('assistant', '早')]
  chatService({
    history: () => history,
    send: () => Response.json({ error: 'insufficient_credits', need: 2, credits: 0 }, { status: 402 }),
    clear: () => {
      history.length = 0
      return { success: true }
    },
  })
  const first = await openChat()
  await first.write('在吗')
  await first.wait(1000)
  chatInfo.value.tools.clearChat?.()
  question.answer(true)
  await first.wait(10)
  first.screen.unmount()
  const { bubbles, wait } = await openChat()
  await wait(100)
  // A copy left in storage would come back here as a failed message.
  expect(bubbles()).toEqual([])
})
