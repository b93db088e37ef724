/*
 * Drives the composable of the story page against a faked service and checks what the player would
 * see and what was sent: turns, choices, input, toasts and request bodies. A test opens story `a`
 * through openStory and then swaps the service's answers midway, to play a lost connection,
 * another device or a turn that is finished late. The order of these steps matters: an answer has
 * to be in place before the call or the wait in which the page asks for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { globalFetchPatch } from '../shell/requests/fetchGuard.ts'
import { dataLines, fakeService, heldAnswer, offline, refused } from '../testing/fakeService.ts'
import { mountComposable } from '../testing/mountScreen.ts'
import { provideStoryPage } from './page/useStoryPage.ts'
import { stateOf } from './records.ts'

/**
 * What the story holds when it opens. Many tests cut these two off with `slice(2)` to look at the
 * new turns alone.
 */
const turns = [
  { role: 'user', text: '上船' },
  { role: 'narration', text: '旧的回答' },
]

beforeEach(() => localStorage.clear())

/**
 * `stream` answers the request of each turn. The story echoes the id it was asked for, so that
 * other stories can be opened as well, and `texts` reads the turns anew at each call.
 */
async function openStory(stream: () => unknown) {
  const service = fakeService({
    'GET /api/story/:id': ({ params }) => ({ story: { id: params.id, turns, state: { scene: '渡口' } } }),
    'POST /api/story/:id/stream': stream,
  })
  const mounted = await mountComposable(provideStoryPage)
  const page = mounted.state
  await page.loadStory('a')
  return { ...mounted, service, page, texts: () => page.state.story?.turns.map(({ text }) => text) }
}

/** An answer that is lost, like those of all later looks at the story. */
function cutOff(service: ReturnType<typeof fakeService>) {
  // Replaced before the current request fails, so that the page's next look at the story already
  // finds no connection.
  service.answer({ 'GET /api/story/:id': offline })
  offline()
}

const recorded = [
  { type: 'narration', text: 'ab。\n' },
  { type: 'line', name: '阿婆', text: '好' },
  { type: 'choices', items: ['甲'] },
  { type: 'vitals', text: '体力 -5', state: { stats: { hp: 95 } } },
  { type: 'choices', items: ['乙'] },
]

test('entries are revealed in order, and the last choices come when the turn settles', async () => {
  const { page, wait, texts } = await openStory(() => dataLines(recorded))
  await page.sendTurn('看')
  // After 1041 ms the turn is still busy and offers no choices. Another 405 ms settle it, and then
  // 乙 from the last entry stands there, not 甲 from the earlier one.
  await wait(26 + 26 + 250 + 380 + 359)
  expect(texts()?.slice(2)).toEqual(['看', 'ab。\n', '体力 -5'])
  expect(page.state).toMatchObject({ isBusy: true, costNote: '本轮 -2 分', story: { choices: [] } })
  await wait(1 + 44 + 360)
  expect(page.state).toMatchObject({
    isBusy: false,
    story: { choices: ['乙'], state: { stats: { hp: 95 } } },
  })
})

test('nothing of a running turn reaches the next story', async () => {
  const { page, wait, texts, service } = await openStory(() => dataLines(recorded))
  await page.sendTurn('看')
  // Leaves story `a` while its answer is still being revealed. The second half of the test leaves
  // earlier, before any answer has come.
  await page.loadStory('b')
  await wait(5000)
  expect([texts(), page.state.isBusy]).toEqual([['上船', '旧的回答'], false])
  const { answer, give } = heldAnswer()
  service.answer({ 'POST */stream': answer })
  // Not awaited, because the answer is held back until `give`, which comes after the change of
  // story.
  void page.sendTurn('看')
  await page.loadStory('a')
  give(dataLines(recorded))
  await wait(5000)
  expect([texts(), page.state.isBusy]).toEqual([['上船', '旧的回答'], false])
})

// Three kinds of failure: refused outright, cut off before the first entry, and an error entry
// within the stream. The old answer has to return after each.
test.each([
  ['积分不足', () => refused(403, { error: '积分不足' })],
  ['网络断了，这句先留着', () => dataLines([], { isCut: true })],
  ['出错了', () => dataLines([{ type: 'error' }])],
])('a rewrite that fails with "%s" says so and brings the old answer back', async (text, answer) => {
  const { page, wait, texts, toasts, service } = await openStory(answer)
  page.rewriteTurn('短一点')
  // The old answer leaves the page at once, before the service has replied.
  expect(texts()).toEqual(['上船'])
  await wait(100)
  // A rewrite repeats the last user line as its message, marks it as reused and carries the
  // player's wish in `guide`.
  expect(service.bodies('POST */stream')).toEqual([
    { message: '上船', reuse_last_user: true, director: false, turn_id: '', attach: '', guide: '短一点' },
  ])
  expect(JSON.stringify(toasts())).toContain(text)
  expect(texts()).toEqual(['上船', '旧的回答'])
})

test('a turn whose connection is lost appears once the service has written it to its end', async () => {
  const { page, wait, texts, service } = await openStory(() =>
    dataLines([{ type: 'narration', text: '雾' }], { isCut: true }),
  )
  await page.sendTurn('看')
  await wait(1000)
  expect(texts()).toEqual(['上船', '旧的回答', '看', '雾'])
  // The choice is picked while the page still waits for the lost turn. The last lines check that
  // it leaves nothing in the input and is still on offer.
  page.patchStory({ choices: ['走'] })
  page.pickChoice('走')
  // The service has one entry more than arrived before the cut. The page must take over its
  // version whole, without showing 看 and 雾 twice.
  const kept = ['看', '雾', '船来了'].map((text) => ({ role: text === '看' ? 'user' : 'narration', text }))
  service.answer({
    'GET /api/story/:id': { story: { id: 'a', turns: [...turns, ...kept], choices: ['走'] } },
  })
  await wait(4000)
  expect([texts()?.slice(2), page.state.story?.choices]).toEqual([['看', '雾', '船来了'], ['走']])
  expect(page.state.input).toBe('')
})

test('a rewrite whose connection is lost replaces the old answer once the service has written it', async () => {
  const { page, wait, texts, service } = await openStory(() =>
    dataLines([{ type: 'narration', text: '新' }], { isCut: true }),
  )
  page.rewriteTurn('')
  await wait(1000)
  // The cut piece 新 isn't kept in place of a whole answer: the old one stands again until the
  // service has the rewritten turn.
  expect(texts()).toEqual(['上船', '旧的回答'])
  const rewritten = [turns[0], { role: 'narration', text: '新的回答' }]
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: rewritten } } })
  await wait(4000)
  expect(texts()).toEqual(['上船', '新的回答'])
})

test('a turn that is still being written when its story is opened appears once it is whole', async () => {
  const { page, wait, texts, service } = await openStory(() => dataLines([]))
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, status: 'writing' } } })
  await page.loadStory('a')
  const written = [...turns, { role: 'narration', text: '船来了' }]
  // Only the service's answer changes here. The page has to find the third turn by its own
  // repeated looks, without another loadStory.
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: written, status: 'playing' } } })
  await wait(4000)
  expect(texts()?.at(-1)).toBe('船来了')
})

test('the end of a chapter that was written after its page was left still offers its objects', async () => {
  const { page, wait, service } = await openStory(() => dataLines([]))
  const chapter_end = { type: 'chapter_end', chapter: 2, title: '渡口', bill: { object_choices: ['旧票根'] } }
  const written = [...turns, { role: 'narration', text: '船来了' }]
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, status: 'writing' } } })
  await page.loadStory('a')
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: written, chapter_end } } })
  await wait(4000)
  // Chapter 2 in the service's record is expected as `ch` 1 on the page, and `picked` starts out
  // empty though the record doesn't have it.
  expect(page.state.chapterEnd).toMatchObject({ ch: 1, bill: { object_choices: ['旧票根'], picked: '' } })
  // Nothing was picked before leaving, so opening the story again must offer the chapter end once
  // more.
  page.backToList()
  await page.loadStory('a')
  expect(page.state.chapterEnd?.title).toBe('渡口')
})

test('the last page of a book is shown, and its memento kept, when the answer was lost', async () => {
  const { page, wait, service } = await openStory(offline)
  await page.sendTurn('上岸')
  const written = [...turns, { role: 'user', text: '上岸' }, { role: 'narration', text: '天亮了' }]
  const chronicle = [{ ch: 1, title: '渡口', text: '天亮了' }]
  const story = { id: 'a', title: '渡船', turns: written, chronicle, state: { finished: true } }
  service.answer({
    'GET /api/story/:id': { story },
    'GET */collection': { stats: {}, mementos: [] },
    'POST */memento': { mementos: [] },
  })
  await wait(4000)
  // No entry of the stream reached the page, so the finale and the memento can come only from the
  // story that was looked up later, with its `finished` state and its chronicle.
  expect(page.panels.finale).toBe(true)
  expect(service.bodies('POST */memento')).toMatchObject([{ story: '渡船', ch: 1 }])
})

test('the same line is a new turn once the one whose answer was lost has appeared', async () => {
  const { page, wait, texts, service } = await openStory(offline)
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  await page.sendTurn('继续')
  const kept = ['继续', '船来了'].map((text) => ({ role: 'narration', text }))
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: [...turns, ...kept], state: {} } } })
  await wait(5000)
  expect(texts()?.at(-1)).toBe('船来了')
  await page.sendTurn('继续')
  // Two different keys show that the second 继续 went out as a request of its own. Under the same
  // key, a service may take it for a repetition of the first and not play it.
  const keys = service.sent('POST */stream').map(({ headers }) => headers.get('Idempotency-Key'))
  expect(new Set(keys).size).toBe(2)
})

test('a turn that fails takes back the state and the notices it had shown', async () => {
  const { page, wait, texts } = await openStory(() =>
    dataLines([{ type: 'vitals', text: '体力 -5', state: { scene: '江心' } }, { type: 'error' }]),
  )
  await page.sendTurn('看')
  await wait(100)
  // The notice had already moved the scene to 江心; the error puts 渡口 back. The player's line leaves
  // the turns as well, since no narration had followed it.
  expect([page.state.story?.state?.scene, texts()]).toEqual(['渡口', ['上船', '旧的回答']])
})

// The second column is what remains visible after the failure: nothing when refused, the line
// alone when no answer came, and the line with the received text when the stream broke off.
test.each([
  ['refused', [], () => refused(403, { error: '积分不足' })],
  ['without an answer', ['看'], offline],
  ['broken off', ['看', '雾'], () => dataLines([{ type: 'narration', text: '雾' }, { type: 'error' }])],
])(
  'the line of a turn that was %s is back in the input, and stands once when it is sent again',
  async (_, shown, answer) => {
    const { page, wait, texts, service } = await openStory(answer)
    const offers = { choices: ['走'], pitches: ['渡江'] }
    service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, ...offers } } })
    await page.loadStory('a')
    page.state.input = '看'
    page.sendInput()
    page.state.input = '再等等' // Typed while the answer is awaited
    await wait(1000)
    // The returned line is put in front of what was typed meanwhile, on a line of its own, so
    // neither text is lost.
    expect([texts()?.slice(2), page.state.input]).toEqual([shown, '看\n再等等'])
    expect(page.state.story).toMatchObject(offers)
    page.state.input = ''
    // A choice or a pitch that fails goes back among the offers and not into the input, and
    // reopening the story must not bring it there either.
    page.pickChoice('走')
    await wait(1000)
    page.pickPitch('渡江')
    await wait(1000)
    expect(page.state).toMatchObject({ input: '', story: offers })
    await page.loadStory('a')
    expect(page.state).toMatchObject({ input: '', story: offers })

    // This attempt fails once more before the next one succeeds. The final turns must hold 看 a
    // single time, with no remains of the failed attempts before it.
    await page.sendTurn('看')
    await wait(1000)
    service.answer({ 'POST */stream': () => dataLines([{ type: 'narration', text: '船' }]) })
    await page.sendTurn('看')
    await wait(1000)
    expect(texts()?.slice(2)).toEqual(['看', '船'])
  },
)

test('a rewrite takes back the chapter that the old answer had ended', async () => {
  const { page, wait, texts } = await openStory(() => dataLines([{ type: 'narration', text: '新' }]))
  // Makes the old answer one that had ended chapter 1. Rewriting it therefore has to empty the
  // chronicle, too.
  page.patchStory({ chapter: 2, chronicle: [{ ch: 1, title: '渡口', text: '' }] })
  page.rewriteTurn('')
  await wait(1000)
  expect([page.state.story?.chronicle, texts()]).toEqual([[], ['上船', '新']])
})

test('a rewrite that is answered by a notice alone keeps the old answer, and the next line still leaves the input', async () => {
  const { page, wait, texts, service } = await openStory(() =>
    dataLines([{ type: 'vitals', text: '先停一停' }]),
  )
  page.rewriteTurn('算了')
  await wait(100)
  // A notice is no new answer, so it is added behind the old one instead of replacing it, and no
  // cost is noted.
  expect([texts(), page.state.costNote]).toEqual([['上船', '旧的回答', '先停一停'], ''])
  const written = [...turns, { role: 'user', text: '看' }, { role: 'narration', text: '船来了' }]
  service.answer({ 'POST */stream': offline, 'GET /api/story/:id': { story: { id: 'a', turns: written } } })
  // The page now holds an entry that the service's story lacks, the notice. It must still
  // recognise 看 in the story that is found later and take the line out of the input.
  await page.sendTurn('看')
  await wait(4000)
  expect([texts()?.at(-1), page.state.input]).toEqual(['船来了', ''])
})

test('a turn that broke off is played anew instead of rewritten, and its line is back in the input if that fails, too', async () => {
  const { page, wait, service } = await openStory(() =>
    dataLines([{ type: 'narration', text: '雾' }, { type: 'error' }]),
  )
  await page.sendTurn('看')
  await wait(1000)
  page.rewriteTurn('短一点')
  await wait(1000)
  // The service's story still ends with the old answer to 上船, so reusing its last user line would
  // answer the wrong one. The page sends 看 as a new message instead; index 1 is the request made
  // by the rewrite.
  expect(service.bodies('POST */stream')[1]).toMatchObject({ message: '看', reuse_last_user: false })
  expect(page.state.input).toBe('看')
})

test('the back key closes one thing at a time, and gives up at the list', async () => {
  const { page } = await openStory(() => dataLines([]))
  Object.assign(page.panels, { state: true, functions: true })
  page.closeOneLayer()
  expect(page.panels).toMatchObject({ state: true, functions: false })
  // The functions panel was closed first. These calls close the state panel, then the story, and
  // the last one answers false because the list has nothing left to close.
  expect([1, 2, 3].map(() => page.closeOneLayer())).toEqual([true, true, false])
})

// Runs once with the service's story unchanged and once with a line that another device has added
// meanwhile.
test.each([[[]], [[{ role: 'user', text: '另一台手机上的一句' }]]])(
  'going back after a turn that broke off takes back only that turn (%#)',
  async (others) => {
    const { page, wait, texts, service } = await openStory(() =>
      dataLines([{ type: 'narration', text: '雾' }, { type: 'error' }]),
    )
    await page.sendTurn('看')
    await wait(1000)
    expect(texts()).toEqual(['上船', '旧的回答', '看', '雾'])
    service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: [...turns, ...others] } } })
    await page.undoTurn()
    expect([texts(), page.state.input]).toEqual([[...turns, ...others].map(({ text }) => text), '看'])
    // The broken turn isn't in the service's story. An undo sent there would take back an earlier
    // turn, or the other device's line, so the page only shows the story anew.
    expect(service.sent('POST */undo')).toEqual([])
  },
)

test.each([
  ['played on', [...turns, { role: 'user', text: '下船' }, { role: 'narration', text: '天亮了' }]],
  ['gone back', [{ role: 'narration', text: '天亮了' }]],
  [
    'gone back and played otherwise',
    [
      { role: 'user', text: '下船' },
      { role: 'narration', text: '天亮了' },
    ],
  ],
])('when another device has %s, the story is shown before a turn can be taken back', async (_, others) => {
  const { page, texts, service } = await openStory(() => dataLines([]))
  service.answer({
    'GET /api/story/:id': { story: { id: 'a', turns: others, turn_id: 'other' } },
    'POST */undo': { story: { id: 'a', turns } },
  })
  // The service's story differs from the one on the page, so the first step back just shows it and
  // sends nothing. The second is made with that story in view and is carried out.
  await page.undoTurn()
  expect([texts()?.at(-1), service.sent('POST */undo')]).toEqual(['天亮了', []])
  await page.undoTurn()
  expect(texts()).toEqual(['上船', '旧的回答'])
})

test('a step back whose answers were all lost takes back no second turn, however late', async () => {
  const { page, texts, service } = await openStory(() => dataLines([]))
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, turn_count: 2 } } })
  await page.loadStory('a')
  service.answer({ 'POST */undo': () => cutOff(service) })
  await page.undoTurn()
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: turns.slice(0, 1), turn_count: 1 } } })
  // The count has gone from 2 to 1, so the first step did work although its answer was lost. This
  // call shows the result and must not send a second undo.
  await page.undoTurn()
  expect([texts(), service.sent('POST */undo').length]).toEqual([['上船'], 1])
})

test('going back after a line that was answered by a notice alone takes back only that line', async () => {
  const { page, wait, texts, service } = await openStory(() =>
    dataLines([{ type: 'vitals', text: '先停一停' }]),
  )
  await page.sendTurn('看')
  await wait(1000)
  await page.undoTurn()
  // The service kept neither the line nor the notice, so both go from the page alone; an undo
  // there would hit the turn of 上船.
  expect([texts(), service.sent('POST */undo')]).toEqual([['上船', '旧的回答'], []])
})

test('each turn is sent for the scene that the one before it has led to', async () => {
  const { page, wait, service } = await openStory(() => dataLines([{ type: 'state', turn_count: 5 }]))
  for (const line of ['看', '听']) {
    await page.sendTurn(line)
    await wait(100)
  }
  page.rewriteTurn('')
  await wait(100)
  // The opened story has no count, so the first turn goes out without one. Its `state` entry then
  // sets 5, which the next line and the rewrite carry.
  expect(service.bodies('POST */stream').map(({ turn_count }) => turn_count)).toEqual([undefined, 5, 5])
})

test('a line for a scene that another device has left waits in the input, below the story as it is now', async () => {
  const { page, wait, texts, service } = await openStory(() => refused(409, { error: '看看现在到哪了' }))
  const playedOn = [...turns, { role: 'user', text: '下船' }, { role: 'narration', text: '天亮了' }]
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, choices: ['上岸'], turn_count: 1 } } })
  await page.loadStory('a')
  // The page still holds count 1 while the service has moved on to 2, so the line was meant for a
  // scene that is over. It must not be added to the newer turns but wait for the player to decide.
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: playedOn, turn_count: 2 } } })
  page.state.input = '问问阿婆'
  page.sendInput()
  page.patchStory({ state: stateOf({ dice_armed: true }) }) // The answer to an earlier tap
  await wait(100)
  expect(service.bodies('POST */stream')).toMatchObject([{ turn_count: 1 }])
  expect([texts(), page.state.input]).toEqual([playedOn.map(({ text }) => text), '问问阿婆'])

  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, choices: ['上岸'], turn_count: 1 } } })
  await page.loadStory('a')
  page.state.input = ''
  // Unlike a typed line, a refused choice isn't written into the input.
  page.pickChoice('上岸')
  await wait(100)
  expect(page.state.input).toBe('')
})

// The second column is what stays in the input once the turn 往前走 has appeared. The same line
// counts as that turn and goes, a different one stays, and of a line sent twice over one copy is
// left.
test.each([
  ['往前走', ''],
  ['回头看', '回头看'],
  ['往前走\n往前走', '往前走'],
])(
  'a turn that is still written when "%s" is sent appears all the same, and "%s" waits in the input',
  async (line, waiting) => {
    const { page, wait, texts, service } = await openStory(() => refused(409, { error: '这一轮还在写' }))
    service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, status: 'writing' } } })
    await page.sendTurn(line)
    await wait(100)
    expect([texts(), page.state.input]).toEqual([['上船', '旧的回答'], line])
    const written = [...turns, { role: 'user', text: '往前走' }, { role: 'narration', text: '船来了' }]
    service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: written, status: 'playing' } } })
    await wait(4000)
    expect([texts()?.at(-1), page.state.input]).toEqual(['船来了', waiting])
  },
)

test('the people of a story are saved whole, with what was changed; a name typed back after a lost answer is a change', async () => {
  const { page, service } = await openStory(() => dataLines([]))
  const cast = ['阿婆', '船夫'].map((name) => ({ name, avatar: '🫖', persona: '' }))
  const story = { id: 'a', turns, cast, world: { player: { name: '阿远', avatar: '⛵' } } }
  service.answer({ 'GET /api/story/:id': { story }, 'POST */cast': offline })
  await page.loadStory('a')
  page.joined.openCastEditor?.()
  const [row] = page.castEditor.edit.rows
  // Both saves lose their answer. The first marks just the name as changed. After that the page
  // can't know whether 王婆 was stored, so typing the old name back is sent with all fields marked;
  // compared with the opened story alone, 阿婆 would look unchanged and 王婆 might remain.
  for (const name of ['王婆', '阿婆']) {
    Object.assign(row ?? {}, { name })
    await page.castEditor.saveCastEdit()
  }
  const other = { index: 1, name: '船夫', avatar: '🫖' }
  const player = { name: '阿远', avatar: '⛵' }
  const all = ['name', 'avatar']
  expect(service.bodies('POST */cast')).toEqual([
    {
      cast: [
        { index: 0, name: '王婆', avatar: '🫖', changed: ['name'] },
        { ...other, changed: [] },
      ],
      player: { ...player, changed: [] },
    },
    {
      cast: [
        { index: 0, name: '阿婆', avatar: '🫖', changed: all },
        { ...other, changed: all },
      ],
      player: { ...player, changed: all },
    },
  ])
})

test('what was bought or taken back without an answer is shown as done', async () => {
  const { page, wait, texts, toasts, service } = await openStory(() => dataLines([]))
  const shop = { id: 'a', turns, state: { props: { candle: 1 } } }
  // Both requests take effect at the service and lose only their answers: the story is replaced
  // first, then the connection fails. The page has to learn the outcome from its next look.
  service.answer({
    'POST */buy': () => {
      service.answer({ 'GET /api/story/:id': { story: shop }, 'GET /api/user/credits': { credits: 488 } })
      offline()
    },
    'POST */undo': () => {
      service.answer({ 'GET /api/story/:id': { story: { ...shop, turns: [] } } })
      offline()
    },
  })
  await page.buyProp({ key: 'candle', name: '续命烛', mark: '', desc: '', price: 10 })
  await wait(100)
  // The purchase itself answered nothing, so the candle and the 488 credits can come only from
  // that look.
  expect([page.state.story?.state?.props, page.shop.credits]).toEqual([{ candle: 1 }, 488])
  expect(JSON.stringify(toasts())).toContain('买到「续命烛」')
  await page.undoTurn()
  expect([texts(), JSON.stringify(toasts()).includes('失败')]).toEqual([[], false])

  const bill = { object_choices: ['旧票根'], picking: false, picked: '' }
  page.state.chapterEnd = { ch: 1, title: '', reward: {}, bill } as unknown as typeof page.state.chapterEnd
  service.answer({
    'POST */bill-pick': () => {
      service.answer({ 'GET /api/story/:id': { story: { ...shop, state: { items: ['旧票根'] } } } })
      offline()
    },
  })
  // The pick counts as done because the object is found among the story's items afterwards.
  await page.pickBillObject('旧票根')
  expect(page.state.chapterEnd?.bill?.picked).toBe('旧票根')
})

test('a prop whose answers were all lost is not bought again, however late', async () => {
  const { page, service, toasts } = await openStory(() => dataLines([]))
  const dice = { key: 'dice', name: '幸运骰', mark: '', desc: '', price: 6 } as const
  service.answer({ 'POST */buy': () => cutOff(service) })
  // Both the purchase and the look after it fail, so the page can't tell yet whether the dice was
  // bought.
  await page.buyProp(dice)
  const after = { story: { id: 'a', turns, state: { props: { dice: 1 } } } }
  service.answer({ 'GET /api/story/:id': after, 'POST */buy': { state: { props: { dice: 2 } } } })
  // Looks at the story before buying, finds one dice there and says so instead of sending a second
  // purchase. Only the next tap, made with the dice in view, buys another.
  await page.buyProp(dice)
  expect([page.state.story?.state?.props, service.sent('POST */buy').length]).toEqual([{ dice: 1 }, 1])
  expect(JSON.stringify(toasts())).toContain('「幸运骰」已经买到了')
  await page.buyProp(dice) // Who sees that it is there wants another
  expect(page.state.story?.state?.props).toEqual({ dice: 2 })
})

test('a candle to keep is not bought, and burnt at once, when the player has fallen on another device', async () => {
  const { page, service } = await openStory(() => dataLines([]))
  const revived = { state: { dead: false }, revived: true }
  const fallen = { story: { id: 'a', turns, state: { dead: true } } }
  service.answer({ 'GET /api/story/:id': fallen, 'POST */buy': revived })
  const candle = { key: 'candle', name: '续命烛', mark: '', desc: '', price: 10 } as const
  // The page still takes the player for alive. A candle bought now would revive at once instead of
  // being kept, so the first tap only shows the fall; the second is made knowing of it and buys.
  await page.buyProp(candle)
  expect([page.state.story?.state?.dead, service.sent('POST */buy').length]).toEqual([true, 0])
  await page.buyProp(candle)
  expect([page.state.story?.state?.dead, service.sent('POST */buy').length]).toEqual([false, 1])
})

test.each([
  ['that failed', () => refused(403, { error: '积分不足' })],
  ['that was left', () => new Promise(() => {})],
])('the line of a turn %s stands in the input when its story is opened again', async (_, answer) => {
  const { page, wait, service, texts } = await openStory(answer)
  // Not awaited, because in the second case the answer never comes.
  void page.sendTurn('我写了很长的一句')
  await wait(100)
  page.backToList()
  await page.loadStory('b')
  // The unsent line belongs to story `a` and must not follow the player into another one.
  expect(page.state.input).toBe('')
  await page.loadStory('a')
  const others = [...turns, { role: 'user', text: '另一台手机上的一句' }]
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: others, status: 'writing' } } })
  // The turn that turns up here has a different text, so it doesn't prove that the player's own
  // line arrived, and the line stays in the input.
  await wait(4000)
  expect(page.state.input).toBe('我写了很长的一句')

  await page.loadStory('a')
  const written = [...others, { role: 'user', text: '我写了很长的一句' }]
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: written } } })
  // Now the story holds the very line, so it leaves the input and stands once, as the last of four
  // turns.
  await wait(4000)
  expect([page.state.input, texts()?.length]).toEqual(['', 4])
})

test('a choice leaves alone what stands in the input', async () => {
  const { page, wait, service } = await openStory(() => dataLines([]))
  page.state.input = '我写了很长的一句'
  // The choice goes out as a message of its own; the draft is neither sent with it nor cleared.
  page.pickChoice('走')
  await wait(100)
  expect([page.state.input, service.bodies('POST */stream')]).toMatchObject([
    '我写了很长的一句',
    [{ message: '走' }],
  ])
})
