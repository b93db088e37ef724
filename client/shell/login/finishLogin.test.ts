import { beforeEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { agentStore } from '../stores/agentStore.ts'
import { tokenWith } from '../testLogin.ts'
import { finishLogin } from './finishLogin.ts'

const mine = tokenWith({ user_id: 7 })
const nameless = tokenWith({})

beforeEach(() => {
  fakeService({ '*': () => ({ success: true, profile: { name: '', username: '' } }) })
  deviceStorage.setText('wx_my_agents', '[{"id":"a1"}]')
  deviceStorage.setText('rerev_private_chat_a1', '[]')
  deviceStorage.setText('rerev_home_skills_cache_v1', '[{"slug":"yan"}]')
  vi.stubGlobal('__rerevHomeSkillsCache', [{ slug: 'yan' }])
})

test.each([
  { who: 'the same user after an expiry', known: { zq_current_uid: '7' }, isOther: false },
  { who: 'another user after an expiry', known: { zq_current_uid: '8' }, isOther: true },
  {
    who: 'the same user under a new nickname',
    known: { zq_current_uid: '7', zq_username: '{"data":"旧名"}' },
    isOther: false,
  },
  {
    who: 'another user of the same nickname',
    known: { zq_current_uid: '8', zq_username: '{"data":"雨"}' },
    isOther: true,
  },
  { who: 'whoever comes first', known: {}, isOther: false },
  {
    who: 'without ids, a user known by nickname',
    token: nameless,
    known: { zq_username: '{"data":"雨"}' },
    isOther: false,
  },
  {
    who: 'without ids, a user known by phone number',
    token: nameless,
    known: { 'mi-rel-username': '13800000000', zq_username: '{"data":"旧名"}' },
    isOther: false,
  },
  { who: 'without ids, a stranger', token: nameless, known: { zq_username: '{"data":"岚"}' }, isOther: true },
])('$who: wiped $isOther', async ({ known, token = mine, isOther }) => {
  for (const [key, value] of Object.entries(known)) localStorage.setItem(key, value)
  agentStore.agents.splice(0, Infinity, { id: 'a1', name: '阿砚' })

  const login = await finishLogin({ token, phone: '13800000000', username: '雨' })
  expect(login).toEqual({ username: '雨', phone: '13800000000', token })
  expect(deviceStorage.text('wx_my_agents') === undefined).toBe(isOther)
  expect(agentStore.agents.length === 0).toBe(isOther)
  expect(deviceStorage.text('rerev_home_skills_cache_v1') === undefined).toBe(isOther)
  expect(window.__rerevHomeSkillsCache === undefined).toBe(isOther)
  expect(deviceStorage.text('rerev_private_chat_a1')).toBe('[]')
  expect(deviceStorage.stamped('zq_token')?.data).toBe(token)
  expect(deviceStorage.stamped('zq_username')?.data).toBe('雨')
  expect(deviceStorage.stamped('zq_server_username')?.data).toBe('13800000000')
})

test.each([
  ['the nickname typed just now', { nickname: '新' }, { name: '档案' }, '新'],
  ['the profile', {}, { name: '档案', username: '13800000000' }, '档案'],
  ['the service’s own word', { username: '雨' }, undefined, '雨'],
  ['the phone number', {}, undefined, '13800000000'],
])('the name comes from %s', async (_from, known, profile, username) => {
  fakeService({ '*': () => ({ success: Boolean(profile), profile }) })
  expect(await finishLogin({ token: mine, phone: '13800000000', ...known })).toMatchObject({ username })
})
