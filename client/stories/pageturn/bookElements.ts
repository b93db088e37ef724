/*
 * Builds the book's static element tree, two mirrored sides around a shared pages layer, and
 * returns the parts that others fill, listen on or draw. Nothing is attached to the document here;
 * the caller has to insert the frame.
 */
import { otherSide, type Side } from './positions.ts'
import { awayFrom, black, makeElement, makeFill, makeLayer, makeOverlay, PAPER } from './styling.ts'

function makeSide(document: Document, side: Side) {
  const outwards = awayFrom(otherSide(side))
  // Each repeat is 2.5px long, a dark line of 1px and then 1.5px of gap, so the stack looks like
  // the edges of many sheets.
  const pageLines = `repeating-linear-gradient(${outwards}, ${black(0.13)} 0 1px, transparent 1px 2.5px)`
  const stack = makeElement(document, 'grabfold-stack', {
    pointerEvents: 'none',
    backgroundColor: `var(--grabfold-edge, ${PAPER})`,
    backgroundImage: `${pageLines}, linear-gradient(${outwards}, ${black(0.04)}, ${black(0.22)})`,
  })
  stack.setAttribute('aria-hidden', 'true')
  const handle = makeElement(document, 'grabfold-block-handle', { cursor: 'grab' })
  const cell = makeElement(document, 'grabfold-page', { overflow: 'hidden', background: PAPER })
  const slot = makeLayer(document, 'grabfold-slot')
  const gutter = makeFill(document, 'grabfold-gutter')
  // The gutter follows the slot as a sibling, so replacing the slot's content leaves it in place.
  cell.append(slot, gutter)
  for (const element of [stack, handle, cell]) element.dataset.side = side
  return { stack, handle, cell, slot, gutter }
}

/** The book's element tree. Its class names and data attributes are what hosts style. */
export function makeBookElements(document: Document) {
  const frame = makeElement(document, 'grabfold-frame', {
    position: 'relative',
    width: '100%',
    overflowX: 'clip',
  })
  const book = makeElement(document, 'grabfold', { userSelect: 'none', webkitUserSelect: 'none' })
  book.setAttribute('role', 'region')
  book.setAttribute('aria-roledescription', 'book')
  const stage = makeLayer(document, 'grabfold-stage')
  const pages = makeElement(document, 'grabfold-pages', {})
  const label = makeOverlay(document, 'grabfold-block-label', {
    zIndex: '4',
    display: 'none',
    translate: '-50% -50%',
  })
  const left = makeSide(document, 'left')
  const right = makeSide(document, 'right')
  pages.append(left.cell, right.cell)
  // The handles and the label come after the pages, outside the page cells, whose overflow is
  // hidden.
  stage.append(left.stack, right.stack, pages, left.handle, right.handle, label)
  book.append(stage)
  frame.append(book)
  return { frame, book, stage, pages, label, left, right }
}

/**
 * Derived from the builder, so an element added to its result shows up in the type as well.
 */
export type BookElements = ReturnType<typeof makeBookElements>
