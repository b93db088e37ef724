import { expect, test } from 'vitest'
import { testService } from '../testService.ts'

test('agents are saved whole and belong to one account', async () => {
  const { browser, logIn } = testService()
  const [mine, other] = [browser(logIn()), browser(logIn())]
  const first = { id: 'a1', name: '阿岚', setting: '守灯塔的人', unknown: { kept: true } }
  expect(await mine('/api/agent/profile/save', { agent: first })).toMatchObject({ status: 'ok' })
  await mine('/api/agent/profile/save', { agent: { id: 'a2', name: '小满' } })
  await mine('/api/agent/profile/save', { agent: { ...first, remark: '岚岚' } })
  await other('/api/agent/profile/save', { agent: { id: 'a1', name: '别人的' } })
  await other('/api/agent/profile/delete', { agentId: 'a2' })

  expect(await mine('/api/agent/profile/list')).toMatchObject({
    agents: [
      { id: 'a2', name: '小满' },
      { ...first, remark: '岚岚' },
    ],
  })
  expect(await mine('/api/agent/profile/save', { agent: { id: ' ', name: '谁' } })).toMatchObject({
    status: 400,
    error: '参数错误',
  })
  await mine('/api/agent/profile/delete', { agentId: 'a1' })
  expect(await mine('/api/agent/profile/list')).toMatchObject({ agents: [{ id: 'a2' }] })
  expect(await other('/api/agent/profile/list')).toMatchObject({ agents: [{ id: 'a1', name: '别人的' }] })
})
