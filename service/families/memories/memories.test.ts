/*
 * Drives the chat and memory routes with requests, then looks at two results: the entries that the
 * routes list and the system prompt built for a character. Each test begins with `open`, which
 * logs a user in and gives that account two characters, one added through the skills store and one
 * through the agents store. Facts are learnt by sending a chat message, so the tests cover the
 * path from message to book to prompt.
 */
import { expect, test } from 'vitest'
import type { UserMemory } from '../../../contract/characters/memories.ts'
import { agents } from '../../store/characters/agents.ts'
import { characters } from '../../store/characters/characters.ts'
import { skills } from '../../store/characters/skills.ts'
import { testService } from '../../testService.ts'
import { systemPromptFor } from '../../writer/prompt.ts'
import { conversations } from '../chat/conversations.ts'

function open() {
  const { service, store, logIn, browser } = testService()
  const login = logIn()
  const send = browser(login)
  // The heading and the bold line of this text are no entries: the test of the character's own
  // book expects just the two bullets.
  store
    .use(skills)
    .add(login.account, 'xia', { name: '林夏', memory: '# 回忆\n**海边**\n- 一起看过海\n- 欠一顿饭' }, 1)
  store.use(agents).save(login.account, { id: 'a1', name: '苏晚' }, 1)
  // Numbers the messages, so that two of them in one test never share a `client_msg_id`.
  let turn = 0
  return {
    send,
    stranger: browser(logIn()),
    tell: (key: string, message: string) =>
      send(`/api/chat/${key}/send`, { message, client_msg_id: `cv-${turn++}` }),
    put: (path: string, body: object) => send(`/api/user-memories/${path}`, body, { method: 'PUT' }),
    entries: async (path: string) => (await send(path)).items as UserMemory[],
    // Looks the character up anew on each call, so the prompt shows what the requests before it
    // changed.
    promptOf: (key: string) => {
      const character = store.use(characters).findCharacter(login.account, key)
      return character && systemPromptFor(conversations(service).sceneOf(character, []))
    },
  }
}

const remove = { method: 'DELETE' }

test.each([
  ['xia', 'a1'],
  ['a1', 'xia'],
])(
  'what %s learns and what the user writes reach %s, until they are hidden or deleted',
  async (learner, other) => {
    const { send, stranger, tell, put, entries, promptOf } = open()
    await tell(learner, '我喜欢吃榴莲')
    await send('/api/user-memories', { content: '睡前别提工作' })
    expect(await entries(`/api/user-memories?source_agent=${learner}`)).toMatchObject([
      { content: '你喜欢榴莲' },
    ])
    expect(promptOf(other)).toMatch(/榴莲.*睡前别提工作/s)

    await put('access', { access: { [other]: 'none' } })
    expect(promptOf(other)).not.toMatch(/榴莲|睡前别提工作/)

    // Two entries are left to delete, the fact and the note. On the second pass just one remains,
    // which is why the pattern accepts either word. The stranger's attempt comes first, to show
    // that it removes nothing.
    for (const { id } of await entries('/api/user-memories')) {
      expect((await stranger(`/api/user-memories/${id}`, undefined, remove)).status).toBe(404)
      expect(promptOf(learner)).toMatch(/榴莲|睡前别提工作/)
      await send(`/api/user-memories/${id}`, undefined, remove)
    }
    expect(promptOf(learner)).not.toMatch(/榴莲|睡前别提工作/)
  },
)

test('a character that may not write keeps what it learns in its own book', async () => {
  const { send, tell, put, entries, promptOf } = open()
  await put('access', { access: { xia: 'read' } })
  await tell('xia', '我喜欢吃榴莲')
  expect(await entries('/api/user-memories')).toEqual([])
  expect(promptOf('a1')).not.toContain('榴莲')
  expect(promptOf('xia')).toContain('榴莲')

  // The learnt fact is the newest. The lines of the memory text follow from the last to the first,
  // since `own` reverses them before its stable sort.
  const own = await entries('/api/agent-memories/xia/memories')
  expect(own.map(({ content }) => content)).toEqual(['你喜欢榴莲', '欠一顿饭', '一起看过海'])
  // The first two entries come from different places, a stored fact and a line of the memory text,
  // so both branches of `removeOwn` run.
  for (const { id } of own.slice(0, 2))
    await send(`/api/agent-memories/xia/memories/${id}`, undefined, remove)
  expect(promptOf('xia')).not.toMatch(/榴莲|欠一顿饭/)
  expect(promptOf('xia')).toContain('一起看过海')
})

test('nothing is learnt while the automatic memory is paused', async () => {
  const { tell, put, entries } = open()
  await tell('xia', '我喜欢吃榴莲')
  await put('settings', { auto_memory: false })
  await tell('xia', '我讨厌香菜')
  expect(await entries('/api/user-memories')).toMatchObject([{ content: '你喜欢榴莲' }])
})

test('clearing a chat leaves what its character has learnt about the user', async () => {
  const { send, tell, entries, promptOf } = open()
  await tell('xia', '我喜欢吃榴莲')
  await send('/api/chat/xia/clear', {})
  expect(await entries('/api/user-memories')).toMatchObject([{ content: '你喜欢榴莲' }])
  expect(promptOf('a1')).toContain('榴莲')
})
