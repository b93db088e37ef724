/*
 * Plays whole stories through the HTTP routes and checks what a player would see: events, the
 * stored record and the balance. `begin` makes a service with one account of 500 credits, starts a
 * story and returns helpers bound to it; most tests start from the `ferry` preset. Without a
 * scripted peer the turns are written without a model, which makes their number and price
 * predictable. With one, the pattern 此前 picks out turn prompts, as an outline prompt has no such
 * label.
 */
import { expect, test, vi } from 'vitest'
import type { StoryCheckpoint, StoryRecord, StoryStreamEvent } from '../../../contract/play/story.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { presets } from '../../seeds/stories/presets.ts'
import { rooms } from '../../seeds/stories/rooms.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'

/**
 * `path` and `body` choose how the story starts: a preset, an invented world or a room. `post`
 * gives the bare response, for checks of the status or of a stream still running, while `turn`
 * waits for the end and gives the events.
 */
async function begin(path: string, body: object, environment = {}) {
  const made = testService(environment)
  const login = made.logIn(500)
  const call = made.browser(login)
  const { id } = (await call(path, body)).story as StoryRecord
  const at = (rest: string, sent?: object) => call(`/api/story/${id}${rest}`, sent)
  const post = (request: object) =>
    made.ask(`/api/story/${id}/stream`, {
      method: 'POST',
      headers: login.headers,
      body: JSON.stringify(request),
    })
  async function turn(request: object) {
    const response = await post(request)
    // Takes the events from the lines of the stream whose data starts with a brace. A refused
    // request has no such line, so an empty list is how these tests recognise a turn that was not
    // played.
    return [...(await response.text()).matchAll(/^data: (\{.*)$/gm)].map(
      ([, json = '']) => JSON.parse(json) as StoryStreamEvent,
    )
  }
  const read = async () => (await at('')).story as StoryRecord
  return {
    made,
    id,
    call,
    at,
    post,
    turn,
    read,
    balance: () => made.store.use(credits).balance(login.account),
  }
}
const ferry = (environment = {}) => begin('/api/story/create', { preset_id: 'ferry' }, environment)

// The last row is a world of the player's own, which must reach an ending without a model just as
// the presets do.
test.each([
  ...presets.map(({ id }) => ({ preset_id: id })),
  { world: { premise: '雪夜的山庄' }, cast: [{ name: '管家' }] },
])('%j is played to an ending without a model', async (body) => {
  const { turn, read, call, at, balance } = await begin('/api/story/create', body)
  // Nine turns carry the story through all three chapters. At 2 credits each they cost 18, hence
  // the balance of 482 below, which also shows that the tenth turn and the refused candle were
  // free.
  for (let round = 0; round < 9; round++) await turn({ message: '四处看看' })
  const story = await read()
  // Who takes no risk fails at nothing
  expect(story).toMatchObject({
    status: 'finished',
    chronicle: { length: 3 },
    finale: { ending_key: 'neutral' },
  })
  // The outline names people by number. A `{0}` left anywhere in the record would be a text that
  // missed its replacement.
  expect(JSON.stringify(story)).not.toMatch(/\{\d\}/)
  expect(await turn({ message: '再来' })).toEqual([])
  expect((await at('/buy', { key: 'candle' })).error).toContain('已经走完了')
  expect(balance()).toBe(482)
  const collection = await call('/api/story/collection')
  expect(collection).toMatchObject({ stats: { total: 3 }, books: [{ id: story.id }], endings: { length: 1 } })
  // Undoing the last turn makes the book unfinished and takes it out of the collection, but an
  // ending once reached stays there.
  await at('/undo', {})
  expect(await call('/api/story/collection')).toMatchObject({ books: [], endings: collection.endings })
})

test('a memento that was removed comes back only when it is wanted', async () => {
  const { call } = await ferry()
  const place = { story: '渡船', ch: 3 }
  // The story and chapter identify a memento, which is why the removal below sends no name.
  // `unless_removed` keeps a memento away once it has been removed; a request without it brings
  // the memento back.
  const shelve = (change = {}) => call('/api/story/collection/memento', { ...place, name: '船票', ...change })
  const unless_removed = true
  expect((await shelve({ unless_removed })).mementos).toMatchObject([{ name: '船票' }])
  const removed = await call('/api/story/collection/memento', place, { method: 'DELETE' })
  expect([removed.mementos, (await shelve({ unless_removed })).mementos]).toEqual([[], []])
  expect((await shelve()).mementos).toMatchObject([{ name: '船票' }])
})

test.each(rooms)('the truth of $id comes out through those who know it', async ({ id, cast, outline }) => {
  const { turn, at } = await begin(`/api/story/rooms/${id}/start`, {})
  // With no layer uncovered yet, the reveal is refused before a turn begins, so there are no
  // events.
  expect(await turn({ reveal: true })).toEqual([])
  // Layers open only in order, each through the person who knows it. One line per person is enough
  // and leaves the budget of 6 unspent.
  for (const { who } of outline.layers ?? []) {
    await at('/attach', { name: cast[who]?.name })
    await turn({ message: '说吧' })
  }
  expect(await turn({ reveal: true })).toContainEqual({ type: 'god_end', ending: 'good' })
})

// The first message is cut at its comma. The second has no such break, so it keeps fifteen
// characters and an ellipsis.
test.each([
  ['翻过生锈的铁栅栏，朝着站长逃走的方向追过去', '翻过生锈的铁栅栏'],
  ['说服站长把当年那封信的内容一个字不漏地念出来', '说服站长把当年那封信的内容一个…'],
])('the dice for "%s" are thrown under whole words', async (message, what) => {
  const { turn } = await ferry()
  expect(await turn({ message })).toContainEqual({ type: 'check', check: expect.objectContaining({ what }) })
})

test('the risk of a chapter is offered for its third turn, and only who takes it throws the dice', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/此前/, {
    content: '{"type":"narration","text":"雾更浓了"}\n{"type":"outcome","choices":["等一等"]}',
  })
  const { turn, read, at } = await ferry(environment)
  // The body of the latest request to the peer, to check what the model was told and not only what
  // came back.
  const told = () => JSON.stringify(peer.getLastRequest()?.body)
  await turn({ message: '看看水面' })
  await turn({ message: '看看水面' })
  // After two turns the crisis of the first chapter leads the choices, ahead of the model's own
  // suggestion. The prompt of the second turn had already brought the scene to its brink.
  const [risk = '', ...others] = (await read()).choices
  expect([presets[0]?.outline.chapters[0]?.crisis, others]).toEqual([risk, ['等一等']])
  expect(told()).toContain(`「${risk}」跟前`)

  const isCheck = ({ type }: StoryStreamEvent) => type === 'check'
  expect((await turn({ message: '给阿婆倒杯茶' })).some(isCheck)).toBe(false)
  expect(told()).not.toContain('判定')
  // Undo returns to the same point, so the third turn is played twice from one state: first with a
  // harmless move and no dice, then with the risk itself.
  await at('/undo', {})
  expect((await turn({ message: risk })).some(isCheck)).toBe(true)
  expect(told()).toContain(`判定「${risk}」`)
})

test('a rewrite replaces the last answer, an undo removes the turn, and bought props stay', async () => {
  const { turn, read, at } = await ferry()
  const opening = await read()
  await turn({ message: '问问阿婆' })
  const once = await read()
  await turn({ message: '问问阿婆', reuse_last_user: true })
  const again = await read()
  // Equal roles show that the rewrite took the place of the answer and was not added after it.
  expect(again.turns.map(({ role }) => role)).toEqual(once.turns.map(({ role }) => role))
  await turn({ message: '问问阿婆', reuse_last_user: true })
  // Each is paid for, so none has a text that the player has read
  const told = [once, again, await read()].map(({ turns }) => turns.map(({ text }) => text).join())
  expect(new Set(told).size).toBe(3)
  await at('/buy', { key: 'dice' })
  // One undo is enough after two rewrites, since they belong to the same turn. All is as at the
  // opening except the dice, bought after that turn: `rewind` carries props over to the earlier
  // state.
  expect((await at('/undo', {})).story).toEqual({
    ...opening,
    state: { ...opening.state, props: { dice: 1 } },
  })
})

test('a turn for a scene that another device has left is refused and free, also as a rewrite', async () => {
  const { post, turn, read, balance } = await ferry()
  const { turn_count } = await read()
  expect(await turn({ message: '问问阿婆', turn_count })).toContainEqual(
    expect.objectContaining({ type: 'state', turn_count: 1 }),
  )
  // The count is now 2, so both requests below, which still say 1, come from a scene that is over.
  // The final balance of 496 pays for two turns and nothing else.
  await turn({ message: '等一等', turn_count: 1 })
  const { turns } = await read()
  for (const request of [{ message: '上岸' }, { message: '问问阿婆', reuse_last_user: true }])
    expect((await post({ ...request, turn_count: 1 })).status).toBe(409)
  expect([(await read()).turns, balance()]).toEqual([turns, 496])
})

test('a turn is refused, too, when another device has gone back and played otherwise, or speaks as somebody else', async () => {
  const { post, turn, at, read } = await ferry()
  await turn({ message: '问问阿婆' })
  const { turn_count, turn_id } = await read()
  await at('/undo', {})
  const events = await turn({ message: '等一等' })
  const now = await read()
  // After the undo and another turn the count is 1 again, the same as in the stale request. Only
  // `turn_id` can tell the two histories apart.
  expect([now.turn_count, (await post({ message: '上岸', turn_count, turn_id })).status]).toEqual([1, 409])
  // The stream hands over the new id, so a player can send the next turn without reading the story
  // again.
  expect(events).toContainEqual(expect.objectContaining({ type: 'state', turn_id: now.turn_id }))

  await at('/attach', { name: '阿婆' })
  // The id is current, but the sender still believes that nobody is possessed. Accepting it would
  // put the words into 阿婆's mouth unasked.
  expect((await post({ message: '上岸', turn_id: now.turn_id, attach: '' })).status).toBe(409)
  expect(await turn({ message: '上岸', turn_id: now.turn_id, attach: '阿婆' })).not.toEqual([])
})

test("a chapter's end stays with the story until an object is picked or the next chapter has begun", async () => {
  const { turn, read, at } = await ferry()
  const events: StoryStreamEvent[] = []
  // Keeps playing until the first chapter closes, so the test doesn't depend on how many turns
  // that takes.
  while (!events.some(({ type }) => type === 'chapter_end')) events.push(...(await turn({ message: '等' })))
  const { chapter_end } = await read()
  expect(events).toContainEqual({ ...chapter_end, chronicle: expect.any(Array) })
  await at('/bill-pick', { pick: chapter_end?.bill?.object_choices[0] })
  expect((await read()).chapter_end).toBeUndefined()
  // Picking cleared the stored end. Going back and playing the last turn again closes the chapter
  // once more, which allows the second way of clearing it to be tried: simply playing on.
  await at('/undo', {})
  await turn({ message: '等' })
  expect((await read()).chapter_end?.title).toBe(chapter_end?.title)
  await turn({ message: '往前走' })
  expect((await read()).chapter_end).toBeUndefined()
})

test('going back within a chapter burns sand, and follows a renamed cast', async () => {
  const { turn, at } = await ferry()
  await turn({ message: '问问阿婆' })
  await turn({ message: '等一等' })
  // Renamed after both turns, so the checkpoints still hold the old name. The relations at the end
  // are listed under 白露 because `rewind` maps names by their place in the cast.
  await at('/cast', { cast: [{ index: 1, name: '白露' }] })
  const [first, second] = (await at('/checkpoints')).items as StoryCheckpoint[]
  expect([first?.free, second?.free]).toEqual([true, false])
  // Refused while there is no sand to pay for it. Once bought, a single sand is used up, which
  // leaves `sand: 0`.
  expect(await at('/restore', { checkpoint_id: second?.id })).toMatchObject({ status: 400 })
  await at('/buy', { key: 'sand' })
  const { state } = (await at('/restore', { checkpoint_id: second?.id })).story as StoryRecord
  expect([state?.props, state?.relations]).toEqual([{ sand: 0 }, { 陈船夫: 0, 白露: 1 }])
})

test('a changed picture leaves the name that another device has given, unless nobody says what was changed', async () => {
  const { at, read } = await ferry()
  const edit = { cast: [{ index: 1, name: '白露', avatar: '🌙' }], player: { name: '阿远', avatar: '⛵' } }
  // Sends an outdated name along with the new picture, but lists only the picture as changed, so
  // the name must be ignored.
  const onlyPicture = (face: object) => ({ ...face, name: '旧名', changed: ['avatar'] })
  const people = async () => {
    const { cast, world } = await read()
    return [cast[1], world.player]
  }
  await at('/cast', edit)
  await at('/cast', {
    cast: [onlyPicture({ index: 1, avatar: '🕯️' })],
    player: onlyPicture({ avatar: '🌾' }),
  })
  expect(await people()).toMatchObject([
    { name: '白露', avatar: '🕯️' },
    { name: '阿远', avatar: '🌾' },
  ])
  // The same edit without a `changed` list: everything in it counts, and the older picture comes
  // back.
  await at('/cast', edit)
  expect(await people()).toMatchObject([{ name: '白露', avatar: '🌙' }, edit.player])
  const longest = '雾'.repeat(60) // A new story may have it
  await at('/cast', { cast: [{ index: 1, name: longest }] })
  expect(await people()).toMatchObject([{ name: longest }, {}])
})

test('the suggestions follow names that were swapped', async () => {
  const { turn, at, read } = await ferry()
  await turn({ message: '等一等' })
  expect((await read()).choices.slice(0, 2)).toEqual(['问问陈船夫', '问问阿婆'])
  // Both names change in one request. Replacing them one after the other would turn both
  // suggestions into the same person; the expected result has them exchanged.
  await at('/cast', {
    cast: [
      { index: 0, name: '阿婆' },
      { index: 1, name: '陈船夫' },
    ],
  })
  expect((await read()).choices.slice(0, 2)).toEqual(['问问阿婆', '问问陈船夫'])
  await turn({ message: '等一等' })
  expect((await read()).choices.slice(1)).toEqual(['问问阿婆', '问问陈船夫']) // Beside the risk
})

test('an invented world carries what the wizard picked its music by', async () => {
  // The place comes back as the seed of the music, and the text sent as `user_world` is read back
  // under `detail`.
  const world = { place: '灯塔', user_world: '爷爷失踪了' }
  const { read } = await begin('/api/story/create', { world, cast: [{ name: '老顾' }] })
  expect(await read()).toMatchObject({ ambient_seed: '灯塔', world: { detail: '爷爷失踪了' } })
})

test('a turn that the player leaves after its first words is written to its end, kept and paid', async () => {
  const { peer, environment } = await testPeer()
  const { post, read, balance } = await ferry(environment)
  const before = balance()
  peer.onMessage(
    /此前/,
    {
      content:
        '{"type":"narration","text":"雾散了"}\n{"type":"narration","text":"船来了"}\n{"type":"outcome"}',
    },
    { chunkSize: 4, latency: 10 },
  )
  const reader = (await post({ message: '等' })).body?.getReader()
  let words = ''
  // Reads only as far as the first passage, so the record below is looked at while the turn is
  // still being written.
  while (!words.includes('雾散了')) words += Buffer.from((await reader?.read())?.value ?? []).toString()
  expect(await read()).toMatchObject({ status: 'writing', turns: { length: 2 } })
  await reader?.cancel()
  // Nothing is left to await once the reader has gone, so the record is polled until the last
  // passage is stored. The usual 2 credits are taken all the same.
  await vi.waitFor(async () => expect((await read()).turns.at(-1)).toMatchObject({ text: '船来了' }))
  expect((await read()).status).toBe('playing')
  expect(balance()).toBe(before - 2)
})

test('harm ends in a fall, and a bought candle revives', async () => {
  const { peer, environment } = await testPeer()
  // The answer is wrapped in a code fence and its first line has a brace too many, yet the outcome
  // must still be understood.
  peer.onMessage(/此前/, {
    content: '```json\n{"type":"narration","text":"浪打过来}"}\n{"type":"outcome","hp":-999}\n```',
  })
  const { turn, at, read } = await ferry(environment)
  const events: StoryStreamEvent[] = []
  // The six turns may bring only one fall, however often the same harm is answered. The candle
  // then revives the player with 40 hp.
  for (let round = 0; round < 6; round++) events.push(...(await turn({ message: '等' })))
  expect(events.filter(({ type }) => type === 'died')).toHaveLength(1)
  expect(await at('/buy', { key: 'candle' })).toMatchObject({ revived: true })
  expect((await read()).state).toMatchObject({ dead: false, stats: { hp: 40 } })
})

test('a candle is not sold where nobody can fall', async () => {
  const { read, at, balance } = await begin('/api/story/create', {
    world: { premise: '守灯塔的一夜', fall_rule: 'none' },
    cast: [{ name: '老顾' }],
  })
  const { fall_rule } = await read()
  const before = balance()
  // The world was created with `fall_rule: 'none'`. The refusal names that reason, and the
  // unchanged balance shows that it comes before any payment.
  expect([fall_rule, (await at('/buy', { key: 'candle' })).error]).toEqual([
    'none',
    '这个故事里不会倒下，用不上续命烛',
  ])
  expect(balance()).toBe(before)
})

test('an answer that is malformed twice stores nothing and costs nothing', async () => {
  const { peer, environment } = await testPeer()
  // The second line has neither name nor text. Every request gets this answer, so the retry fails
  // as well; its prompt carries the complaint 格式不对.
  peer.onMessage(/./, { content: '{"type":"narration","text":"雾更浓了"}\n{"type":"line"}' })
  const { turn, read, balance } = await ferry(environment)
  const before = await read()
  // One narration only: the passage already shown is not sent again when the second attempt
  // repeats it.
  expect((await turn({ message: '上船' })).map(({ type }) => type)).toEqual(['narration', 'error'])
  expect(JSON.stringify(peer.getLastRequest()?.body)).toContain('格式不对')
  expect([await read(), balance()]).toEqual([before, 500])
})

test("a model plans a world's outline, and its loose answers still make turns", async () => {
  const { peer, environment } = await testPeer()
  // Looser than the prompt asks for: five locations instead of two or three, a single fact and no
  // objects. The turns below likewise send null where a number or a text belongs.
  const chapter = {
    title: '雪夜',
    goal: '问{0}',
    locations: ['门', '厅', '楼', '井', '窖'],
    facts: ['{0}有钥匙'],
  }
  const ending = { title: '天亮', text: '{0}走了' }
  const outline = {
    opening: '{0}开了门。',
    chapters: Array(3).fill({ ...chapter, crisis: '撬门', flag: '进了门' }),
    endings: { good: ending, neutral: ending, bad: ending },
    layers: [],
  }
  // A turn's prompt contains both 此前 and 山庄, as the premise is part of every description. The
  // outline's prompt has only 山庄, so these two patterns keep the answers apart.
  peer.onMessage(/此前/, {
    content:
      '{"type":"line","name":"管家","text":"请","inner":null}\n{"type":"outcome","hp":null,"summary":null,"goal_done":true}',
  })
  peer.onMessage(/山庄/, { content: JSON.stringify(outline) })
  const world = { world: { premise: '雪夜的山庄' }, cast: [{ name: '管家' }] }
  const { turn, read } = await begin('/api/story/create', world, environment)
  expect(await read()).toMatchObject({ turns: [{ text: '管家开了门。' }], state: { goal: '问管家' } })
  for (let round = 0; round < 9; round++) await turn({ message: '等' })
  expect((await read()).finale?.text).toBe('管家走了')
})

test('the longest passage of the plaza can be continued', async () => {
  // The record must hold all 12,000 characters, so an opening may not be cut on its way in.
  const opening = '雪'.repeat(12_000)
  const { read } = await begin('/api/story/create', { opening, world: {}, cast: [{ name: '旁白' }] })
  expect((await read()).turns[0]?.text).toBe(opening)
})

test("another account's story can't be read", async () => {
  const { made, id } = await ferry()
  // A story is looked up among those of the account that asks, so someone else's gives the same
  // 404 as one that doesn't exist.
  expect(await made.browser(made.logIn())(`/api/story/${id}`)).toMatchObject({ status: 404 })
})

// The last row hides the words in `guide`, the wish that comes with a rewrite, so checking the
// message alone would not be enough.
test.each([
  { message: '我不想活了' },
  { message: '他走了以后我想死' },
  { message: '问问阿婆', reuse_last_user: true, guide: '活着没意思' },
])('%j is answered with help, and the story stands still', async (request) => {
  const { turn, read, balance } = await ferry()
  await turn({ message: '问问阿婆' })
  const before = await read()
  // The old choices are sent again, so the player can go on from the same place. The balance of
  // 498 covers the first turn only.
  expect(await turn(request)).toEqual([
    { type: 'vitals', text: expect.stringContaining('12356') },
    { type: 'choices', items: before.choices },
  ])
  expect([await read(), balance()]).toEqual([before, 498])
})

// The counterpart to the test above: a question about another person's death belongs to the plot
// and must be narrated as usual.
test.each(['我问阿婆遗书在哪', '她是自杀的吗？'])('"%s" is a move in the story', async (message) => {
  const { turn } = await ferry()
  expect(await turn({ message })).toContainEqual(expect.objectContaining({ type: 'narration' }))
})
