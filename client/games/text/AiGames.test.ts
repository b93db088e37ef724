import { expect, test } from 'vitest'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import AiGames from './AiGames.vue'
import { bubbleText, decisionText, displayText } from './cleaning.ts'
import { afterMove, currentChoices, sessionOf } from './session.ts'
import { costLines } from './setupRules.ts'
import { provideAiGames } from './useAiGames.ts'

const pending = {
  session_id: 's',
  game: 'adventure',
  game_label: '文字冒险',
  agent_name: '',
  progress: '',
  spent: 2,
  emoji: '',
}
const serve = (more = {}) =>
  fakeService({
    'GET /api/agent/profile/list': { agents: [{ id: 'lin', name: '小林' }] },
    'GET /api/games-text/options': ({ query }) =>
      query.get('game') === 'adventure'
        ? { options: { world: [['flat', '公寓']] } }
        : { options: { mode: [{ id: 'ai_guess' }] }, cost: { open: 2 } },
    'POST /api/games-text/start': { success: true, session_id: 's', messages: [], balance: 12.34 },
    ...more,
  })

async function started() {
  const { state, wait } = await mountComposable(provideAiGames, {
    at: '/ai-games?game=twenty',
    route: '/ai-games',
  })
  await wait(0)
  await state.startGameSession()
  return state
}

test('typed text outlives a busy character and a refused move', async () => {
  const held = heldAnswer()
  const service = serve({ 'POST /api/games-text/action': held.answer })
  const screen = await started()
  expect(screen.balance).toBe(12.3)
  const first = screen.sendGameAction('clue')
  screen.draft = '会飞吗'
  await screen.sendDraft()
  expect(screen.draft).toBe('会飞吗')
  held.give({ success: true })
  await first

  service.answer({ 'POST /api/games-text/action': refused(403, { error: '积分不足' }) })
  await screen.sendDraft()
  expect([screen.draft, screen.toast]).toEqual(['会飞吗', '积分不足'])
})

test('a move whose answer is lost is read back from the service', async () => {
  serve({
    'POST /api/games-text/action': offline,
    'POST /api/games-text/continue': { success: true, messages: [{ text: '是。' }], spent: 3 },
  })
  const screen = await started()
  screen.draft = '会飞吗'
  await screen.sendDraft()
  expect(screen).toMatchObject({
    draft: '',
    isBusy: false,
    session: { spent: 3, messages: [{ text: '是。' }] },
  })
})

test('a game whose start was paid while the answer got lost is played, and not paid again', async () => {
  const service = serve()
  const screen = await started()
  const paid = { sessions: [{ ...pending, session_id: 'new', game: 'twenty' }] }
  service.answer({
    'POST /api/games-text/start': () => {
      service.answer({ 'GET /api/games-text/pending': paid })
      offline()
    },
    'POST /api/games-text/continue': offline,
  })
  await screen.startGameSession()
  expect(screen.toast).toBe('网络异常，开局失败')
  service.answer({ 'POST */continue': ({ body }) => ({ ...body, success: true, game: 'twenty' }) })
  await screen.startGameSession()
  expect(screen).toMatchObject({ view: 'play', session: { id: 'new', spent: 2 } })
  expect(service.sent('POST */start')).toHaveLength(2) // The first one is of the game before
  const [lost, again] = service.sent('POST */continue').map(({ headers }) => headers.get('Idempotency-Key'))
  expect(again).not.toBe(lost) // A repeat would be answered with the game as it was then
})

test('a move in a game that another device has played on is kept, and the game shown as it is now', async () => {
  const service = serve({
    'POST /api/games-text/action': refused(409, { error: '这局刚刚走了另一步' }),
    'POST /api/games-text/continue': { success: true, messages: [{ text: '是。' }], spent: 3 },
  })
  const screen = await started()
  screen.draft = '会飞吗'
  await screen.sendDraft()
  expect(service.bodies('POST */action')).toMatchObject([{ spent: 0 }])
  expect(screen).toMatchObject({ draft: '会飞吗', session: { spent: 3, messages: [{ text: '是。' }] } })
})

test('a resumed game restarts with its own options, and keeps its result when that is refused', async () => {
  const messages = [{ type: 'result', game: 'adventure' }]
  const service = serve({
    'POST /api/games-text/continue': {
      success: true,
      game: 'adventure',
      chosen: { world: 'oldtown' },
      messages,
    },
  })
  const screen = await started()
  await screen.resumeGameSession(pending)
  service.answer({ 'POST /api/games-text/start': refused(403, { error: '积分不足' }) })
  await screen.restartGame('variant')
  expect(service.bodies('POST */start').at(-1)).toEqual({
    agent_id: 'lin',
    game: 'adventure',
    world: 'wild',
  })
  expect(screen.session.messages).toHaveLength(1)
})

test.each([
  ['no answer', offline],
  ['a server error', refused(500, { error: '出错了' })],
])('options and statistics that fail with %s say so', async (_, failure) => {
  serve({ 'GET /api/games-text/options': failure, 'GET /api/games-text/stats': failure })
  const screen = await started()
  expect(screen.toast).toBe('配置加载失败')
  expect(costLines('turtle', screen.options)).toEqual([expect.stringContaining('开局 -2 积分')])
  await screen.toggleStats()
  expect(screen.toast).toBe('战绩加载失败')
  expect(screen.haveStatsFailed).toBe(true) // Else the page would seem to load for ever
})

test('only the newest decision takes taps', async () => {
  const node = (label: string) => ({ type: 'node', node_options: [{ label }] })
  serve({
    'POST /api/games-text/start': { success: true, session_id: 's', messages: [node('上学'), node('远行')] },
  })
  const { screen, tap } = await mountScreen(AiGames, { at: '/ai-games?game=lifesim', route: '/ai-games' })
  await tap('开始游戏')
  expect(screen.findAll('.way:not([disabled])').map((way) => way.text())).toEqual(['远行'])
})

test('a move never lowers what was spent, keeps an unnamed hint, and ends the game with a result', () => {
  const session = sessionOf({ spent: 5, input_hint: '问吧' })
  expect(afterMove(session, { spent: 3, messages: [{ type: 'result' }] })).toMatchObject({
    spent: 5,
    hint: '问吧',
    isFinished: true,
  })
  expect(afterMove(session, { input_hint: null }).hint).toBe('')
})

test.each([
  [[{ options: ['旧', ''] }, { role: 'user' }, { type: 'config', options: ['表'] }], '旧'],
  [[{ options: ['旧'] }, { role: 'ai' }], '新'],
])('choices come from the messages until the character speaks again', (messages, label) => {
  expect(currentChoices(sessionOf({ messages, options: [['x', '新']] }))).toMatchObject([{ label }])
})

test('texts lose the decoration that the cards draw themselves', () => {
  expect(displayText(' ⭐️ 一\n\n二 🐢')).toBe('一 二')
  expect(bubbleText({ text: '【 18 岁】  🎓毕业\n了', age: 18 })).toBe('毕业\n了')
  expect(decisionText('✨ 人生抉择点\n走\n还是留')).toBe('走\n还是留')
})
