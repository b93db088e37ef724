// Style texts and elements of the book. The texts are written on every frame, so their decimals are fixed.
import type { Band, Placement, Point } from './geometry.ts'
import type { Side } from './positions.ts'

type Styles = Partial<Record<keyof CSSStyleDeclaration & string, string>>

export const PAPER = 'var(--grabfold-paper, #fbf8f1)'

export const px = (length: number) => `${length.toFixed(2)}px`

export const black = (alpha: number) => `rgba(0, 0, 0, ${alpha.toFixed(3)})`

export const awayFrom = (side: Side) => (side === 'left' ? 'to right' : 'to left')

export const placementText = ({ x, y, angle }: Placement) =>
  `translate(${px(x)}, ${px(y)}) rotate(${angle.toFixed(4)}rad)`

export function clipPolygonText(points: Point[]): string {
  if (points.length < 3) return 'polygon(0 0, 0 0, 0 0)'
  return `polygon(${points.map(({ x, y }) => `${px(x)} ${px(y)}`).join(', ')})`
}

/** The shade of a page beside its spine. */
export function gutterGradientText(spine: Side, strength: number): string {
  if (strength <= 0) return 'none'
  return `linear-gradient(${awayFrom(spine)}, ${black(strength)} 0, ${black(strength * 0.34)} 8%, transparent 24%)`
}

export function setStyles(element: HTMLElement, styles: Styles) {
  Object.assign(element.style, styles)
}

export function applyBand(element: HTMLElement, band: Band, backgroundImage: string) {
  setStyles(element, {
    width: px(band.span),
    height: px(band.length),
    transform: placementText(band),
    backgroundImage,
  })
}

export function makeElement(document: Document, className: string, styles: Styles, tag = 'div'): HTMLElement {
  const element = document.createElement(tag)
  element.className = className
  setStyles(element, { position: 'absolute', left: '0', top: '0', ...styles })
  return element
}

/** An element that fills its parent. */
export function makeLayer(document: Document, className: string, styles: Styles = {}): HTMLElement {
  return makeElement(document, className, { width: '100%', height: '100%', ...styles })
}

/** A layer of shading, which lets the pointer through. */
export function makeFill(document: Document, className: string, styles: Styles = {}): HTMLElement {
  return makeLayer(document, className, { pointerEvents: 'none', ...styles })
}

/** A span without a size of its own, which lets the pointer through. */
export function makeOverlay(document: Document, className: string, styles: Styles = {}): HTMLElement {
  return makeElement(document, className, { pointerEvents: 'none', ...styles }, 'span')
}

const STYLE_ID = 'grabfold-styles'

// :where() has no specificity, so any rule of the host wins
const rules = `
:where(.grabfold[data-dragging="true"], .grabfold[data-dragging="true"] *) { cursor: grabbing !important; }
:where(.grabfold:focus-visible) { outline: 2px solid Highlight; outline-offset: 4px; }
:where(.grabfold-block-label) {
  padding: 5px 7px; border-radius: 999px; background: rgba(0, 0, 0, 0.72); color: #fff;
  font: 600 12px/1 system-ui, sans-serif; white-space: nowrap;
}`

export function injectGrabfoldStyles(document: Document) {
  if (document.getElementById(STYLE_ID)) return
  const style = document.createElement('style')
  style.id = STYLE_ID
  style.textContent = rules
  document.head.append(style)
}
