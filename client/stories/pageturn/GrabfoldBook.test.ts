/*
 * Drives the mounted book with pointer events, keys and props, and checks the turns it reports and
 * the faces it shows. Fake timers carry the animations to their end, and a fixed frame width makes
 * the coordinates predictable. openBook mounts the component and returns helpers bound to it; the
 * last test uses the engine directly, to watch which faces are painted and released.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import GrabfoldBook from './GrabfoldBook.vue'
import { GrabfoldEngine } from './GrabfoldEngine.ts'
import { type PageFace, pageKey } from './positions.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(636) // Two pages of 300 and two handles
})
afterEach(() => void vi.useRealTimers())

/**
 * Long enough for the flights in these tests, several in a row included. The async variant also
 * lets promises settle between timers, which a route of several stops needs.
 */
const wait = (ms = 5000) => vi.advanceTimersByTimeAsync(ms)

/**
 * Behaves like a parent with v-model: each reported position is written back as a prop. That
 * handler comes after the spread, so a test's props can't replace it, while they can replace the
 * defaults.
 */
function openBook(props: Partial<InstanceType<typeof GrabfoldBook>['$props']> = {}) {
  const wrapper = mount(GrabfoldBook, {
    props: {
      sheets: 10,
      layout: 'spread',
      position: 2,
      ...props,
      'onUpdate:position': (position: number): unknown => wrapper.setProps({ position }),
    },
    slots: { page: ({ page }: { page: PageFace }) => h('p', pageKey(page)) },
    attachTo: document.body,
  })
  const find = (selector: string) => wrapper.get<HTMLElement>(selector).element
  /** x counts from the left edge of the pages. */
  function point(type: string, x: number, more: PointerEventInit & { on?: string } = {}) {
    // The pages begin after a handle of 18px, hence the offset. Whatever is in `more` overrides
    // these values, and `on` picks another element to receive the event.
    const init = {
      bubbles: true,
      pointerId: 1,
      isPrimary: true,
      pointerType: 'touch',
      clientX: x + 18,
      clientY: 200,
    }
    find(more.on ?? '.grabfold').dispatchEvent(new PointerEvent(`pointer${type}`, { ...init, ...more }))
  }
  const turns = () => (wrapper.emitted<[{ to: number }]>('turn') ?? []).map(([{ to }]) => to)
  // Lists the slots in document order, so for the pages the left one comes first.
  const textIn = (selector: string) =>
    wrapper.findAll(`${selector} .grabfold-slot`).map((slot) => slot.text())
  return { wrapper, book: wrapper.vm, find, point, turns, textIn }
}

test('a turn carries the page on the sheet, refuses a second one, and reports in order', async () => {
  const heard: string[] = []
  const hear = (name: string) => () => heard.push(name)
  const { book, textIn, wrapper } = openBook({
    position: -1,
    sound: { play: hear('sound') },
    onTurnstart: hear('turnstart'),
    onTurn: hear('turn'),
    onChange: hear('change'),
  })
  const turning = book.next()
  expect(await book.next()).toBe(false)
  await wait(100)
  // In flight, sheet 0 carries both of its faces, and the cells already show what lies beneath it
  // on each side.
  expect(textIn('.grabfold-sheet:not(.grabfold-board)')).toEqual(['front:0', 'back:0'])
  expect(textIn('.grabfold-page')).toEqual(['cover:front:inside', 'front:1'])
  await wait()
  expect(await turning).toBe(true)
  expect(textIn('.grabfold-page')).toEqual(['back:0', 'front:1'])
  // The first two are reported when the turn is committed, the other two when it has landed.
  expect(heard).toEqual(['sound', 'turnstart', 'turn', 'change'])
  expect(wrapper.props('position')).toBe(0)
})

test('positions set during a route wait for its end, and only the last counts', async () => {
  const { wrapper, turns, find } = openBook({ sheets: 3, covers: 'hard', position: -2 })
  // The closed book shows one page of 300 on the right, so it moves left by half of that.
  expect(find('.grabfold-stage').style.transform).toBe('translateX(-150.00px)')
  for (const position of [3, 0, -1, 1]) await wrapper.setProps({ position })
  await wait()
  // The hard covers turn on their own, so the way from -2 to 3 has stops at -1, 2 and 3. Of the
  // positions set meanwhile, 0 and -1 are replaced by 1, which is reached from 3 through 2.
  expect(turns()).toEqual([-1, 2, 3, 2, 1])
})

test('a position set during a drag is turned to when the page is dragged back', async () => {
  // With flicks off, the distance alone decides, so the release at 500 lets the page fall back.
  const { wrapper, point, turns } = openBook({ flick: false })
  point('down', 590)
  point('move', 500)
  await wrapper.setProps({ position: 7 })
  point('up', 500)
  await wait()
  // The drag itself adds no entry, and the five sheets from 2 to 7 go in a single flight.
  expect(turns()).toEqual([7])
})

test('a jump ends the running turn and forgets the waiting position', async () => {
  const { wrapper, book, turns } = openBook()
  const turning = book.next()
  await wrapper.setProps({ position: 7 })
  book.jumpTo(5)
  await wait()
  // The interrupted turn resolves to false and reports no turn, and 7 isn't taken up afterwards.
  expect([await turning, turns(), wrapper.props('position')]).toEqual([false, [], 5])
})

// The spine is at 300 and the book starts at 2, so a turn forwards ends at 3 and one backwards at
// 1. The left page can't be pulled forwards, which is why the drag from 290 has no effect.
test.each([
  { drag: 'past the commit point', from: 590, to: 290, turned: [3] },
  { drag: 'short of it', from: 590, to: 410, turned: [] },
  { drag: 'backwards', from: 10, to: 310, turned: [1] },
  { drag: 'forwards from the left page', from: 290, to: -10, turned: [] },
  { drag: 'mostly downwards', from: 590, to: 290, y: 500, turned: [] },
  { drag: 'with gestures off', from: 590, to: 290, gestures: false, turned: [] },
])('a slow drag $drag', async ({ from, to, y = 200, gestures, turned }) => {
  const { point, turns, find } = openBook({ gestures })
  point('down', from)
  // A second finger, which isn't the primary pointer, must not disturb the drag of the first.
  point('down', 300, { pointerId: 2, isPrimary: false })
  // A drag starts at a height of 200, so the row with 500 moves 300 down as well as 300 across.
  point('move', to, { clientY: y })
  point('up', to)
  await wait()
  expect(turns()).toEqual(turned)
  expect(find('.grabfold').dataset.turning).toBeUndefined()
})

test('only the click that ends a drag is swallowed', () => {
  const { point, find } = openBook()
  const clicked = vi.fn<() => void>()
  find('.grabfold-pages').addEventListener('click', clicked)
  point('down', 590)
  point('move', 500)
  point('up', 500)
  find('.grabfold-page').click()
  find('.grabfold-page').click()
  // Of the two clicks the first is taken as the end of the drag, and the second gets through.
  expect(clicked).toHaveBeenCalledOnce()
})

// At position 2 of 10, seven sheets lie on the right. Half way, four of them are taken: 8 pages,
// landing on 6. If the next sheet, 3, is a board, it is taken alone: 2 pages, landing on 3.
test.each([
  { board: undefined, label: '+8', to: 6 },
  { board: 3, label: '+2', to: 3 },
])(
  'half way across the block, with a board at $board, a grab takes $label pages',
  async ({ board, label, to }) => {
    const { point, turns, find } = openBook({ hard: (sheet) => sheet === board })
    // The handle spans 600 to 618, so 609 is its middle.
    point('down', 609, { on: '.grabfold-block-handle[data-side="right"]' })
    point('move', 200)
    expect(find('.grabfold-block-label').textContent).toBe(label)
    point('up', 200)
    await wait()
    expect(turns()).toEqual([to])
  },
)

test('a mouse near the edge lifts the page, which sinks when it leaves and can be dragged on', async () => {
  const { point, find, turns } = openBook({ flick: false })
  const mouse = { pointerType: 'mouse', buttons: 0 }
  point('move', 598, mouse)
  await wait()
  // The peek shows the sheet but doesn't set the turning flag, because it isn't a turn.
  expect([find('.grabfold-sheet').style.display, find('.grabfold').dataset.turning]).toEqual([
    'block',
    undefined,
  ])
  point('leave', 700, mouse)
  await wait()
  expect(find('.grabfold-sheet').style.display).toBe('none')

  point('move', 598, mouse)
  await wait()
  // Pressing while the page is lifted carries on from the peek instead of starting from a flat
  // page.
  point('down', 598, mouse)
  point('move', 380, { ...mouse, buttons: 1 }) // Passes the commit point only together with the peek
  point('up', 380, mouse)
  await wait()
  expect(turns()).toEqual([3])
})

test('keys turn a book that has the focus, at once under reduced motion', async () => {
  const { wrapper, turns } = openBook({ binding: 'right', reducedMotion: true })
  // Bound on the right, the book goes forwards with the left arrow: 2 becomes 3. End leads to 9,
  // the last of ten sheets, Home to -1, and the letter does nothing.
  for (const key of ['ArrowLeft', 'End', 'Home', 'a']) {
    await wrapper.get('.grabfold').trigger('keydown', { key })
    await wait(20)
  }
  expect(turns()).toEqual([3, 9, -1])
})

test('a book that gets shorter moves back into its bounds', async () => {
  const { wrapper, textIn } = openBook({ position: 8 })
  await wrapper.setProps({ sheets: 4 })
  await wait()
  // Position 8 lies beyond a book of 4 sheets, whose last position here is 3.
  expect([wrapper.props('position'), textIn('.grabfold-page')]).toEqual([3, ['back:3', 'cover:back:inside']])
})

test('six faces stay painted beside those on show, and none after the end', () => {
  const painted = new Set<string>()
  const host = document.createElement('div')
  const engine = new GrabfoldEngine(host, {
    sheets: 20,
    layout: 'spread',
    render(_element, face) {
      // The returned function runs when a face is released, so the set mirrors what is painted at
      // the moment.
      painted.add(pageKey(face))
      return () => painted.delete(pageKey(face))
    },
  })
  // Going back to 0 makes its faces recent again. At the end the view of 4 is on show and those of
  // 3, 0 and 2 are kept, so the faces of 1 are the ones released: two on show and six beside them
  // make 8.
  for (const position of [0, 1, 2, 0, 3, 4]) engine.jumpTo(position)
  expect([...painted].filter((key) => key.startsWith('back'))).toEqual([
    'back:0',
    'back:2',
    'back:3',
    'back:4',
  ])
  expect(painted.size).toBe(8)
  engine.destroy()
  expect([painted.size, host.childElementCount]).toEqual([0, 0])
})
