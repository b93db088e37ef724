// Plane geometry of a folding page, in px of the sheet's own box: x to the right, y down.
import { clamp } from '../../kit/numbers.ts'

export interface Point {
  x: number
  y: number
}

/** A translation followed by a rotation in radians, both from the element's top left corner. */
export interface Placement extends Point {
  angle: number
}

export interface Band extends Placement {
  span: number
  length: number
}

export interface SheetPose {
  /** The edge that the sheet is bound on. */
  spine: 'left' | 'right'
  width: number
  height: number
  /** 0 is flat, 1 is turned over. */
  progress: number
  /** The height at which the sheet is held. */
  grabY: number
  /** How far the held point is pulled up or down. */
  lift: number
}

interface Fold {
  /** The part that still lies flat. */
  leaf: Point[]
  /** The part that is lifted away, where the page beneath shows. */
  uncovered: Point[]
  /** The lifted part in the coordinates of the sheet's underside. */
  flap: Point[]
  /** Puts the underside onto its folded place. */
  place: Placement
  /** The highlight along the crease on the flap. */
  roll: Band
  /** The shadow thrown on the page beneath. */
  cast: Band
  crease: { through: Point; normal: Point }
}

/** Some travel is needed even at rest, or the crease would have no direction. */
const LEAST_TRAVEL = 0.5
const LIFT_PER_TRAVEL = 1.6
const CAST_PER_WIDTH = 0.42
const ROLL_PER_CAST = 0.75

export const mix = (from: number, to: number, share: number) => from + (to - from) * share

/** The part of a polygon where `side` is not negative. */
function clipToHalfPlane(polygon: Point[], side: (point: Point) => number): Point[] {
  const kept: Point[] = []
  for (const [index, point] of polygon.entries()) {
    const next = polygon[(index + 1) % polygon.length] ?? point
    const here = side(point)
    const there = side(next)
    if (here >= 0) kept.push(point)
    if (here >= 0 === there >= 0) continue
    const share = here / (here - there)
    kept.push({ x: mix(point.x, next.x, share), y: mix(point.y, next.y, share) })
  }
  return kept
}

/** Mirrors a point at the line that runs `through` a point at right angles to `normal`. */
function reflectPoint(point: Point, through: Point, normal: Point): Point {
  const along = (point.x - through.x) * normal.x + (point.y - through.y) * normal.y
  const factor = (2 * along) / (normal.x ** 2 + normal.y ** 2)
  return { x: point.x - factor * normal.x, y: point.y - factor * normal.y }
}

/** A strip that lies along the crease, centred on `centre`, and reaches from there against `direction`. */
function placeBand(centre: Point, direction: Point, span: number, length: number): Band {
  const size = Math.hypot(direction.x, direction.y)
  const x = -direction.x / size
  const y = -direction.y / size
  return {
    x: centre.x + (y * length) / 2,
    y: centre.y - (x * length) / 2,
    angle: Math.atan2(y, x),
    span,
    length,
  }
}

/** How strong the shading is: none at either end of a turn, full in its middle. */
export const foldShade = (progress: number) => Math.sin(Math.PI * clamp(progress, 0, 1))

/** Where the held point has moved to. Paper doesn't stretch, so it stays within reach of both spine corners. */
function movedPoint({ spine, width, height, progress, grabY, lift }: SheetPose): Point {
  const travel = Math.max(LEAST_TRAVEL, 2 * width * clamp(progress, 0, 1))
  const fromSpine = width - travel
  const reach = (cornerY: number) =>
    Math.sqrt(Math.max(0, width ** 2 + (grabY - cornerY) ** 2 - fromSpine ** 2))
  const top = reach(0)
  const bottom = reach(height)
  const range = LIFT_PER_TRAVEL * travel
  const highest = Math.max(-top, height - bottom, grabY - range)
  const lowest = Math.min(top, height + bottom, grabY + range)
  return { x: spine === 'left' ? fromSpine : travel, y: clamp(grabY + lift, highest, lowest) }
}

/** The crease lies halfway between the held point's place at rest and its place now. */
export function foldGeometry(pose: SheetPose): Fold {
  const { width, height } = pose
  const held = { x: pose.spine === 'left' ? width : 0, y: pose.grabY }
  const moved = movedPoint(pose)
  const pull = { x: moved.x - held.x, y: moved.y - held.y }
  const through = { x: (held.x + moved.x) / 2, y: (held.y + moved.y) / 2 }
  const side = ({ x, y }: Point) => (x - through.x) * pull.x + (y - through.y) * pull.y
  const mirrored = ({ x, y }: Point) => ({ x: width - x, y })

  const page = [
    { x: 0, y: 0 },
    { x: width, y: 0 },
    { x: width, y: height },
    { x: 0, y: height },
  ]
  const uncovered = clipToHalfPlane(page, (point) => -side(point))
  const origin = reflectPoint(mirrored({ x: 0, y: 0 }), through, pull)
  const along = reflectPoint(mirrored({ x: 1, y: 0 }), through, pull)
  const span = CAST_PER_WIDTH * width * foldShade(pose.progress)
  const length = 2 * Math.hypot(width, height)
  const distance = Math.hypot(pull.x, pull.y)
  return {
    leaf: clipToHalfPlane(page, side),
    uncovered,
    flap: uncovered.map(mirrored),
    place: { ...origin, angle: Math.atan2(along.y - origin.y, along.x - origin.x) },
    roll: placeBand(mirrored(through), { x: -pull.x, y: pull.y }, span * ROLL_PER_CAST, length),
    cast: placeBand(through, pull, span, length),
    crease: { through, normal: { x: pull.x / distance, y: pull.y / distance } },
  }
}
