import {
  type BookShape,
  backFaceOf,
  clampPosition,
  type Direction,
  frontFaceOf,
  isRigidLeaf,
  type Layout,
  type PageFace,
  type Side,
  type SpreadView,
  spreadAt,
  turningFace,
} from './positions.ts'

export interface TurnPlan {
  direction: Direction
  from: number
  to: number
  /** More than one sheet turns at once. */
  jump: boolean
  /** The sheet swings as a board. */
  hard: boolean
  /** The cell that the moving sheet lies over. */
  cell: Side
  /** The edge that it turns about. */
  spine: Side
  /** The sheet comes in from the far side instead of leaving. */
  arriving: boolean
  /** What the cells show beneath the sheet. */
  under: SpreadView
  /** The sheet's upper side before it lifts. */
  resting: PageFace | undefined
  /** Its underside, seen as it folds over. */
  turned: PageFace | undefined
}

/** One flight from a position to a target. A jump flies as one sheet: the page being left, backed by the page that lands. */
export function planTurn(
  from: number,
  target: number,
  layout: Layout,
  shape: BookShape,
): TurnPlan | undefined {
  const to = clampPosition(target, layout, shape)
  if (to === from) return
  const isNext = to > from
  const jump = Math.abs(to - from) > 1
  const hard = !jump && isRigidLeaf(isNext ? from + 1 : from, shape)
  const turn = { direction: isNext ? 'next' : 'prev', from, to, jump, hard } as const

  // The book is in one of two states, the earlier and the later: going back swaps their roles
  const first = Math.min(from, to)
  const last = Math.max(from, to)
  const earlier = spreadAt(first, layout, shape)
  const under = { left: earlier.left, right: spreadAt(last, layout, shape).right }

  if (layout === 'single') {
    const turned = hard ? undefined : turningFace(first + 1, 'front', shape)
    return { ...turn, cell: 'right', spine: 'left', arriving: !isNext, under, resting: earlier.right, turned }
  }
  const front = frontFaceOf(first + 1, shape)
  const back = backFaceOf(last, shape)
  return isNext
    ? { ...turn, cell: 'right', spine: 'left', arriving: false, under, resting: front, turned: back }
    : { ...turn, cell: 'left', spine: 'right', arriving: false, under, resting: back, turned: front }
}
