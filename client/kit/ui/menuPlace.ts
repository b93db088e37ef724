interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

const MARGIN = 12
const GAP = 4

/** Where a menu stands inside `frame`: under its anchor, above it when only there is room, and never past an edge. */
export function menuPlace(anchor: Box, size: { width: number; height: number }, frame: Box) {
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
