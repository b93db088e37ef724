/*
 * Checks the prompt that a scene turns into, and the words a writer makes of it. The first tests
 * build a scene from defaults and match the turns or the system text directly. The last two run a
 * writer against a test peer that picks its answer by what the prompt says, so a wrong prompt
 * gives a wrong reply. Clock and lines stand at 0 by default, which keeps out the sentence on the
 * last talk.
 */
import { expect, test } from 'vitest'
import { wholeText } from '../engines/chat.ts'
import { testPeer } from '../engines/testPeer.ts'
import { sizeOfAll } from '../engines/window.ts'
import { testService } from '../testService.ts'
import { HOUR_MS } from '../time.ts'
import { promptFor, systemPromptFor } from './prompt.ts'
import type { Character, Line, Scene } from './scene.ts'
import { replyWriter } from './writer.ts'

const character: Character = {
  key: 'gu',
  name: '顾',
  gender: '',
  age: null,
  occupation: '',
  persona: '',
  memory: '',
  style: '',
  boundaries: '',
  impression: '',
  imageSharing: 'off',
  temperature: 0.8,
}
const sceneWith = (fields: Partial<Scene>): Scene => ({
  character,
  userName: '阿宁',
  lines: [],
  facts: [],
  mood: 0.6,
  now: 0,
  random: () => 0.5,
  ...fields,
})
const user = (content: string): Line => ({ role: 'user', content, at: 0 })
/**
 * Without a speaker the line counts as the replying character's own; with another's name it
 * reaches the model as a user turn.
 */
const said = (content: string, speaker?: string): Line => ({ role: 'assistant', content, speaker, at: 0 })

test('the model sees ten earlier rounds however many bubbles they have, or what its window holds', () => {
  const rounds = Array.from({ length: 15 }, (_, round) => [
    user(`问${round}`),
    user('嗯'),
    said('一'),
    said('二'),
    said('三'),
  ])
  const scene = sceneWith({ lines: [...rounds.flat(), user('现在呢')] })
  const [, ...turns] = promptFor(scene, { contextLength: 32_000 })
  // The open question is a 16th round, so the cut falls at the 11th start from the end, 问5. Rounds
  // 5 to 14 give two merged turns each, and the question makes 21.
  expect(turns).toHaveLength(21)
  expect(turns.slice(0, 2).map(({ content }) => content)).toEqual(['问5\n嗯', '一\n二\n三'])
  expect(promptFor(scene, { contextLength: 100 }).slice(1)).toEqual([{ role: 'user', content: '现在呢' }])
})

test.each([2048, 4096, 8192])(
  'a window of %i holds the last turns before persona detail and pictures',
  (contextLength) => {
    const persona = `你在旧车站工作。${'你有很多往事。'.repeat(700)}`
    const rounds = Array.from({ length: 12 }, (_, round) => [
      said(`嗯，第${round}件我记住了，你接着说吧。`),
      user(`第${round}件事：今天遇到了高中同学。`),
    ])
    const scene = sceneWith({
      character: {
        ...character,
        persona,
        memory: `${persona}\n- 你对芒果过敏`,
        imageSharing: 'occasional',
      },
      lines: rounds.flat(),
    })
    const [system, ...turns] = promptFor(scene, { contextLength })
    // The cut at ten rounds leaves 21 lines, from the user's in round 1 on. At least 16 turns must
    // remain even in the smallest window.
    expect(turns.length).toBeGreaterThan(15)
    expect(turns.at(-1)?.content).toBe('第11件事：今天遇到了高中同学。')
    // The start of the persona and the end of the memory must both outlast the shortening. The s
    // flag lets the gaps span lines.
    expect(system?.content).toMatch(/【你是谁】\n你在旧车站工作。.+像真人发消息.+芒果过敏.+【现在】/s)
    expect(system?.content).not.toContain('![')
    expect(sizeOfAll([{ content: system?.content }, ...turns])).toBeLessThanOrEqual(contextLength * 0.8)
  },
)

test('after a greeting the prompt still begins with a turn of the user', () => {
  const scene = sceneWith({ lines: [said('早上好'), user('早')] })
  const [, ...turns] = promptFor(scene, { contextLength: 32_000 })
  // The leading user turn is the bracketed direction put before 早上好, not something the user said.
  expect(turns.map(({ role }) => role)).toEqual(['user', 'assistant', 'user'])
})

// The limit is three hours. A user line just sent is skipped, so the gap runs from the line before
// it: 14 hours in the first case, one in the last.
test.each([
  ['after a quiet time', [said('晚安'), { ...user('早'), at: 14 * HOUR_MS }], true],
  ['before a greeting', [user('晚安'), said('晚安')], true],
  [
    'in an ongoing talk',
    [said('晚安'), { ...said('在吗'), at: 13 * HOUR_MS }, { ...user('在'), at: 14 * HOUR_MS }],
    false,
  ],
])('the prompt tells when the two last talked: %s', (_when, lines, isTold) => {
  const told = /上次聊天是1月1日/.test(systemPromptFor(sceneWith({ lines, now: 14 * HOUR_MS })))
  expect(told).toBe(isTold)
})

test('"你" in the prompt is never the user, and features add their sections', () => {
  const prompt = systemPromptFor(
    sceneWith({
      character: { ...character, memory: '- 你喜欢迷你蛋糕，对我说过“谢谢你”' },
      sections: [
        { title: '天气', text: '小雨' },
        { title: '礼物', text: '' },
      ],
    }),
  )
  // Quotations and 迷你 are matched whole before a lone 你, so they stay as they are.
  expect(prompt).toContain('- 对方喜欢迷你蛋糕，对我说过“谢谢你”')
  expect(prompt).toContain('【天气】\n小雨')
  expect(prompt).not.toContain('礼物')
})

test('stickers and songs are offered that exist, and nothing that its place cannot show', () => {
  const scene = sceneWith({ character: { ...character, imageSharing: 'active' } })
  expect(systemPromptFor(scene)).toMatch(/微笑、撇嘴.+!\[img\]/s)
  expect(systemPromptFor(sceneWith({}))).toContain('[music:晚点的火车|邻座|/tunes/late-train.mp3|')
  // Text-only outranks the character's active sharing. The prompt still says 不发图片, hence the comma
  // after 发图 in the pattern.
  expect(systemPromptFor({ ...scene, isTextOnly: true })).not.toMatch(/\[表情|!\[|\[music|发图，/)
})

test('a first greeting speaks of no earlier talk', async () => {
  const { peer, environment } = await testPeer()
  const { service, logIn } = testService(environment)
  peer.onMessage(/第一次打开/, { content: '你好呀' })
  peer.onMessage(/你们上次聊的事/, { content: '回来啦' })
  const greet = (lines: Line[]) => replyWriter(service).greeting(logIn().account, sceneWith({ lines }))
  expect(await greet([])).toBe('你好呀')
  expect(await greet([said('晚安')])).toBe('回来啦')
})

test('in a group the others speak by name, and the reply comes without a signature', async () => {
  const { peer, environment } = await testPeer()
  const { service, logIn } = testService(environment)
  // This is one user turn: 舟's line is no answer of 顾's, so it is merged with the user's. In such
  // small chunks the filter has to hold back 顾 until the colon arrives.
  peer.onMessage(
    '阿宁：周六呢\n（发来表情包：期待）\n舟：我可以',
    { content: '顾：我也行。' },
    { chunkSize: 1 },
  )
  const scene = sceneWith({
    group: { name: '周末', members: [{ name: '舟' }] },
    lines: [said('去看海吧', '顾'), { ...user('周六呢'), stickers: ['期待'] }, said('我可以', '舟')],
  })
  expect(await wholeText(replyWriter(service).reply(logIn().account, scene))).toBe('我也行。')
})
