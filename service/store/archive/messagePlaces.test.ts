/*
 * Restores four assistant messages into a private chat that has two questions, the first already
 * answered by the device's bubble at 2000. The rows pass through `messagePlaces` inside an undo
 * log slice, and the chat is then read back in order.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'
import { agents } from '../characters/agents.ts'
import { messages } from '../chats/messages.ts'
import { sharedMessages } from '../chats/sharedMessages.ts'
import type { Row } from './archivedTables.ts'
import { messagePlaces } from './messagePlaces.ts'
import { undoLog } from './undoLog.ts'

test("an older backup's version of a reply is left out where the device's bubbles stand, and fills a gap", async () => {
  const { store, logIn, now } = testService()
  const { account } = logIn()
  const agent = store.use(agents).save(account, { id: 'a1', name: '晚' }, now())
  const history = store.use(messages)
  history.addAt(agent, '在吗', {}, 1000)
  history.addAt(agent, '人呢', {}, 5000)
  Array.from(
    store.use(sharedMessages).take(agent, {
      messages: [{ id: 2000, ts: 2, role: 'assistant', content: '在。' }],
      removed: [],
    }),
  )

  const columns = ['character_id', 'at', 'role', 'content']
  await store.use(undoLog).inSlices(account, function* (writes) {
    const places = messagePlaces(store, writes)
    const insert = writes.inserter({ name: 'chat_message', primaryKey: ['character_id', 'at'] }, columns)
    // The question before 3000 and 3001 is the one at 1000, which 2000 answers, so both are left
    // out. For 6000 it is the one at 5000, still unanswered. 6001 goes in too, because that
    // finding is remembered from before 6000 was inserted.
    for (const [at, content] of [
      [3000, '在。'],
      [3001, '怎么啦'],
      [6000, '来了'],
      [6001, '别急'],
    ] as const) {
      const row: Row = { character_id: agent, at, role: 'assistant', content }
      places.add(row, insert, { isOwnVersion: true })
      yield
    }
  })
  expect(history.latest(agent, 9).map(({ content }) => content)).toEqual([
    '在吗',
    '在。',
    '人呢',
    '来了',
    '别急',
  ])
})
