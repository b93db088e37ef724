interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

interface Size {
  width: number
  height: number
}

const MARGIN = 12
const GAP = 4

/** Positions a menu inside `frame`: below its anchor, above it if it only fits there, and never past an edge. */
export function menuPlace(anchor: Box, size: Size, frame: Box) {
  const isOnRight = anchor.left + anchor.right > frame.left + frame.right
  const left = isOnRight ? anchor.right - size.width : anchor.left
  const fitsBelow = anchor.bottom + GAP + size.height <= frame.bottom - MARGIN
  const top = fitsBelow ? anchor.bottom + GAP : anchor.top - GAP - size.height
  const within = (place: number, room: number) => Math.max(MARGIN, Math.min(place, room - MARGIN))
  return {
    left: within(left - frame.left, frame.right - frame.left - size.width),
    top: within(top - frame.top, frame.bottom - frame.top - size.height),
  }
}

/** The least room that a menu keeps right of its corner and below it. */
const ROOM = { x: 160, y: 200 }

/** Positions a long-press menu inside `frame`: its top left corner at the pointer, as far as it fits. */
export function menuPlaceAt({ x, y }: { x: number; y: number }, size: Size, frame: Box) {
  const left = Math.min(x, frame.right - Math.max(ROOM.x, size.width + MARGIN))
  const top = Math.min(y, frame.bottom - Math.max(ROOM.y, size.height + MARGIN))
  return { left: Math.max(0, left - frame.left), top: Math.max(0, top - frame.top) }
}
