// The shapes of the book. x runs across the spread from the spine, y through the thickness, z along the spine.
import { ExtrudeGeometry, Group, type Material, Mesh, PlaneGeometry, Shape, Vector2 } from 'three'

const QUARTER = Math.PI / 2

/** The height of a page at `t` of its width: it sinks into the gutter, swells across the middle and lifts at the edge. */
const curlY = (t: number) =>
  0.0052 - 0.0042 * Math.exp(-((6.2 * t) ** 2)) + 0.0128 * (4 * t * (1 - t)) ** 1.4 + 0.0075 * t ** 6

export function pageSurf(width: number, length: number, side: 1 | -1) {
  const geometry = new PlaneGeometry(width, length, 120, 10)
    .rotateX(-QUARTER)
    .translate((side * width) / 2, 0, 0)
  const points = geometry.getAttribute('position')
  for (let i = 0; i < points.count; i++) points.setY(i, curlY(Math.min(1, Math.abs(points.getX(i)) / width)))
  geometry.computeVertexNormals()
  return geometry
}

export function plateGeo(width: number, length: number, thickness: number, bevel = 0.0035, radius = 0.006) {
  const halfWidth = width / 2 - bevel
  const halfLength = length / 2 - bevel
  const r = Math.min(radius, halfWidth - 0.001, halfLength - 0.001)
  const x = halfWidth - r
  const y = halfLength - r
  // Each arc is joined to the one before it by a straight line
  const outline = new Shape()
    .absarc(x, y, r, 0, QUARTER)
    .absarc(-x, y, r, QUARTER, 2 * QUARTER)
    .absarc(-x, -y, r, 2 * QUARTER, 3 * QUARTER)
    .absarc(x, -y, r, 3 * QUARTER, 4 * QUARTER)
  const depth = Math.max(0.001, thickness - 2 * bevel)
  return new ExtrudeGeometry(outline, {
    depth,
    bevelThickness: bevel,
    bevelSize: bevel,
    bevelSegments: 2,
    curveSegments: 4,
  })
    .translate(0, 0, -depth / 2)
    .rotateX(-QUARTER)
}

export const withShadows = (mesh: Mesh, castShadow = true, receiveShadow = true) =>
  Object.assign(mesh, { castShadow, receiveShadow })

export function blockGroup(
  width: number,
  length: number,
  thickness: number,
  paper: Material,
  edge: Material,
) {
  const gap = 0.0004
  const foreEdge = new PlaneGeometry(length, thickness).rotateY(QUARTER).translate(width / 2 + gap, 0, 0)
  const end = (turn: number) =>
    new PlaneGeometry(width, thickness).translate(0, 0, length / 2 + gap).rotateY(turn)
  return new Group().add(
    withShadows(new Mesh(plateGeo(width, length, thickness, 0.0042, 0.004), paper)),
    withShadows(new Mesh(foreEdge, edge), true, false),
    new Mesh(end(0), edge),
    new Mesh(end(Math.PI), edge),
  )
}

export function spineMesh(material: Material) {
  const outer = Array.from({ length: 27 }, (_, i) => {
    const angle = (Math.PI * i) / 26
    return new Vector2(-0.056 * Math.sin(angle), -0.002 - 0.15 * Math.cos(angle))
  })
  const inner = outer.map(({ x, y }) => new Vector2(x + 0.008, y)).reverse()
  const geometry = new ExtrudeGeometry(new Shape([...outer, ...inner]), { depth: 1.32, bevelEnabled: false })
  geometry.translate(0, 0, -0.66)
  const points = geometry.getAttribute('position')
  const builtHeights = Array.from({ length: points.count }, (_, i) => points.getY(i))

  /** 0 is the round spine of the closed book; at 1 it lies flat under the pages. */
  function apply(flattening: number) {
    for (const [i, y] of builtHeights.entries()) points.setY(i, y * (1 - flattening) - 0.018 * flattening)
    points.needsUpdate = true
    geometry.computeVertexNormals()
  }
  return Object.assign(withShadows(new Mesh(geometry, material)), { apply })
}
