/*
 * Checks the book from its query string to its camera, without real drawing. Painting is observed
 * through a fake canvas pen that records where each text lands, motion is driven by passing times
 * in by hand, and geometry and framing are measured from the built objects.
 */
import { Box3, Texture, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { bookCamera } from './camera.ts'
import { plateGeo } from './geometry.ts'
import { buildBook } from './model.ts'
import { advance, type BookMotion, isMoving, isOpen, startTurn, statusLine, toggleSlow } from './motion.ts'
import { paintCover, paintLeftPage } from './pages.ts'
import { readBookQuery } from './query.ts'

/** A canvas on which every character is as wide as its font is high. Gives the baseline of each text. */
function recordTexts() {
  const baselines: [string, number][] = []
  const ignored = () => ({ addColorStop() {} })
  // Assignments to the proxy land on this object, so `measureText` sees the font that the painting
  // code has just set. Two characters at 30px are 60 wide.
  const known = {
    font: '',
    fillText: (text: string, _x: number, y: number) => baselines.push([text, y]),
    measureText: (text: string) => ({ width: text.length * Number(/(\d+)px/.exec(known.font)?.[1]) }),
  }
  // Any other member reads as a function that does nothing, and its result has `addColorStop` so
  // that gradients work as well.
  const pen = new Proxy(known, { get: (target, name) => Reflect.get(target, name) ?? ignored })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  return baselines
}

test('an empty text stays empty, and only "1" sets a flag', () => {
  // `near=true` isn't "1", `yaw=x` isn't a number and `cam=1,2` is incomplete, so each falls back.
  // The empty `t` is kept, while the missing note gets its default text.
  expect(readBookQuery('?t=&open=1&near=true&yaw=x&cam=1,2')).toMatchObject({
    story: { title: '', note: '翻开这一页，故事才开始' },
    p: 1,
    near: false,
    yaw: 0.075,
    cam: undefined,
    cta: '带走',
  })
})

test('slow motion stretches only the rest of an opening, and the book then comes to rest', () => {
  const state: BookMotion = { p: 0, camP: 0, slow: false }
  // Closing a book that is already closed starts no turn.
  expect(startTurn(state, false, 0)).toBe(false)
  startTurn(state, true, 0)
  advance(state, 650)
  expect(isOpen(state)).toBe(true)
  toggleSlow(state, 650)
  // The new stretch begins at the half reached so far, so nothing jumps. It ends at 650 + 2145 =
  // 2795, which the next line tests to the millisecond.
  expect(state.anim).toEqual({ from: 0.5, to: 1, t0: 650, dur: 2145 })
  expect([advance(state, 2794), advance(state, 2795)]).toEqual([false, true])
  // The clock stands still here, so whatever still moves must come to rest within sixty frames.
  for (let frame = 0; frame < 60; frame++) advance(state, 3000)
  expect(isMoving(state)).toBe(false)
  expect(statusLine(state.p, false)).toBe('开合 0.0° · 书脊压平 1.00 · 馆藏 · 摊开')
})

test('with reduced motion the book and the camera arrive in one frame', () => {
  // `slow` is set as well, to show that it doesn't delay an instant turn.
  const state: BookMotion = { p: 0, camP: 0, slow: true, isInstant: true }
  startTurn(state, true, 0)
  expect(advance(state, 0)).toBe(true)
  expect(state).toMatchObject({ p: 1, camP: 1 })
})

test('a text that fills the page is not overprinted by the foot', () => {
  const texts = recordTexts()
  paintLeftPage({ ...readBookQuery('').story, intro: '文'.repeat(300) }, false, false)
  // y grows downwards, and every line of the intro starts with 文, so anything else below 1200
  // would be the foot.
  expect(texts.filter(([text, y]) => y > 1200 && !text.startsWith('文'))).toEqual([])
})

test('a long title pushes the page text down, and grows upwards on the cover', () => {
  const story = { ...readBookQuery('').story, title: '题'.repeat(19), tagline: '一\n\n三', intro: '文' }
  const baselines = recordTexts()
  paintLeftPage(story, false, false)
  // The first three baselines lie 110 apart and the next three 66 apart.
  expect(baselines.slice(1, 8).map(([, y]) => y)).toEqual([292, 402, 512, 682, 748, 814, 916])
  // Empties the very array that the pen writes to; a new array would stay empty.
  baselines.length = 0
  paintCover(new Image(), story, false)
  expect(baselines.slice(2).map(([, y]) => y)).toEqual([956, 1062, 1168, 1280, 1326])
  baselines.length = 0
  paintLeftPage(story, true, true)
  expect(baselines).toEqual([])
})

test('a bevelled plate has the size that was asked for', () => {
  // The outline is drawn in by the bevel, which then adds it back: the depth is 0.022 - 2 * 0.004
  // = 0.014, and two bevels restore 0.022.
  const plate = plateGeo(0.968, 1.386, 0.022, 0.004, 0.008)
  plate.computeBoundingBox()
  const size = (plate.boundingBox ?? new Box3()).getSize(new Vector3())
  expect(size.distanceTo(new Vector3(0.968, 0.022, 1.386))).toBeLessThan(0.0005)
})

// In the narrow window the width is the limit, in the wide one the height.
test.each([
  { width: 390, height: 844, side: 'w', filled: 0.92 * 390 },
  { width: 900, height: 500, side: 'h', filled: 0.84 * 500 },
] as const)(
  'for the form, the left page fills a window of $width × $height',
  ({ width, height, side, filled }) => {
    recordTexts()
    const book = buildBook(() => new Texture())
    book.standUp(0, 0)
    const camera = bookCamera(book, readBookQuery('?edit=1'))
    // Has to come first, because `leftPageRect` uses the distance and centre measured here.
    camera.computeFits(width / height, 1)
    const rect = camera.leftPageRect(width, height)
    expect(rect[side] / filled).toBeCloseTo(1, 2)
    expect(rect.x + rect.w / 2).toBeCloseTo(width / 2)
  },
)
