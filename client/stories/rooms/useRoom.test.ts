/*
 * Runs the story page against a fake service and checks what becomes of a player's lines, cards
 * and direction when a turn succeeds, is refused, breaks off or loses its answer.
 */
import { expect, test } from 'vitest'
import type { GodState } from '../../../contract/play/story.ts'
import { dataLines, fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { provideStoryPage } from '../page/useStoryPage.ts'

/** A room in which the player is inside 阿婆, with a thought waiting for 小满. */
async function enterRoom(stream: () => unknown) {
  // Only story 'a' has a body to be in. Its score names neither used lines nor directions left, so
  // both are read as 0.
  const service = fakeService({
    'GET /api/story/:id': ({ params }) => ({
      story: {
        id: params.id,
        turns: [],
        state: { attach: params.id === 'a' ? '阿婆' : '' },
        god: { budget: 6, attach: params.id === 'a' ? '阿婆' : '' },
      },
    }),
    'POST /api/story/:id/stream': stream,
  })
  const mounted = await mountComposable(provideStoryPage)
  const page = mounted.state
  await page.loadStory('a')
  // The blanks around the thought are there to show that the queued card is trimmed.
  page.room.startPlant('小满')
  page.room.pending.sideText = ' 去开门 '
  page.room.queueSideCard()
  function borrow(...lines: string[]) {
    for (const line of lines) {
      page.state.input = line
      page.room.queueBorrowedLine()
    }
  }
  return { ...mounted, service, page, room: page.room, borrow }
}
const plant = { name: '小满', text: '去开门' }

test('three lines at most go out with the cards, and the body then pushes the player out', async () => {
  const { page, room, borrow, service, toasts } = await enterRoom(() =>
    dataLines([{ type: 'god', god: { budget: 2 }, detached: true }]),
  )
  // The break inside the second line has to become a blank, because breaks separate the lines in
  // the message. The fourth line is over the limit of three and stays in the input.
  borrow('一', '二\n半', '三', '四')
  await room.continueWatching()
  expect(service.bodies('POST */stream')).toMatchObject([
    { message: '一\n二 半\n三', count: 3, whisper: null, plant },
  ])
  expect(JSON.stringify(toasts())).toContain('三句说完了')
  expect(page.state).toMatchObject({ possessed: '', input: '四' })
  // The first entry still carries the budget of 6 from before the turn, the second the 2 that the
  // stream brought.
  expect(window.__godLog?.slice(-2)).toMatchObject([
    { ev: 'side', count: 3, plant: '小满', budget: 6 },
    { ev: 'god', detached: true, budget: 2 },
  ])
})

test('a refused turn gives lines and cards back, and another room starts without them', async () => {
  const { page, room, borrow } = await enterRoom(() => refused(403, { error: '积分不足' }))
  borrow('一')
  await room.continueWatching()
  expect(room.pending).toMatchObject({ lines: ['一'], plant })
  expect(page.state.story?.turns).toEqual([])
  // The other story must not inherit the hand, and going back brings the unsent line into the
  // input instead of the queue.
  await page.loadStory('b')
  expect(room.pending).toMatchObject({ lines: [], plant: null })
  expect(page.state.input).toBe('')
  await page.loadStory('a')
  expect(page.state.input).toBe('一')
})

test('lines, cards and the body that a lost answer had taken are gone once the turn appears', async () => {
  const { page, room, borrow, service, wait } = await enterRoom(offline)
  borrow('一', '二')
  await room.continueWatching()
  expect(room.pending).toMatchObject({ lines: ['一', '二'], plant })
  // Added after the lost turn went out, so it must survive when that turn turns up.
  borrow('三')
  const plants = [{ who: plant.name, text: plant.text }]
  const story = {
    id: 'a',
    turns: [{ role: 'char', text: '一\n二' }],
    god: { budget: 3, attach: '阿婆', plants },
  }
  // The service now shows a turn with the two sent lines and the card among its plants. That
  // proves that the lost request was carried out.
  service.answer({ 'GET /api/story/:id': { story } })
  await wait(4000)
  expect(room.pending).toMatchObject({ lines: ['三'], plant: null })

  service.answer({ 'POST */stream': offline })
  await room.continueWatching()
  const after = {
    ...story,
    turns: [...story.turns, { role: 'char', text: '三' }],
    god: { budget: 2, attach: '' },
  }
  // This time the lost turn has also ended the possession, which shows just in the empty attach.
  service.answer({ 'GET /api/story/:id': { story: after } })
  await wait(4000)
  expect([page.state.possessed, room.pending.lines]).toEqual(['', []])
})

test('what a lost turn has taken does not wait again after a line was added and sent too early', async () => {
  const { page, room, borrow, service, wait } = await enterRoom(offline)
  borrow('一')
  await room.continueWatching()
  borrow('二')
  const god = { budget: 6, attach: '阿婆' }
  // The second attempt carries both lines but is refused while the first is still being written.
  // Nothing may be dropped yet, as the story has no new turn.
  service.answer({
    'POST */stream': () => refused(409, { error: '这一轮还在写，稍等一下' }),
    'GET /api/story/:id': { story: { id: 'a', turns: [], status: 'writing', god } },
  })
  await room.continueWatching()
  expect(room.pending).toMatchObject({ lines: ['一', '二'], plant })
  const plants = [{ who: plant.name, text: plant.text }]
  const turns = [{ role: 'char', text: '一' }]
  // The turn holds the first line alone, so the second one must go on waiting although it was sent
  // along in the refused attempt.
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns, god: { ...god, budget: 4, plants } } } })
  await wait(4000)
  expect(room.pending).toMatchObject({ lines: ['二'], plant: null })
  expect(page.state.possessed).toBe('阿婆')
})

test('a line for a body that another device has left waits in the input', async () => {
  const { page, room, borrow, service, wait } = await enterRoom(() =>
    refused(409, { error: '看看现在到哪了' }),
  )
  borrow('一')
  const god = { budget: 6, attach: '小满' }
  // The service has the player in another body than the request names. The line was meant for the
  // old one, so it goes to the input, where the player can decide about it.
  service.answer({ 'GET /api/story/:id': { story: { id: 'a', turns: [], state: { attach: '小满' }, god } } })
  await room.continueWatching()
  await wait(100)
  expect(service.bodies('POST */stream')).toMatchObject([{ message: '一', attach: '阿婆' }])
  expect([page.state.possessed, room.pending.lines, page.state.input]).toEqual(['小满', [], '一'])
})

test('a turn that breaks off after its first words gives lines and cards back', async () => {
  // The stream begins normally and fails afterwards, so words that have already arrived don't
  // count as a taken turn.
  const { room, borrow } = await enterRoom(() =>
    dataLines([
      { type: 'narration', text: '灯' },
      { type: 'error', message: '写不下去了' },
    ]),
  )
  borrow('一')
  await room.continueWatching()
  expect(room.pending).toMatchObject({ lines: ['一'], plant })
})

test('cards wait while their room is closed, until a turn has taken them', async () => {
  const { page, room, service } = await enterRoom(() => dataLines([]))
  await page.loadStory('b')
  expect(room.pending.plant).toBeNull()
  await page.loadStory('a')
  expect(room.pending.plant).toEqual(plant)

  // An answer that never comes keeps the turn open. The card must stay on the device until the
  // turn has ended, or leaving the room now would lose it.
  service.answer({ 'POST */stream': () => new Promise(() => undefined) })
  void room.continueWatching()
  await page.loadStory('b')
  await page.loadStory('a')
  expect(room.pending.plant).toEqual(plant)

  // The service's story doesn't list the card among its plants, so it is the finished turn that
  // removes it from the device.
  service.answer({ 'POST */stream': () => dataLines([]) })
  await room.continueWatching()
  await page.loadStory('a')
  expect(room.pending.plant).toBeNull()
})

test('what was typed in a room stands there again when it is opened next, until a turn has taken it', async () => {
  const { page, room, service, wait } = await enterRoom(() => dataLines([]))
  room.pending.direction = '让他把那封信拿出来'
  room.startWhisper('小满')
  room.pending.sideText = '别怕'
  // Gives the page a moment to keep what was typed before the room is left.
  await wait(0)
  await page.loadStory('b')
  expect(room.pending).toMatchObject({ direction: '', sideText: '' })
  await page.loadStory('a')
  expect(room.pending).toMatchObject({
    direction: '让他把那封信拿出来',
    sideText: '别怕',
    side: { action: 'whisper', name: '小满' },
  })

  // The fake score has no directions left, and sending one needs at least one.
  page.patchStory({ god: { ...page.state.story?.god, direct_left: 1 } as GodState })
  service.answer({ 'POST */stream': () => new Promise(() => undefined) })
  void room.sendDirection()
  await wait(0)
  await page.loadStory('a')
  expect(room.pending.direction).toBe('让他把那封信拿出来')
  // Loading the story has replaced the score with the service's, so the direction has to be
  // granted again.
  page.patchStory({ god: { ...page.state.story?.god, direct_left: 1 } as GodState })
  service.answer({ 'POST */stream': () => dataLines([]) })
  await room.sendDirection()
  await page.loadStory('a')
  expect(room.pending.direction).toBe('')
})

test('what was typed while a turn was written stands there again, too, beside a card that the turn gave back', async () => {
  const { page, room, wait, service } = await enterRoom(() => refused(403, { error: '积分不足' }))
  // The refusal puts the card back into the hand, where it must remain through the next turn.
  await room.continueWatching()
  await wait(0)
  service.answer({ 'POST */stream': () => dataLines([{ type: 'narration', text: '雾' }]) })
  // Not awaited, so that the direction below is typed while the turn is still running.
  void page.sendTurn('', { advance: true })
  room.pending.direction = '让他把那封信拿出来'
  await wait(2000)
  expect(page.state.isBusy).toBe(false)
  await page.loadStory('a')
  expect(room.pending).toMatchObject({ direction: '让他把那封信拿出来', plant })
})

test('what was typed while a turn is written outlives a room that is left before its end, beside the card that was sent', async () => {
  // The turn never ends, so neither its success nor its failure can put the hand in order before
  // the story is loaded again.
  const { page, room, wait } = await enterRoom(() => new Promise<Response>(() => {}))
  void room.continueWatching()
  await wait(0)
  room.pending.direction = '让他把那封信拿出来'
  await wait(0)
  expect(page.state.isBusy).toBe(true)
  await page.loadStory('a')
  expect(room.pending).toMatchObject({ direction: '让他把那封信拿出来', plant })
})

test('going back without an answer is told by the checkpoint, which is then gone', async () => {
  const { page, service, toasts } = await enterRoom(offline)
  const checkpoint = { id: '7', label: '第 1 轮之前', free: false, scene: '', goal: '' }
  // The answer to the restore is lost both times, and the list of checkpoints decides: as long as
  // it holds this one, going back has failed.
  service.answer({ 'POST */restore': offline, 'GET */checkpoints': { items: [checkpoint] } })
  await page.restoreCheckpoint(checkpoint)
  expect(JSON.stringify(toasts())).toContain('回溯失败')
  // The checkpoint is gone from the list, so the same lost answer now counts as success.
  service.answer({ 'GET */checkpoints': { items: [] } })
  await page.restoreCheckpoint(checkpoint)
  expect(JSON.stringify(toasts())).toContain('烧了一颗时光砂')
})

test('no more waits for the next turn than the room still takes', async () => {
  const { page, room, borrow } = await enterRoom(() => dataLines([]))
  // The card queued on entry takes one of the two, which leaves room for a single line. The second
  // line stays in the input, and the whisper stays as typed text instead of becoming a card.
  page.patchStory({ god: { ...page.state.story?.god, budget: 2, used: 0 } as GodState })
  borrow('一', '二')
  expect([room.pending.lines, page.state.input]).toEqual([['一'], '二'])
  room.startWhisper('小满')
  room.pending.sideText = '别怕'
  room.queueSideCard()
  expect(room.pending).toMatchObject({ whisper: null, sideText: '别怕' })
})
