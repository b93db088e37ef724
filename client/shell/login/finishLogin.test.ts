/*
 * Runs finishLogin against a fake service to pin down its two outcomes: a user who may keep the
 * records on the device gets a login back, another one gets a reload. Ownership is set up through
 * zq_current_uid or rerev_data_owner before the call. The last table fixes the order in which the
 * shown name is chosen.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { closePage, isLive } from '../app/liveTab.ts'
import { ownerMark } from '../app/recordOwner.ts'
import { tokenWith } from '../testLogin.ts'
import { finishLogin } from './finishLogin.ts'

const mine = tokenWith({ user_id: 7 })

beforeEach(() => {
  // An empty profile by default, so names come from the login itself unless a test answers
  // otherwise.
  fakeService({ '*': () => ({ success: true, profile: { name: '', username: '' } }) })
})

test.each([
  { who: 'the same user after an expiry', known: { zq_current_uid: '7' } },
  { who: 'the same user after a logout', known: { rerev_data_owner: ownerMark('7') } },
  { who: 'whoever comes first', known: {} },
  { who: 'a user whose token has no id', known: { rerev_data_owner: ownerMark('8') }, token: tokenWith({}) },
])('$who goes on with what lies on the device', async ({ known, token = mine }) => {
  for (const [key, value] of Object.entries(known)) localStorage.setItem(key, value)
  const login = await finishLogin({ token, phone: '13800000000', username: '雨' })
  expect(login).toEqual({ username: '雨', phone: '13800000000', token })
  expect(deviceStorage.stamped('zq_token')?.data).toBe(token)
  expect(deviceStorage.stamped('zq_username')?.data).toBe('雨')
  expect(deviceStorage.stamped('zq_server_username')?.data).toBe('13800000000')
})

test.each([
  { after: 'an expiry', known: { zq_current_uid: '8' } },
  { after: 'a logout', known: { rerev_data_owner: ownerMark('8') } },
])('another user after $after starts the page anew, which changes nothing until then', async ({ known }) => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  for (const [key, value] of Object.entries(known)) localStorage.setItem(key, value)
  // Not awaited, because the promise of startAnew stays open for good; the call to reload is the
  // sign that it got to its end.
  void finishLogin({ token: mine, phone: '13800000000', username: '雨' })
  await vi.waitFor(() => expect(reload).toHaveBeenCalled())
  expect(deviceStorage.stamped('zq_token')?.data).toBe(mine)
  expect(isLive()).toBe(false)
  closePage(false)
})

// Each row takes away the source that won before: nickname, then profile, then username, which
// leaves the phone number.
test.each([
  ['the nickname typed just now', { nickname: '新' }, { name: '档案' }, '新'],
  ['the profile', {}, { name: '档案', username: '13800000000' }, '档案'],
  ['the service’s own word', { username: '雨' }, undefined, '雨'],
  ['the phone number', {}, undefined, '13800000000'],
])('the name comes from %s', async (_from, known, profile, username) => {
  fakeService({ '*': () => ({ success: Boolean(profile), profile }) })
  expect(await finishLogin({ token: mine, phone: '13800000000', ...known })).toMatchObject({ username })
})
