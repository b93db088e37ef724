import { create, element } from './page.ts'

/** Lays out the empty slots of a board of `size` × `size` cells. `place` moves an element onto a cell. */
export function layOutGrid(board: HTMLElement, side: number, size: number, gap: number) {
  const cell = Math.max(1, Math.floor((side - gap * (size + 1)) / size))
  board.style.setProperty('--cell', `${cell}px`)
  board.style.setProperty('--gap', `${gap}px`)
  function place<T extends HTMLElement>(piece: T, index: number) {
    const [column, row] = [index % size, Math.floor(index / size)]
    piece.style.translate = `${column * (cell + gap)}px ${row * (cell + gap)}px`
    return piece
  }
  element('slots').replaceChildren(
    ...Array.from({ length: size * size }, (_, index) => place(create('div', 'slot'), index)),
  )
  return { cell, place }
}
