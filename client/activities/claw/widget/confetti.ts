/*
 * Builds one burst of confetti from a fixed table. Each piece carries its offset and turn as
 * custom properties for the stylesheet to animate, and each call makes new elements, so a later
 * burst doesn't reuse finished ones.
 */
import { div } from './elements.ts'

const PIECES = [
  { dx: -44, dy: -54, turn: -150, colour: '#34c759', delay: 0 },
  { dx: -30, dy: -66, turn: 120, colour: '#ffd60a', delay: 0.05 },
  { dx: -14, dy: -76, turn: -80, colour: '#5cd679', delay: 0.02 },
  { dx: 2, dy: -80, turn: 60, colour: '#5a93c9', delay: 0.07 },
  { dx: 16, dy: -74, turn: -130, colour: '#ffb340', delay: 0.03 },
  { dx: 30, dy: -64, turn: 100, colour: '#a8e6b8', delay: 0.06 },
  { dx: 44, dy: -52, turn: -110, colour: '#34c759', delay: 0.01 },
  { dx: -54, dy: -36, turn: 90, colour: '#e58ab0', delay: 0.09 },
  { dx: 54, dy: -34, turn: -70, colour: '#5a93c9', delay: 0.08 },
]

export function createConfetti() {
  const pieces = PIECES.map(({ dx, dy, turn, colour, delay }, index) => {
    // Odd indexes become dots, so the shapes alternate along the table.
    const piece = div(index % 2 ? 'cc-confetti-piece cc-confetti-piece--dot' : 'cc-confetti-piece')
    piece.style.cssText = `--dx:${dx}px;--dy:${dy}px;--turn:${turn}deg;background:${colour};animation-delay:${delay}s`
    return piece
  })
  return div('cc-confetti', ...pieces)
}
