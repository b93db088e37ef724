/** How far a point lies outside a shape; negative inside. The drawing is 100 units wide. */
export type Shape = (x: number, y: number) => number

/**
 * An estimate of the distance, exact for circles: there it reduces to the distance from the centre
 * minus r.
 */
export const ellipse =
  (cx: number, cy: number, rx: number, ry: number): Shape =>
  (x, y) => {
    const dx = x - cx
    const dy = y - cy
    const inner = Math.hypot(dx / rx, dy / ry)
    const slope = Math.hypot(dx / (rx * rx), dy / (ry * ry))
    // At the centre the formula would be 0 / 0, so the smaller radius stands in as the depth.
    return slope === 0 ? -Math.min(rx, ry) : (inner * (inner - 1)) / slope
  }

export const circle = (cx: number, cy: number, r: number): Shape => ellipse(cx, cy, r, r)

/**
 * Measures to a box shrunk by `corner`, then takes the corner off again. With width and height 10
 * and corner 2, the centre gives -3 - 2 = -5, and a point 8 to the right 5 - 2 = 3.
 */
export const box =
  (cx: number, cy: number, width: number, height: number, corner: number): Shape =>
  (x, y) => {
    const dx = Math.abs(x - cx) - width / 2 + corner
    const dy = Math.abs(y - cy) - height / 2 + corner
    return Math.hypot(Math.max(dx, 0), Math.max(dy, 0)) + Math.min(Math.max(dx, dy), 0) - corner
  }

/** A brush stroke through three points, thin at both ends. */
export function stroke(points: [x: number, y: number][], width: number): Shape {
  // The middle point bends the curve without lying on it, as in a quadratic Bézier curve. Missing
  // points repeat the one before.
  const [a = [0, 0], b = a, c = b] = points
  const steps = 10
  const path = Array.from({ length: steps + 1 }, (_, step) => {
    const t = step / steps
    const at = (place: 0 | 1) => (1 - t) ** 2 * a[place] + 2 * t * (1 - t) * b[place] + t * t * c[place]
    return { x: at(0), y: at(1), r: (width / 2) * (0.45 + 0.55 * Math.sin(Math.PI * t)) }
  })
  return (x, y) => {
    let near = Number.POSITIVE_INFINITY
    path.slice(1).forEach((to, place) => {
      const from = path[place] ?? to
      const [dx, dy] = [to.x - from.x, to.y - from.y]
      // Clamped to the segment's ends; `|| 1` avoids 0 / 0 when two points coincide.
      const along = Math.min(
        Math.max(((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1), 0),
        1,
      )
      const distance = Math.hypot(x - from.x - dx * along, y - from.y - dy * along)
      near = Math.min(near, distance - from.r - (to.r - from.r) * along)
    })
    return near
  }
}

/**
 * Without any shapes this is Infinity, so nothing is covered.
 */
export const joined =
  (...shapes: Shape[]): Shape =>
  (x, y) =>
    Math.min(...shapes.map((shape) => shape(x, y)))

/**
 * Negating the hole swaps its inside and outside; the larger distance then keeps only points that
 * satisfy both.
 */
export const without =
  (shape: Shape, hole: Shape): Shape =>
  (x, y) =>
    Math.max(shape(x, y), -hole(x, y))

export const within =
  (shape: Shape, frame: Shape): Shape =>
  (x, y) =>
    Math.max(shape(x, y), frame(x, y))
