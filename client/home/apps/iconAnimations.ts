// The icons as vector animations: their shapes come in one after another and end as the still drawing.
import { iconShapes, type Shape } from './iconShapes.ts'

/**
 * Length in frames; at the 30 frames a second set below, the whole animation takes one second.
 */
const FRAMES = 30
/**
 * Frames that a single shape needs to come in.
 */
const ENTRANCE = 12
const SIZE = 28

type Point = [number, number]

/** An animated value: `first` at frame `from`, `last` at the end of the entrance. */
function change(from: number, first: number[], last: number[]) {
  // The easing is flat at both ends, so a value starts and stops gently. The last keyframe needs
  // none, as nothing follows it.
  const pace = { o: { x: [0.3], y: [0] }, i: { x: [0.3], y: [1] } }
  return {
    a: 1,
    k: [
      { t: from, s: first, ...pace },
      { t: from + ENTRANCE, s: last },
    ],
  }
}
const still = (value: number | number[]) => ({ a: 0, k: value })

/** Each outline as its vertices, with Bézier handles relative to them. */
function outlines(d: string) {
  // The lists v, i and o must stay equally long: entry n of each belongs to vertex n.
  const found: { c: boolean; v: Point[]; i: Point[]; o: Point[] }[] = []
  for (const [, kind = '', numbers = ''] of d.matchAll(/([MLCZ])([^MLCZ]*)/g)) {
    const [ax = 0, ay = 0, bx = 0, by = 0, x = 0, y = 0] = numbers.trim().split(/\s+/).map(Number)
    if (kind === 'M') found.push({ c: false, v: [], i: [], o: [] })
    const outline = found.at(-1)
    if (!outline) continue
    if (kind === 'Z') {
      outline.c = true
    } else if (kind === 'C') {
      // A curve sets the outgoing handle of the vertex before it and adds its own end point. From
      // 0 0, "C 1 0 3 2 4 2" gives the old vertex the handle [1, 0] and the new vertex [4, 2] the
      // incoming handle [-1, 0].
      const [px, py] = outline.v.at(-1) ?? [0, 0]
      outline.o[outline.o.length - 1] = [ax - px, ay - py]
      outline.v.push([x, y])
      outline.i.push([bx - x, by - y])
      outline.o.push([0, 0])
    } else {
      // M gets here too, just after opening its outline. Zero handles make a side straight.
      outline.v.push([ax, ay])
      outline.i.push([0, 0])
      outline.o.push([0, 0])
    }
  }
  return found
}

/**
 * Centre of the box around the vertices; handles don't count, so a bulging curve can reach beyond
 * it. An empty list gives NaN.
 */
function middle(points: Point[]): Point {
  const centre = (values: number[]) => (Math.min(...values) + Math.max(...values)) / 2
  return [centre(points.map(([x]) => x)), centre(points.map(([, y]) => y))]
}

/**
 * Reads #RRGGBB and nothing else: C8 is 200, and 200 / 255 is about 0.78. A CSS variable, as
 * bareLine uses, can't be read this way.
 */
function colour(hex: string) {
  const part = (place: number) => Number.parseInt(hex.slice(place, place + 2), 16) / 255
  return still([part(1), part(3), part(5), 1])
}

/**
 * Anchor and resting position are the same point, so the outline ends where it was drawn, and
 * scaling and turning happen around its middle.
 */
function entrance(enter: Shape['enter'], from: number, [x, y]: Point) {
  // y grows downward, so a rising shape starts 6 units too low. Other entrances find nothing here
  // and stay in place.
  const aside = { rise: [0, 6], drop: [0, -6], slide: [-5, 0] }[enter as 'rise' | 'drop' | 'slide']
  const isGrowing = enter === 'pop' || enter === 'turn'
  return {
    ty: 'tr',
    a: still([x, y]),
    p: aside ? change(from, [x + (aside[0] ?? 0), y + (aside[1] ?? 0)], [x, y]) : still([x, y]),
    s: isGrowing ? change(from, [40, 40], [100, 100]) : still([100, 100]),
    r: enter === 'turn' ? change(from, [-60], [0]) : still(0),
    o: enter === 'draw' ? still(100) : change(from, [0], [100]),
  }
}

/**
 * The order of the items counts: outlines, then the trim that cuts them, then the paint, and the
 * transform last.
 */
function group({ d, fill, stroke, width, enter }: Shape, from: number) {
  const paths = outlines(d)
  const paint = { c: colour(fill ?? stroke ?? '#000000'), o: still(100) }
  return {
    ty: 'gr',
    it: [
      ...paths.map((path) => ({ ty: 'sh', ks: still(path as never) })),
      ...(enter === 'draw'
        ? [{ ty: 'tm', s: still(0), e: change(from, [0], [100]), o: still(0), m: 1 }]
        : []),
      fill ? { ty: 'fl', ...paint, r: 1 } : { ty: 'st', ...paint, w: still(width ?? 1), lc: 2, lj: 2 },
      entrance(enter, from, middle(paths.flatMap(({ v }) => v))),
    ],
  }
}

/** By icon name, the shapes that it is made of. */
const drawings: Readonly<Record<string, Shape[]>> = {
  icon_01_album: iconShapes.album,
  icon_02_listen: iconShapes.listen,
  icon_03_square: iconShapes.plaza,
  icon_04_speak: iconShapes.proactive,
  icon_05_pet: iconShapes.pet,
  icon_06_wallet: iconShapes.wallet,
  icon_07_widget: iconShapes.components,
  icon_08_hangar: iconShapes.hangar,
  icon_09_moments: iconShapes.moments,
  icon_10_life: iconShapes.life,
  icon_11_letter: iconShapes.diary_letters,
  icon_12_diary: iconShapes.diary,
  icon_13_badge: iconShapes.badges,
  icon_14_game: iconShapes.gamecenter,
  icon_15_chataccess: iconShapes.chataccess,
  icon_16_story: iconShapes.story,
}

/** The animation of an icon, as a vector-animation player takes it; undefined when there is none of that name. */
export function iconAnimationData(name: string) {
  const shapes = drawings[name]
  if (!shapes) return undefined
  // Spreads the starts over 16 frames. Five shapes start at 0, 4, 8, 12 and 16, and the last one
  // is done at 28, before the end at 30. The Math.max avoids a division by zero for a single
  // shape.
  const step = (FRAMES - 2 - ENTRANCE) / Math.max(1, shapes.length - 1)
  return {
    v: '5.5.0',
    fr: 30,
    ip: 0,
    op: FRAMES,
    w: SIZE,
    h: SIZE,
    nm: name,
    assets: [],
    layers: [
      {
        ty: 4,
        ind: 1,
        ip: 0,
        op: FRAMES,
        st: 0,
        ks: { a: still([0, 0]), p: still([0, 0]), s: still([100, 100]), r: still(0), o: still(100) },
        // The player draws the first one on top
        shapes: shapes.map((shape, place) => group(shape, Math.min(place * step, 16))).reverse(),
      },
    ],
  }
}
