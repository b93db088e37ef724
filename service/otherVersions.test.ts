/*
 * Replays short request sequences against a test service and checks the answers that end them. A
 * row holds a title, the expected answer or answers, and the steps. The steps run in order as one
 * logged-in user, since later ones build on what earlier ones stored. Every answer is collected,
 * but only the tail that the row describes is compared, so a failure in a preparing step shows
 * only through the last answers.
 */
import { expect, test } from 'vitest'
import { testService } from './testService.ts'

/**
 * The route is the method and the path with one space between, as in "GET /api/settings"; the loop
 * below splits it there.
 */
type Step = [route: string, body?: object]

/**
 * Has no remark, unlike the agent that `saveAgent` stores. `objectContaining` compares the nested
 * list for equality, so a remark left over from the first save would fail the first row, where
 * plain `toMatchObject` would let it pass.
 */
const lan = { id: 'a1', name: '阿岚', gender: 'female', setting: '守灯塔的人' }
/**
 * The two times differ by a second because `removed` names a message by its `ts`. With equal
 * times, removing the question would name the answer too.
 */
const [asked, answered] = [
  { role: 'user', content: '在吗', ts: 1.7e12 },
  { role: 'assistant', content: '在', ts: 1.7e12 + 1000 },
]
const saveAgent: Step = ['POST /api/agent/profile/save', { agent: { ...lan, remark: '岚' } }]
/**
 * The slug recurs in the paths and the `agent_id` of the rows that use this skill, so change them
 * together.
 */
const createSkill: Step = ['POST /api/skills', { slug: '阿灯', name: '阿灯', gender: 'male' }]
/**
 * Two rows count from these 200 coins: a transfer of 100 leaves 100, and one rose leaves 170.
 */
const coins: Step = ['POST /api/user/star-exchange', { amount_coin: 200 }]
const send: Step = ['POST /api/chat/阿灯/send', { message: '你好', search: false, client_msg_id: 'cv-1-abc' }]

/**
 * What a client of any version may send: the documented fields alone, with none of the headers and fields by which today's
 * client tells more. Each row names the last answer, or the last ones, which show what came of it.
 */
test.each<[string, object, ...Step[]]>([
  [
    'an agent is replaced whole',
    expect.objectContaining({ agents: [lan] }),
    saveAgent,
    ['POST /api/agent/profile/save', { agent: lan }],
    ['GET /api/agent/profile/list'],
  ],
  [
    'every proactive switch is set',
    { global_enabled: true, silent_night: false, agents: [{ slug: 'a1', enabled: true }] },
    saveAgent,
    ['POST /api/proactive/settings', { global_enabled: true, silent_night: false, agents: { a1: true } }],
    ['GET /api/proactive/status'],
  ],
  [
    "a private chat's copy that is sent again, without a removed line, holds each message once",
    { messages: [answered] },
    saveAgent,
    ['POST /api/agent/history/import', { agentId: 'a1', messages: [asked, answered] }],
    ['POST /api/agent/history/import', { agentId: 'a1', messages: [answered], removed: [asked.ts] }],
    ['POST /api/agent/history/import', { agentId: 'a1', messages: [answered] }],
    ['GET /api/agent/history?agentId=a1'],
  ],
  [
    'a skill is changed',
    { name: '小灯', age: 20 },
    createSkill,
    ['PUT /api/skills/阿灯', { name: '小灯', age: '20' }],
    ['GET /api/skills/阿灯/meta'],
  ],
  [
    'a message is answered',
    { 0: { content: '你好' }, 1: { role: 'assistant' } },
    createSkill,
    send,
    ['GET /api/chat/阿灯/history'],
  ],
  [
    'moments are paused and go on',
    [{ paused: true }, { paused: false }],
    createSkill,
    ['POST /api/moments/enable', { agent_id: '阿灯' }],
    ...Array<Step>(2).fill(['POST /api/moments/toggle-pause', { agent_id: '阿灯' }]),
  ],
  [
    'a life is paused',
    { success: true, life_paused: true },
    createSkill,
    ['POST /api/agent/life/阿灯/enable', { meta: null }],
    ['POST /api/agent/life/阿灯/toggle-pause'],
  ],
  [
    'a story begins',
    { items: [{ title: expect.any(String) }] },
    ['POST /api/story/create', { preset_id: 'ferry' }],
    ['GET /api/story/list'],
  ],
  [
    'a text game begins',
    { success: true, finished: false },
    saveAgent,
    ['POST /api/games-text/start', { agent_id: 'a1', game: 'turtle' }],
  ],
  [
    'a profile is saved',
    { name: '小雨', gender: 'female' },
    ['PUT /api/user/profile', { name: '小雨', gender: 'female' }],
    ['GET /api/user/profile'],
  ],
  [
    'the settings are saved',
    { font_size: 16 },
    ['POST /api/settings', { font_size: 16 }],
    ['GET /api/settings'],
  ],
  [
    'a backup is made',
    { items: [{ date: expect.any(String) }] },
    ['POST /api/backup/cloud-save', { password: 'paper1', localstorage: {} }],
    ['GET /api/backup/cloud-list'],
  ],
  [
    'coins are sent',
    { success: true, balance_coin: 100 },
    saveAgent,
    coins,
    ['POST /api/user/star-send', { agent_id: 'a1', kind: 'transfer', amount_coin: 100, note: '' }],
  ],
  [
    'a gift is given',
    { success: true, balance_coin: 170 },
    saveAgent,
    coins,
    ['POST /api/gift/send', { agent_id: 'a1', gift_id: 'rose', count: 1 }],
  ],
  [
    'a day is signed in once',
    [{ ok: true }, { ok: false }],
    ...Array<Step>(2).fill(['POST /api/afdian/checkin', {}]),
  ],
  [
    'a voice is published',
    { items: [{ name: '青石' }] },
    ['POST /api/mimo-tts/voice-design/publish', { desc: '温柔', name: '青石', intro: '', creator: '小雨' }],
    ['GET /api/mimo-tts/voices'],
  ],
  [
    'a memory is added',
    { items: [{ content: '喜欢下雨' }] },
    ['POST /api/user-memories', { content: '喜欢下雨', category: 'general' }],
    ['GET /api/user-memories'],
  ],
])('a request without additions is answered as documented: %s', async (_, expected, ...steps) => {
  // Called anew for each row, so that no row relies on what another has stored.
  const { browser, logIn } = testService()
  const ask = browser(logIn())
  const answers: object[] = []
  // One at a time: sent together, a read could overtake the write that it should show.
  for (const [route, body] of steps) {
    const [method, path = ''] = route.split(' ')
    answers.push(await ask(path, body, { method }))
  }
  // A lone object becomes a list of one, while a list stands for that many answers: the two pause
  // states are compared with the last two of four. An answer that is itself a list must therefore
  // be written as an object with the keys 0 and 1, as for the chat history, or `flat` would take
  // its entries for separate answers.
  const last = [expected].flat()
  expect(answers.slice(-last.length)).toMatchObject(last)
})
