/*
 * Follows a tier choice through the API: a default for the account, an override for one character,
 * and what remains when either the override or the character is removed.
 */
import { expect, test } from 'vitest'
import { agents } from '../../store/characters/agents.ts'
import { characters } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { testService } from '../../testService.ts'

test("a character's tier can be set and dropped, and goes with the character", async () => {
  const { browser, logIn, store, now } = testService()
  const login = logIn()
  const ask = browser(login)
  const choose = (tier: string | null, slug: string | null) =>
    ask('/api/user/context-tier', { tier, slug }, { method: 'PUT' })
  const current = async () => (await ask('/api/user/context-tier')).current
  const addAgent = () => store.use(agents).save(login.account, { id: '42', name: '阿树' }, now())
  const id = addAgent()
  // Two messages from the user with one answer between them are expected to count as 2 rounds.
  for (const role of ['user', 'assistant', 'user'] as const)
    store.use(messages).add(id, role, '嗨', {}, now())

  await choose('standard', null)
  await choose('pro', 'agent_42')
  expect(await ask('/api/user/context-tier')).toMatchObject({
    default: 'standard',
    current: { agent_42: 'pro' },
    rounds: { agent_42: 2 },
  })
  // An empty tier drops the override, so the character falls back to the account's default.
  await choose('', 'agent_42')
  expect(await current()).toEqual({})
  expect([(await choose('gold', null)).status, (await choose('pro', 'nobody')).status]).toEqual([400, 404])

  await choose('pro', 'agent_42')
  store.use(characters).remove(id)
  // The same agent id is saved again, so an override that outlived the character would show up
  // here.
  addAgent()
  expect(await current()).toEqual({})
})
