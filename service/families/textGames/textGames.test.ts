/*
 * Plays the text games through the HTTP routes against a test service and checks messages,
 * credits, affinity and refusals. Each test sets its own `table`: a fresh service with one
 * logged-in account and the character `lin`, so balances can be stated exactly. Without an
 * environment the games run on their written seeds; with the one from `testPeer`, a fake model
 * answers by patterns matched against the prompt. Most sums rest on two prices: an opening, which
 * is 2 for the games other than `lifesim`, and 1 credit for each move.
 */
import { expect, test } from 'vitest'
import type { AiGameChoice } from '../../../contract/play/textGames.ts'
import { createApp } from '../../app.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { pick, seededRandom } from '../../random.ts'
import { soups } from '../../seeds/textGames/soups.ts'
import { categories } from '../../seeds/textGames/things.ts'
import { agents } from '../../store/characters/agents.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { credits } from '../../store/money/credits.ts'
import { Store } from '../../store/store.ts'
import { testService } from '../../testService.ts'
import { DAY_MS } from '../../time.ts'
import { entryOf, type Message } from './game.ts'

interface Reply {
  success: boolean
  session_id: string
  messages: Message[]
  options: AiGameChoice[]
  finished: boolean
}

/**
 * `call` only casts the answer to `Reply`: a refusal has a `status` instead of most of these
 * fields, so a test has to check before it reads on. `balance` and `affinity` read the store
 * directly and not what a reply claims.
 */
function table(balance = 100, environment = {}) {
  const world = testService(environment)
  const login = world.logIn(balance)
  world.store.use(agents).save(login.account, { id: 'lin', name: '小林' }, 0)
  const browser = world.browser(login)
  const call = async (path: string, body?: object, init?: RequestInit) =>
    (await browser(`/api/games-text/${path}`, body, init)) as unknown as Reply
  return {
    ...world,
    login,
    call,
    start: (game: string, options = {}) => call('start', { agent_id: 'lin', game, ...options }),
    move: ({ session_id }: Reply, move: object, init?: RequestInit) =>
      call('action', { session_id, ...move }, init),
    balance: () => world.store.use(credits).balance(login.account),
    affinity: () => world.store.use(bonds).of(login.account, 'lin').affinity,
  }
}

/**
 * The opening message shows only the scenario, so the truth is looked up in the seeds by it. That
 * works for written puzzles, not for one that the model invents.
 */
const truthOf = ({ messages }: Reply) =>
  soups.find(({ scenario }) => scenario === messages[0]?.scenario)?.truth ?? ''

/**
 * A reply whose last message offers options gets the first of them; any other is taken for the
 * starting form, which is sent in with no points spent.
 */
function lifeMove({ messages }: Reply) {
  const ways = messages.at(-1)?.node_options as { label: string }[] | undefined
  return ways ? { action: 'node', text: ways[0]?.label } : { action: 'finalize' }
}

test.each<[string, object, (reply: Reply) => object]>([
  ['turtle', {}, () => ({ text: '和天气有关吗' })],
  ['twenty', {}, () => ({ text: '它会飞吗' })],
  [
    'twenty',
    { mode: 'ai_guess' },
    ({ options }) => (options[0]?.id === 'secret' ? { text: '河马' } : { action: 'no' }),
  ],
  ['story', { seed: 'cat' }, () => ({ text: '他打开纸条，上面只画着一扇蓝色的门。' })],
  ['adventure', {}, () => ({ action: 'bold' })],
  ['adventure', { world: 'flat' }, () => ({ text: '到处找找' })],
  ['lifesim', { mode: 'together', world: 'ancient' }, lifeMove],
])('%s %o is played to its end without a model, and the books add up', async (game, options, next) => {
  const { start, move, balance, affinity, call } = table()
  let reply = await start(game, options)
  let moves = 0
  for (; !reply.finished; moves++) {
    expect(reply.success).toBe(true)
    // Makes a game that never ends fail here instead of looping on.
    expect(moves).toBeLessThan(22)
    // Affinity may grow only with the result, so it must still be 0 before every move.
    expect(affinity()).toBe(0)
    reply = await move(reply, next(reply))
  }
  const result = reply.messages.at(-1)
  // `together` costs 8 to open and the others 2, plus 1 for each move. The balance below must
  // agree with this and with the points on the card, so a charge or a payment that isn't reported
  // would show.
  const spent = (game === 'lifesim' ? 8 : 2) + moves
  expect(result).toMatchObject({ type: 'result', game, spent })
  expect(Number(result?.points) > 0).toBe(result?.won)
  expect(balance()).toBe(100 - spent + Number(result?.points))
  // The session is over, so one more move is refused; the checks after it show that it left
  // neither a second result nor more affinity.
  expect(await move(reply, next(reply))).toMatchObject({ status: 409 })
  expect(affinity()).toBe(1)
  expect(await call('pending')).toMatchObject({ sessions: [] })
  expect(await call('stats')).toMatchObject({
    stats: { total: { played: 1 }, by_agent: [{ agent_id: 'lin' }] },
  })
})

test('every written puzzle is solved by its truth, pays only once, and five wins open hell', async () => {
  const { start, move, balance } = table()
  // Giving the truth as the very first move wins for 2 + 1 = 3 credits, so a new puzzle nets 10 -
  // 3 = 7.
  const solve = async (difficulty: string) => {
    const game = await start('turtle', { difficulty })
    expect(JSON.stringify(game)).not.toContain(truthOf(game))
    return (await move(game, { text: truthOf(game) })).messages.at(-1)
  }
  expect(await start('lifesim', { difficulty: 'hell' })).toMatchObject({ success: false })
  for (const { difficulty } of soups)
    expect(await solve(difficulty)).toMatchObject({ won: true, points: 10, dex: { new: true } })
  // A puzzle already revealed still counts as won but pays back no more than was spent: min(10, 3)
  // = 3, which leaves the balance where it was.
  const before = balance()
  expect(await solve('easy')).toMatchObject({ won: true, dex: { total: 6, new: false } })
  expect(balance()).toBe(before)
  expect(await start('lifesim', { difficulty: 'hell' })).toMatchObject({ success: true })
})

test('a reset does not make a known puzzle pay again', async () => {
  const { start, move, balance, browser, login, store } = table()
  const solve = async () => {
    const game = await start('turtle')
    return move(game, { text: truthOf(game) })
  }
  // Plays as many games as there are easy puzzles, so that none of them is new after the reset.
  for (const { difficulty } of soups) if (difficulty === 'easy') await solve()
  expect(await browser(login)('/api/user/reset', undefined, { method: 'DELETE' })).toMatchObject({ ok: true })
  // The character is saved again so that the next game has somebody to play with.
  store.use(agents).save(login.account, { id: 'lin', name: '小林' }, 0)
  const before = balance()
  expect(await solve()).toMatchObject({ finished: true })
  expect(balance()).toBe(before)
})

test('a resumed game tells the options it was started with', async () => {
  const { start, call } = table()
  const { session_id } = await start('story', { seed: 'cat' })
  expect(await call('continue', { session_id })).toMatchObject({ chosen: { seed: 'cat' } })
})

test.each(categories)('the character guesses a $id from honest answers', async ({ id, things, traits }) => {
  // A game is played for every thing in the category, which takes more credits than the usual 100.
  const { start, move } = table(500)
  for (const thing of things) {
    let reply = await move(await start('twenty', { mode: 'ai_guess', category: id }), { text: thing })
    while (!reply.finished) {
      // The question's text leads back to its trait, whose list gives the honest answer. A
      // question that belongs to no trait is answered with no.
      const asked = traits.find(({ question }) => question === reply.messages.at(-1)?.text)
      reply = await move(reply, { action: asked?.of.includes(thing) ? 'yes' : 'no' })
      expect(reply.success).toBe(true)
    }
    // The roles are reversed in this mode: when the character finds the thing, the user has lost.
    expect(reply.messages.at(-1)).toMatchObject({ won: false, reason: 'solved' })
  }
})

test('a repeated move is played once; a refused one and one without credits cost nothing', async () => {
  // Opening this life costs 3, which leaves 1 credit: exactly one move that counts.
  const { start, move, balance } = table(4)
  const life = await start('lifesim')
  // Too many points, a negative share and a talent that isn't on offer. The second adds up to 15 -
  // 5 = 10, which the check of the total in `applyForm` would let through, so negative values have
  // to be refused on their own.
  for (const cheat of [
    { alloc: { luck: 11 } },
    { alloc: { luck: 15, wealth: -5 } },
    { talent_ids: ['wings'] },
  ])
    expect(await move(life, { action: 'finalize', ...cheat })).toMatchObject({ status: 400 })
  expect(balance()).toBe(1)

  const send = () =>
    move(life, { action: 'finalize', alloc: { luck: 10 } }, { headers: { 'Idempotency-Key': 'move-1' } })
  // The same key sent twice must bring the same answer and a single charge. The last credit is
  // then gone, and the next move is refused for lack of credits without the balance going below 0.
  const first = await send()
  expect(await send()).toEqual(first)
  expect(await move(life, lifeMove(first))).toMatchObject({ success: false, need_credits: true })
  expect(balance()).toBe(0)
})

test('a move for a scene that another device has left is refused and free', async () => {
  const { start, move, balance } = table()
  const opening = await start('adventure')
  // `spent` tells which scene the player was looking at. The opening stands at 2 and the first
  // move raises it to 3, so a second move that still says 2 is out of date, while one that says 3
  // goes through. Only two moves are charged: 100 - 2 - 2 = 96.
  expect(await move(opening, { action: 'steady', spent: 2 })).toMatchObject({ success: true, spent: 3 })
  expect(await move(opening, { action: 'bold', spent: 2 })).toMatchObject({ status: 409 })
  expect(await move(opening, { action: 'bold', spent: 3 })).toMatchObject({ success: true, spent: 4 })
  expect(balance()).toBe(96)
})

test('a day of winning ends at its limit, in words; the next day pays in full', async () => {
  const { start, move, service, store, login } = table()
  const solve = async () => {
    const game = await start('turtle')
    return (await move(game, { text: truthOf(game) })).messages.at(-1)
  }
  const today = new Date(2026, 2, 7, 9).getTime()
  // The clock stands still at nine in the morning, so adding one day lands safely in the next one
  // and not at the edge of this one.
  service.now = () => today
  const won = { category: 'game', note: '文字冒险 获胜' } as const
  // The note has to name a game, because the daily sum counts only entries of this category whose
  // notes belong to the games.
  store.use(credits).give(login.account, 48, won, today)
  // Of the 50 credits 2 are left, and 3 more for what this game has cost
  expect(await solve()).toMatchObject({ points: 5, hook: expect.stringContaining('应得 10，实得 5') })
  service.now = () => today + DAY_MS
  expect(await solve()).toMatchObject({ points: 10, hook: expect.not.stringContaining('上限') })
})

// The session id is known to the player, so the secret must not follow from it alone. If it did,
// all 12 guesses would be right; a few may be right by chance, so a single wrong one is enough.
test("what the player is told of a game doesn't give away its secret", async () => {
  const { start, move } = table()
  const { things } = entryOf(categories, 'animal')
  const foreseen = async () => {
    const game = await start('twenty')
    const { messages } = await move(game, { action: 'giveup' })
    return messages.at(-1)?.text === pick(things, seededRandom(game.session_id))
  }
  expect(await Promise.all(Array.from({ length: 12 }, foreseen))).toContain(false)
})

test('a game survives a restart, and only its owner can continue it', async () => {
  const { start, move, service, settings, login, browser, logIn } = table()
  const game = await start('turtle')
  const clue = await move(game, { action: 'clue' })
  const body = { session_id: game.session_id }
  // Another account gets the same answer as for a game that doesn't exist.
  expect(await browser(logIn())('/api/games-text/continue', body)).toMatchObject({ status: 404 })

  // A second store on the same folder stands in for the restart: whatever it knows has been read
  // from disk. The opening and the clue must both come back, with 2 + 1 = 3 credits spent.
  const store = new Store(settings.dataFolder)
  const response = await createApp({ ...service, store }).request(
    'http://127.0.0.1:8080/api/games-text/continue',
    {
      method: 'POST',
      headers: { ...login.headers, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    },
  )
  store.close()
  expect(await response.json()).toMatchObject({
    agent_id: 'lin',
    messages: [...game.messages, ...clue.messages],
    state: { asks_left: 19, verifies: 1 },
    spent: 3,
  })
})

test('a model judges free text; its nonsense is free, and of two moves at once one counts', async () => {
  const { peer, environment } = await testPeer()
  const { start, move, balance } = table(100, environment)
  peer.onMessage(/是晴天吗/, { content: '{"verdict":"no","solved":false,"remark":"再想想。"}' })
  // `maybe` is neither an id nor a label of a verdict, so the answer fails the schema. The move
  // ends in an error and only the 2 credits of the opening are gone.
  peer.onMessage(/./, { content: '{"verdict":"maybe"}' })
  const game = await start('turtle')
  expect(await move(game, { text: '有人说谎吗' })).toMatchObject({ status: 502 })
  expect(balance()).toBe(98)

  // Both moves start from the same state. One must succeed, with one question counted and one
  // credit taken, and the other must leave no trace.
  const both = await Promise.all([1, 2].map(() => move(game, { text: '是晴天吗' })))
  expect(both.filter(({ success }) => success)).toMatchObject([
    { messages: [{ role: 'user' }, { text: '不是。再想想。' }], state: { q_count: 1 } },
  ])
  expect(balance()).toBe(97)
})

/**
 * The attribute comes as a label and the aspect with a capital letter, both of which must be
 * understood. Of the four options, the repeated one and 顺其自然 are dropped, which leaves the two
 * that a chapter needs.
 */
const way = (label: string) => ({ label, attribute: '智力', aspect: 'Happy' })
const chapter = { event: '出生', text: '上学', options: ['读书', '顺其自然', '读书', '画画'].map(way) }

test.each<[string, object, object[], (object | string)[], string]>([
  ['twenty', {}, [{ text: '会飞吗' }], [{ thing: '猫' }, { verdict: '不是', remark: null }], '"不是。"'],
  [
    'twenty',
    { mode: 'ai_guess' },
    [{ text: '猫' }, { action: 'yes' }],
    [
      { question: '有毛吗？', guess: '无' },
      { question: '会叫吗？', guess: '猫' },
    ],
    '"finished":false',
  ],
  [
    'story',
    {},
    [{ text: '门开了' }, { text: '灯灭了' }, { action: 'finish' }],
    [
      '好的：```json\n{"text":"第一行\n第二行","fit":"3",}\n```',
      { text: '风停了', fit: 3, cut: null },
      { title: '夜', tail: '完', intro: '一夜的事' },
    ],
    '"grade":33,"story_title":"夜","intro":["一夜的事"]',
  ],
  [
    'adventure',
    {},
    [{ text: '慢慢走' }],
    [{ kind: 'Steady' }, { text: '到了桥头', steady: '过桥', bold: '跳', detour: '绕' }],
    '稳稳地走了一段',
  ],
  [
    'lifesim',
    {},
    [{ action: 'finalize' }],
    [chapter],
    '[{"label":"读书","hint":"看智力 · 关乎快乐"},{"label":"画画"',
  ],
])('%s %j takes a sloppy model at its first answer', async (name, options, moves, answers, shown) => {
  const { peer, environment } = await testPeer()
  // Strings are sent as they are, so that a row can hold broken JSON: a code fence, a raw line
  // break, a number in quotes and a trailing comma. Objects are turned into proper JSON.
  const waiting = answers.map((answer) => (typeof answer === 'string' ? answer : JSON.stringify(answer)))
  // Each request uses up one answer. If a sloppy one were rejected and asked for again, the next
  // answer would arrive at the wrong place and the expected text would be missing.
  peer.onMessage(/./, () => ({ content: waiting.shift() ?? '' }))
  const { start, move } = table(100, environment)
  let reply = await start(name, options)
  for (const next of moves) reply = await move(reply, next)
  expect(JSON.stringify(reply)).toContain(shown)
})

test('a life goes on from the scene that the model wrote', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/./, { content: JSON.stringify(chapter) })
  const { start, move } = table(100, environment)
  const born = await move(await start('lifesim'), { action: 'finalize' })
  // The first move has no scene behind it yet; only this second one can carry the written scene
  // into a prompt.
  await move(born, lifeMove(born))
  expect(JSON.stringify(peer.getLastRequest()?.body)).toContain(`岁时的处境：${chapter.text}`)
})

test('once the written puzzles are known, the model invents one whose truth stays hidden and pays in full', async () => {
  const { peer, environment } = await testPeer()
  const soup = {
    title: '空碗',
    scenario: '他只点了一碗面。',
    truth: '他放下了。',
    clues: ['一'],
    suggest: ['是人吗'],
  }
  peer.onMessage(/原创一道/, { content: JSON.stringify(soup) })
  // Matches only a prompt that contains the invented truth, so the judge must have been told what
  // the player isn't.
  peer.onMessage(/汤底（保密）：他放下了/, { content: '{"verdict":"yes","solved":true}' })
  const { start, move } = table(100, environment)
  // Giving up reveals a puzzle too, so this uses up the easy ones without winning any.
  for (const { difficulty } of soups)
    if (difficulty === 'easy') await move(await start('turtle'), { action: 'giveup' })

  const game = await start('turtle')
  expect(game.messages[0]).toMatchObject({ scenario: soup.scenario, suggest: soup.suggest })
  expect(JSON.stringify(game)).not.toContain(soup.truth)
  expect((await move(game, { text: '他想开了' })).messages.at(-1)).toMatchObject({
    won: true,
    points: 10,
    text: soup.truth,
  })
})

test.each<[string, (reply: Reply) => object, RegExp, object, object]>([
  [
    'adventure',
    () => ({ action: 'bold' }),
    /结局已定/,
    { text: '天亮了', title: '钟声' },
    { text: '天亮了', end_title: '钟声' },
  ],
  ['lifesim', lifeMove, /墓志铭/, { epitaph: '来过' }, { epitaph: '来过' }],
])(
  'the model writes the ending of %s; when it fails, the last move is free and can be played again',
  async (name, next, prompt, ending, card) => {
    const { peer, environment } = await testPeer()
    // The handler reads this variable at every request, so changing it later makes the same prompt
    // succeed.
    let content = '不想写'
    peer.onMessage(prompt, () => ({ content }))
    // One answer serves both games: it has the fields of a chapter and those of an adventure
    // scene.
    peer.onMessage(/./, { content: JSON.stringify({ ...chapter, steady: '走', bold: '跳', detour: '绕' }) })
    const { start, move, balance, affinity } = table(100, environment)
    let last = await start(name)
    let before = balance()
    // Plays on until a move fails, which must be the one that asks for the ending. `last` is then
    // the last reply that succeeded and `before` the balance after it, so the next line can show
    // that the failure cost nothing and brought no affinity.
    for (let reply = last; reply.success; reply = await move(last, next(last))) {
      expect(reply.finished).toBe(false)
      last = reply
      before = balance()
    }
    expect([balance(), affinity()]).toEqual([before, 0])

    content = JSON.stringify(ending)
    // Sends the very move that failed, now with a usable ending, and the game must finish from
    // where it stood.
    expect((await move(last, next(last))).messages.at(-1)).toMatchObject({ type: 'result', ...card })
  },
)
