// The coil and the claw head that hang from the trolley.
import { fixed, shift, styleWriter, svg, turn } from './elements.ts'
import { cableLength } from './stage.ts'

const HEAD_SCALE = 2.5
/**
 * The point of the head's drawing that sits on the end of the cable, in the drawing's own units.
 */
const ATTACH = { x: 20.6, y: 8.9 }
/**
 * Equals the first point of `FINGER`, so a finger turns about its upper end.
 */
const PIVOT = '20.6 22.7'
const FINGER = 'M20.6 22.7L12.4 25.6L9.8 32.5L14 38.8'

/**
 * Drawn 100 units high, so that `draw` can stretch it by `cable / 100`. The 13 corners alternate
 * between x 3 and 15 from y 8.46 to 91.54, and the non-scaling stroke keeps the line's width under
 * that stretch.
 */
function coil() {
  const waves = Array.from(
    { length: 13 },
    (_, wave) => `L${wave % 2 ? 15 : 3} ${fixed(5 + (wave + 0.5) * (90 / 13))}`,
  )
  return svg('path', {
    d: `M9 0V5${waves.join('')}L9 95V100`,
    fill: 'none',
    stroke: '#9A9FA8',
    'stroke-width': 2.2,
    'stroke-linejoin': 'round',
    'vector-effect': 'non-scaling-stroke',
  })
}

/**
 * Two nested groups: the inner one holds the mirroring, while `draw` sets the rotation on the
 * outer one without overwriting it.
 */
const finger = (transform = '') =>
  svg(
    'g',
    {},
    svg(
      'g',
      { fill: 'none', 'stroke-linecap': 'round', 'stroke-linejoin': 'round', transform },
      svg('path', { d: FINGER, stroke: '#808596', 'stroke-width': 2.6 }),
      svg('path', { d: FINGER, stroke: '#3D4459', 'stroke-width': 0.6 }),
    ),
  )

function body() {
  const band = (width: number, y: number, height: number) => ({
    x: ATTACH.x - width / 2,
    y,
    width,
    height,
    rx: 0.8,
  })
  const red = { fill: '#DE2121', stroke: '#851313', 'stroke-width': 0.5 }
  return [
    svg('circle', { cx: ATTACH.x, cy: 10.4, r: 1.5, fill: 'none', stroke: '#666D85' }),
    svg('rect', { ...band(3.4, 12, 8), fill: '#3D4459' }),
    svg('rect', { ...band(6, 13.6, 2), ...red }),
    svg('circle', { cx: ATTACH.x, cy: 22.2, r: 4, fill: '#B4B9C4' }),
    svg('rect', { ...band(9, 17.8, 2.4), ...red }),
    svg('circle', { cx: ATTACH.x, cy: 22.7, r: 1.1, fill: '#3D4459' }),
  ]
}

export function createRig() {
  // The mirroring maps x to 41.2 - x. The pivot at 20.6 stays where it is, and a joint at 12.4
  // goes to 28.8.
  const [spring, left, right] = [coil(), finger(), finger(`translate(${2 * ATTACH.x} 0) scale(-1 1)`)]
  const head = svg('g', {}, left, right, ...body())
  const element = svg('svg', { class: 'cc-rig', width: 36, 'aria-hidden': 'true' }, spring, head)
  const place = styleWriter(element, 'transform')
  // NaN equals nothing, itself included, so the first `draw` is certain to set the attributes.
  let drawn = { y: Number.NaN, close: Number.NaN }

  function draw({ x, y, close }: { x: number; y: number; close: number }, angle: number) {
    place(`${shift(x)} ${turn(angle)}`)
    // Moving sideways or swinging changes the style alone; the attributes below depend on `y` and
    // `close`.
    if (y === drawn.y && close === drawn.close) return
    drawn = { y, close }
    const cable = cableLength(y)
    // The height and the view box grow together, so one unit stays one pixel; the 70 leaves room
    // for the head below the cable.
    element.setAttribute('height', fixed(cable + 70))
    element.setAttribute('viewBox', `0 0 36 ${fixed(cable + 70)}`)
    spring.setAttribute('transform', `translate(9 0) scale(1 ${fixed(cable / 100, 3)})`)
    // Read from right to left: the attachment point goes to the origin, the head is enlarged
    // around it, and the result moves to the cable's end at x 18.
    head.setAttribute(
      'transform',
      `translate(18 ${fixed(cable)}) scale(${HEAD_SCALE}) translate(${-ATTACH.x} ${-ATTACH.y})`,
    )
    // Negative is anticlockwise on screen, which swings the left finger inwards
    left.setAttribute('transform', `rotate(${fixed(-15 * close)} ${PIVOT})`)
    // The mirroring lies inside this rotation and doesn't reverse it, so the right finger needs
    // the opposite sign.
    right.setAttribute('transform', `rotate(${fixed(15 * close)} ${PIVOT})`)
  }

  return { element, draw }
}
