import { h, type VNode } from 'vue'

const shapes = ['svg', 'g', 'path', 'circle', 'ellipse', 'rect', 'line', 'polyline', 'polygon', 'span']

const attributes = new Set(
  (
    'viewBox width height fill stroke stroke-width stroke-linecap stroke-linejoin stroke-dasharray opacity ' +
    'fill-opacity stroke-opacity fill-rule clip-rule transform d points cx cy r rx ry x y x1 y1 x2 y2'
  ).split(' '),
)

/** A path, number, colour or variable; nothing that names an address. */
const isPlain = (value: string) => !/url|:|\\/i.test(value)

function pieceOf(node: Node): VNode | string {
  if (!(node instanceof Element)) return node.textContent ?? ''
  const name = node.localName
  if (!shapes.includes(name)) return node.textContent ?? ''
  const kept = [...node.attributes].filter(({ name: one, value }) => attributes.has(one) && isPlain(value))
  return h(name, Object.fromEntries(kept.map(({ name: one, value }) => [one, value])), piecesOf(node))
}

const piecesOf = (parent: Node) => [...parent.childNodes].map(pieceOf)

/**
 * An icon as a stored layout has it: markup that may come from a backup, the phone or a list of games. Only its shapes
 * and texts are drawn, built anew, so nothing in it can run or load.
 */
export function StoredIcon({ markup }: { markup: string }) {
  // A document of its own: its scripts don't run and its pictures don't load
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  return h('span', { class: 'stored-icon', 'aria-hidden': 'true' }, piecesOf(body))
}
StoredIcon.props = ['markup']
