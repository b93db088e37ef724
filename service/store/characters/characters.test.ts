/*
 * Checks skills and agents through the real store and the HTTP paths together. `owner` sets up a
 * service with one logged-in account, and the tests add characters straight to the store or
 * through the profile path. They cover which character a key finds, how loosely shaped agent
 * records are read, and what survives a save or a deletion.
 */
import { existsSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Agent } from '../../../contract/characters/agent.ts'
import { testService } from '../../testService.ts'
import { facts } from '../chats/facts.ts'
import { messages } from '../chats/messages.ts'
import { files } from '../files.ts'
import { agents } from './agents.ts'
import { bonds } from './bonds.ts'
import { characters } from './characters.ts'
import { skills } from './skills.ts'

function owner() {
  const made = testService()
  const { store, now } = made
  const login = made.logIn()
  const { account } = login
  return {
    ...made,
    account,
    ask: made.browser(login),
    // Takes the raw response and parses it here, whereas `ask` already gives the parsed body.
    history: async (key: string) => (await made.ask(`/api/chat/${key}/history`, login)).json(),
    find: (key: string) => store.use(characters).findCharacter(account, key),
    addSkill: (slug: string) => store.use(skills).add(account, slug, { name: slug }, now()) as number,
    addAgent: (record: object) => store.use(agents).save(account, record as Agent, now()),
  }
}

// `agent_x` is both a skill's slug and the prefixed form of agent `x`: the skill wins, as the
// exact slug is looked up first. `agent_lin` finds nothing, because the key without its prefix is
// tried on agents alone and `lin` is a skill.
test.each([
  ['lin', { kind: 'skill', key: 'lin' }],
  ['a1', { kind: 'agent', key: 'a1' }],
  ['agent_a1', { kind: 'agent', key: 'a1' }],
  ['agent_x', { kind: 'skill', key: 'agent_x' }],
  ['agent_lin', undefined],
  ['foreign', undefined],
])('the key %s finds %o', (key, expected) => {
  const { store, logIn, now, find, addSkill, addAgent } = owner()
  for (const slug of ['lin', 'agent_x']) addSkill(slug)
  for (const id of ['a1', 'x']) addAgent({ id })
  store.use(skills).add(logIn().account, 'foreign', {}, now())
  const found = find(key)
  expect(found && { kind: found.kind, key: found.key }).toEqual(expected)
})

test('an agent of any shape can be played, and its record stays as it was saved', async () => {
  const { ask, find } = owner()
  // The name is a number, the tags are one string and the identity is an object, so each has to be
  // converted or dropped when the record is read.
  const agent = {
    id: 'a1',
    name: 7,
    gender: 'female',
    age: 26,
    tags: '温柔，爱笑',
    setting: '守灯塔',
    identity: {},
  }
  await ask('/api/agent/profile/save', { agent })
  expect((await ask('/api/agent/profile/list')).agents).toEqual([agent])
  // A plain age fills `age` and gets no line in the persona, which here is the setting followed by
  // the tags. The missing temperature falls back to 0.7.
  expect(find('a1')).toMatchObject({
    name: '7',
    gender: '女',
    age: 26,
    occupation: '',
    persona: '守灯塔\n性格：温柔、爱笑',
    temperature: 0.7,
  })
})

test('an agent talks, learns and follows up like a skill; its history path gives only what was pushed', async () => {
  const { store, ask, history, addAgent } = owner()
  // Faking the date alone leaves timers real, so awaited requests still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 1, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const character = addAgent({ id: 'a1', name: '阿岚' })
  await ask('/api/chat/a1/auto-read', { auto_read: true })
  expect(await ask('/api/chat/agent_a1/send', { message: '我家的猫叫豆包' })).toMatchObject({ status: 200 })
  // Saving again replaces the record, but `auto_read` lies in the character's row and has to
  // outlast it.
  await ask('/api/agent/profile/save', { agent: { id: 'a1', name: '岚' } })
  expect(await ask('/api/chat/a1/auto-read')).toMatchObject({ auto_read: true })
  expect(await history('a1')).toEqual([])
  expect(store.use(facts).of(character)).toMatchObject([{ kind: 'pet' }])

  vi.setSystemTime(new Date(2026, 5, 1, 13))
  const { fired, text } = await ask('/api/chat/a1/followup')
  expect(fired).toBe(true)
  // Each line of the follow-up's text is expected as a message of its own.
  expect(await history('a1')).toMatchObject(
    String(text)
      .split('\n')
      .map((content) => ({ role: 'assistant', content })),
  )
})

test.each(['skill', 'agent'])(
  'a deleted %s takes all its data along, and its id is not used again',
  (kind) => {
    const { store, account, now, addSkill, addAgent } = owner()
    const add = () => (kind === 'skill' ? addSkill('lin') : addAgent({ id: 'lin' }))
    const character = add()
    store.use(messages).add(character, 'user', '在吗', {}, now())
    store.use(bonds).grow(account, 'lin', 5, now())
    const file = store
      .use(files)
      .add(account, { purpose: 'voice', type: 'audio/wav', bytes: Buffer.from('a'), character }, now())

    // A skill goes by its row's id, an agent by account and key.
    if (kind === 'skill') store.use(characters).remove(character)
    else store.use(agents).remove(account, 'lin')
    // The key is added again before the checks, so data left under a reused id would show up in
    // them. The bond is read by key and therefore belongs to the new row.
    expect(add()).toBeGreaterThan(character)
    expect(store.use(characters).byId(character)).toBeUndefined()
    expect(store.use(messages).latest(character, 1)).toEqual([])
    expect(store.use(bonds).of(account, 'lin').affinity).toBe(0)
    expect(existsSync(store.use(files).pathOf(account, file))).toBe(false)
  },
)

// Both records share one character row, since saving an agent under an existing key reuses it.
// Deleting the agent must keep that row while a skill still refers to it.
test('deleting the agent record of a skill leaves the skill its conversation', async () => {
  const { store, now, ask, history, addSkill, addAgent } = owner()
  store.use(messages).add(addSkill('lin'), 'user', '在吗', {}, now())
  addAgent({ id: 'lin' })
  await ask('/api/agent/profile/delete', { agentId: 'lin' })
  expect((await ask('/api/agent/profile/list')).agents).toEqual([])
  expect(await history('lin')).toMatchObject([{ content: '在吗' }])
})
