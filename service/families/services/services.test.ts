/*
 * Runs the sweep and stop routes on an account that has the life service on for a stored
 * character, 42, and for a key without a character, gone.
 */
import { expect, test } from 'vitest'
import { agents } from '../../store/characters/agents.ts'
import { testService } from '../../testService.ts'

test('a sweep closes only the services of characters that are gone, and a stop only the one it names', async () => {
  const { browser, logIn, store, now } = testService()
  const login = logIn()
  const ask = browser(login)
  const items = async () => (await ask('/api/services/active')).items
  store.use(agents).save(login.account, { id: '42', name: '阿树' }, now())
  for (const key of ['42', 'gone']) await ask(`/api/agent/life/${key}/enable`, {})
  const alive = {
    agent_id: '42',
    name: '阿树',
    exists: true,
    services: { moments: false, life: true, proactive: false },
  }

  // A dry run names what it would close but closes nothing, so both items remain.
  expect(await ask('/api/services/sweep', { dry_run: true })).toMatchObject({
    closed: [{ agent_id: 'gone' }],
  })
  expect(await items()).toHaveLength(2)
  await ask('/api/services/sweep', { dry_run: false })
  expect(await ask('/api/services/active')).toMatchObject({
    items: [alive],
    last_sweep: { closed: [{ agent_id: 'gone' }] },
  })

  // Neither call may change the item: moments isn't on for 42, and the second call comes from
  // another account.
  await ask('/api/services/stop', { agent_id: '42', service: 'moments' })
  await browser(logIn())('/api/services/stop', { agent_id: '42' })
  expect(await items()).toEqual([alive])
  // The id goes in as a number here and still matches the key.
  await ask('/api/services/stop', { agent_id: 42 })
  expect(await items()).toEqual([])
})
