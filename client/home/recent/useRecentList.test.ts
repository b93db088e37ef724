/*
 * Drives the recent list from a fake service and the device's storage, through to the finished
 * rows. The first case covers merging, ordering and wording; the other two cover a refused or
 * silent service, once with a list already on screen and once with only the cached copy. The agent
 * store and the list on the window are shared state, so they are cleared after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { wait } from '../../testing/mountScreen.ts'
import { useRecentList } from './useRecentList.ts'

const NOW = new Date(2026, 0, 31, 20).getTime()
const HOUR = 3_600_000

afterEach(() => {
  vi.useRealTimers()
  agentStore.reset()
  delete window.__rerevHomeSkillsCache
})

const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))

test('characters, agents and groups stand in one list, the latest conversation first', async () => {
  // Only the date is fixed; real timers keep running, so the requests can be awaited as usual.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  const { sent } = fakeService({
    '/api/skills': [
      {
        slug: '林夏',
        name: '林夏',
        avatar: '__img__',
        last_msg: '在\n吗',
        updated_at: NOW - 50 * HOUR,
        unread: '3.7',
      },
      { slug: 'new', name: '阿远', avatar: '🦊', last_msg: '', updated_at: 0 },
    ],
    [`/api/chat/${encodeURIComponent('林夏')}/history`]: [
      { role: 'assistant', ts: '20260131_180000_000001' },
    ],
    '/api/agent/profile/list': {
      agents: [
        { id: 7, name: '江野', emoji: '🐺', avatarImage: '/a.png' },
        { id: 'hidden', name: '旁白', _rerev: true, avatarImage: '/b.png' },
        { id: 'mute', name: '白鹭', createdAt: NOW - 100 * HOUR },
      ],
    },
  })
  // The newest message in the list: 20:00 less one hour, a picture without words, sent by the
  // user.
  store('rerev_private_chat_7', [{ role: 'user', content: '', images: ['x'], ts: NOW - HOUR }])
  store('wx_zq_groups', [
    {
      id: 'g1',
      name: '火锅局',
      memberIds: ['hidden'],
      messages: [{ type: 'agent', name: '江野', text: '谁带 <b>毛肚</b>', timestamp: NOW - 3 * HOUR }],
    },
  ])

  const { recentList, loadRecentList } = useRecentList()
  await loadRecentList()
  // The first character's record is 50 hours old, but its history says 18:00, and that places it
  // second. The silent agent sorts by its creation and shows no time, because it has no text; the
  // character with time 0 comes last.
  expect(recentList.value.map((entry) => [entry.key, entry.lastMessage, entry.timeText])).toEqual([
    ['agent:7', '我：[图片]', '19:00'],
    ['friend:林夏', '在 吗', '18:00'],
    ['group:g1', '江野：谁带 <b>毛肚</b>', '17:00'],
    ['agent:mute', '暂无消息预览', ''],
    ['friend:new', '还没有聊过', ''],
  ])
  expect(recentList.value[0]).toMatchObject({ avatarUrl: '/a.png', avatarText: '🐺' })
  const entryOf = (key: string) => recentList.value.find((entry) => entry.key === key)
  // The picture is that of the first member, an agent which has no row of its own.
  expect(entryOf('group:g1')?.avatarUrl).toBe('/b.png')
  expect(entryOf('friend:林夏')).toMatchObject({
    avatarUrl: `/api/skills/${encodeURIComponent('林夏')}/avatar`,
    unread: 3,
  })
  // A character with an empty last message has no history worth asking for.
  expect(sent('*/new/*')).toEqual([])
})

test('a refusal of the service leaves the list and the stored copy alone', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  fakeService({
    '/api/skills': [{ slug: 'a', name: '阿远' }],
    '/api/agent/profile/list': { agents: [{ id: 'b' }] },
  })
  const { recentList, loadRecentList } = useRecentList()
  await loadRecentList()
  // Read after the good load, so the comparison below shows that the refusal didn't overwrite it.
  const kept = localStorage.getItem('rerev_home_skills_cache_v1')
  fakeService({ '/api/skills': { success: false, error: '服务出错了' } })
  await loadRecentList()
  expect(recentList.value).toHaveLength(2)
  expect(localStorage.getItem('rerev_home_skills_cache_v1')).toBe(kept)
})

test('when the service is unreachable at the start, the cached list is shown', async () => {
  vi.useFakeTimers({ now: NOW })
  vi.spyOn(console, 'error').mockReturnValue()
  store('rerev_home_skills_cache_v1', { t: NOW, list: [{ slug: 'a', name: '阿远' }] })
  // The held answer is never given, so the cached list must come from the one-second timer; the
  // refusal reaches it through the error path instead.
  for (const answer of [heldAnswer().answer, { success: false, error: '服务出错了' }]) {
    fakeService({ '/api/skills': answer })
    const { recentList, isReady, loadRecentList } = useRecentList()
    // Not awaited, because with the held answer this load never ends.
    void loadRecentList()
    await wait(1000)
    expect(recentList.value[0]?.name).toBe('阿远')
    expect(isReady.value).toBe(true)
  }
})
