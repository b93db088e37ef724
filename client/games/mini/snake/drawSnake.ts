import { steps } from '../frame/input.ts'
import { type Brush, box, disc, glowing, withStops } from './brush.ts'
import type { SnakeLook } from './looks.ts'
import type { Cell, Game } from './rules.ts'

export const centreOf = ({ x, y }: Cell, cell: number) => ({ x: (x + 0.5) * cell, y: (y + 0.5) * cell })

function drawEyes(brush: Brush, look: SnakeLook, { snake, heading }: Game, cell: number) {
  const head = centreOf(snake[0], cell)
  const ahead = steps[heading]
  const unit = cell * (look.style === 'flat' ? 0.95 : 1)
  const radius = unit * 0.105
  for (const side of [-1, 1]) {
    const across = { x: -ahead.y * side, y: ahead.x * side }
    const x = head.x + (ahead.x * 0.1 + across.x * 0.19) * unit
    const y = head.y + (ahead.y * 0.1 + across.y * 0.19) * unit
    if (look.style === 'block') box(brush, look.eyes, x - radius, y - radius, 2 * radius)
    else disc(brush, look.eyes, x, y, radius)
    if (!look.highlight) continue
    const shift = (axis: 'x' | 'y') => (ahead[axis] * 0.3 + across[axis] * 0.34) * radius
    disc(brush, look.highlight, x + shift('x'), y + shift('y'), radius * 0.42)
  }
}

function drawSnakeBlock(brush: Brush, look: SnakeLook, snake: Cell[], cell: number) {
  for (const [index, { x, y }] of [...snake.entries()].reverse()) {
    const colour = index === 0 ? look.head : look.body[index < snake.length * 0.6 ? 1 : 2]
    box(brush, look.border ?? colour, x * cell, y * cell, cell)
    box(brush, colour, x * cell + 1, y * cell + 1, cell - 2)
  }
}

function drawSnakeLine(brush: Brush, look: SnakeLook, snake: Game['snake'], cell: number) {
  const points = snake.map((part) => centreOf(part, cell))
  const head = centreOf(snake[0], cell)
  const tail = points.at(-1) ?? head
  const isGlowing = look.style === 'glow'
  brush.lineCap = brush.lineJoin = 'round'
  // A gradient of no length draws nothing
  brush.strokeStyle =
    head.x === tail.x && head.y === tail.y
      ? look.body[0]
      : withStops(brush.createLinearGradient(head.x, head.y, tail.x, tail.y), look.body, 0.6)
  brush.beginPath()
  for (const { x, y } of points) brush.lineTo(x, y)
  if (isGlowing) Object.assign(brush, { globalAlpha: 0.3, lineWidth: cell * 1.06 }).stroke()
  Object.assign(brush, { globalAlpha: 1, lineWidth: cell * 0.8 }).stroke()
  glowing(brush, look.glow, cell * 1.15, () =>
    disc(brush, look.head, head.x, head.y, cell * (isGlowing ? 0.48 : 0.47)),
  )
  if (!look.dots) return
  for (const { x, y } of points.slice(1, -1)) disc(brush, look.dots, x, y, cell * (isGlowing ? 0.072 : 0.055))
}

export function drawSnake(brush: Brush, look: SnakeLook, game: Game, cell: number) {
  if (look.style === 'block') drawSnakeBlock(brush, look, game.snake, cell)
  else drawSnakeLine(brush, look, game.snake, cell)
  drawEyes(brush, look, game, cell)
}
