/*
 * Follows feedback from the form to the operator's commands and back, with two accounts on one
 * test service. The answer and its unread mark must reach the sender and stay out of the other
 * account. The second part checks that refused feedback leaves nothing in the inbox.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'
import { runCommand } from './commands.ts'

/**
 * Just the eight-byte PNG signature, enough to be recognised as a picture. latin1 keeps \x89 a
 * single byte; UTF-8 would turn it into two.
 */
const png = `data:image/png;base64,${Buffer.from('\x89PNG\r\n\x1a\n', 'latin1').toString('base64')}`

test('feedback reaches the operator, and the answer reaches only its sender', async () => {
  const { store, browser, logIn } = testService()
  const [ask, other] = [browser(logIn()), browser(logIn())]
  // The content holds an escape character, which must be listed as a space.
  await ask('/api/feedback', { type: 'Bug 反馈', content: '打不开\u001b[2J了', contact: '', image: png })
  const listed = runCommand(store, ['feedback'])
  expect(listed).toContain('打不开 [2J了')
  expect(listed).toContain('screenshot:')

  runCommand(store, ['reply', '1', '修好了'])
  expect(runCommand(store, ['feedback'])).toBe('No feedback.')
  expect((await ask('/api/feedback/my')).items).toMatchObject([{ status: 'replied', reply: '修好了' }])
  expect((await other('/api/feedback/my')).items).toEqual([])
  // Reading by the other account must not clear the sender's unread answer.
  await other('/api/feedback/read', {})
  expect(await ask('/api/feedback/unread')).toMatchObject({ unread: 1 })
  await ask('/api/feedback/read', {})
  expect(await ask('/api/feedback/unread')).toMatchObject({ unread: 0 })
})

// The first text has only three characters once trimmed; the second image is labelled PNG, but its
// bytes aren't.
test.each([{ content: ' 三个字 ' }, { image: 'data:image/png;base64,PHN2Zz4=' }])(
  '%o is refused with a message',
  async (wrong) => {
    const { browser, logIn } = testService()
    const ask = browser(logIn())
    const reply = await ask('/api/feedback', { type: '其他', content: '四个字了', ...wrong })
    expect(reply).toMatchObject({ status: 400, message: expect.any(String) })
    expect((await ask('/api/feedback/my')).items).toEqual([])
  },
)
