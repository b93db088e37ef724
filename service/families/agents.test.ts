/*
 * Exercises the agent routes through logged-in browsers of a test service, mostly with two
 * accounts, or with one whose devices hold different states. Each test saves, changes or deletes
 * and then reads back what the service kept, so it covers the merging of changes, the memory of
 * deleted agents and the refusal of deleted voices together with the routes.
 */
import { expect, test } from 'vitest'
import { testService } from '../testService.ts'

test('agents are saved whole and belong to one account', async () => {
  const { browser, logIn } = testService()
  const [mine, other] = [browser(logIn()), browser(logIn())]
  const first = { id: 'a1', name: '阿岚', setting: '守灯塔的人', unknown: { kept: true } }
  expect(await mine('/api/agent/profile/save', { agent: first })).toMatchObject({ status: 'ok' })
  await mine('/api/agent/profile/save', { agent: { id: 'a2', name: '小满' } })
  await mine('/api/agent/profile/save', { agent: { ...first, remark: '岚岚' } })
  // The same id in another account is a record of its own, and deleting `a2` there must not reach
  // the one here.
  await other('/api/agent/profile/save', { agent: { id: 'a1', name: '别人的' } })
  await other('/api/agent/profile/delete', { agentId: 'a2' })

  // The order counts too: `a1` was saved again after `a2`, so it is expected last. The field
  // `unknown` has to come back although nothing here gives it a meaning.
  expect(await mine('/api/agent/profile/list')).toMatchObject({
    agents: [
      { id: 'a2', name: '小满' },
      { ...first, remark: '岚岚' },
    ],
  })
  // An id of nothing but white space counts as none.
  expect(await mine('/api/agent/profile/save', { agent: { id: ' ', name: '谁' } })).toMatchObject({
    status: 400,
    error: '参数错误',
  })
  await mine('/api/agent/profile/delete', { agentId: 'a1' })
  expect(await mine('/api/agent/profile/list')).toMatchObject({ agents: [{ id: 'a2' }] })
  expect(await other('/api/agent/profile/list')).toMatchObject({ agents: [{ id: 'a1', name: '别人的' }] })
})

test.each([
  [
    'with the whole record',
    (agent: object, outdated: object) => ({ agent: { ...outdated, ...agent }, changed: Object.keys(agent) }),
  ],
  ['by a page of an earlier version', (agent: object) => ({ agent, only_changes: true })],
])(
  'a change sent %s keeps what another device has changed, and brings no deleted agent back',
  async (_how, bodyOf) => {
    const { browser, logIn } = testService()
    const [mine, other] = [browser(logIn()), browser(logIn())]
    const voice = { source: 'mimo-voicedesign', voice_id: 'voice_deleted' }
    const first = { id: 'a1', name: '阿岚', setting: '守灯塔的人', voice }
    // The first form sends all of `first` with the change laid over it and names the changed
    // fields; the second sends the changed fields alone.
    const change = (agent: object) => mine('/api/agent/profile/save', bodyOf(agent, first))
    await mine('/api/agent/profile/save', { agent: first })
    await change({ id: 'a1', setting: '种花的人' })
    // In the first form this request still carries the old `setting` 守灯塔的人. As `changed` holds
    // only `id` and `remark`, the stored 种花的人 must survive. The voice isn't named either, so it
    // isn't checked again.
    expect(await change({ id: 'a1', remark: '岚岚' })).toMatchObject({ status: 'ok' })
    expect(await mine('/api/agent/profile/list')).toMatchObject({
      agents: [{ id: 'a1', name: '阿岚', setting: '种花的人', remark: '岚岚' }],
    })

    await mine('/api/agent/profile/delete', { agentId: 'a1' })
    expect(await change({ id: 'a1', remark: '小岚' })).toMatchObject({
      status: 404,
      error: '没有找到这个角色',
    })
    expect(await mine('/api/agent/profile/list')).toMatchObject({ agents: [] })
    // This account never had an `a1`, so a change must not create one.
    await other('/api/agent/profile/save', bodyOf({ id: 'a1' }, first))
    expect(await other('/api/agent/profile/list')).toMatchObject({ agents: [] })
  },
)

test('a device learns which of the agents that it can’t find were deleted, but for those that went with a reset', async () => {
  const { browser, logIn } = testService()
  const mine = browser(logIn())
  for (const id of ['a1', 'a2', 'a3']) await mine('/api/agent/profile/save', { agent: { id, name: id } })
  await mine('/api/agent/profile/delete', { agentId: 'a1' })
  const ids = ['a1', 'a2', 'a3', 'unknown']
  // Only `a1` is gone by now; the two that still exist and the id that never did are left out.
  expect(await mine('/api/agent/profile/deleted', { ids })).toMatchObject({ deleted: ['a1'] })
  await mine('/api/user/reset', undefined, { method: 'DELETE' })
  // The reset ends `a2` and `a3` as well, but they don't join `deleted`, so a device can tell them
  // from `a1`, which was deleted by itself.
  expect(await mine('/api/agent/profile/deleted', { ids })).toMatchObject({
    deleted: ['a1'],
    ended: ['a1', 'a2', 'a3'],
  })
})

test('no character is given a voice that was deleted on another device', async () => {
  const { browser, logIn } = testService()
  const ask = browser(logIn())
  await ask('/api/agent/profile/save', { agent: { id: 'a1', name: '阿岚' } })
  await ask('/api/skills', { slug: 'xia', name: '夏' })
  const { id } = await ask('/api/mimo-tts/voice-design/publish', { name: '夜', desc: '温柔' })
  const voice = { source: 'mimo-voicedesign', voice_id: id }
  // Tries both ways to assign the voice. The agent's route answers with its own `status` of 'ok',
  // so success reads 'ok' there and 200 for the skill.
  const give = async () => [
    (await ask('/api/agent/profile/save', { agent: { id: 'a1', voice }, only_changes: true })).status,
    (await ask('/api/skills/xia', { voice }, { method: 'PATCH' })).status,
  ]
  // Shows that the voice can be given while it exists, so that the 410s below come from its
  // deletion.
  expect(await give()).toEqual(['ok', 200])
  await ask(`/api/mimo-tts/voices/${String(id)}`, undefined, { method: 'DELETE' })
  expect(await give()).toEqual([410, 410])
})
