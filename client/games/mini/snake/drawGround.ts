import { type Brush, box, withStops } from './brush.ts'
import type { Look } from './looks.ts'
import type { Grid } from './rules.ts'

function drawGridMarks(brush: Brush, { style, colour }: Look['grid'], { columns, rows }: Grid, cell: number) {
  if (style === 'lines') {
    for (let x = 1; x < columns; x++) box(brush, colour, x * cell, 0, 1, rows * cell)
    for (let y = 1; y < rows; y++) box(brush, colour, 0, y * cell, columns * cell, 1)
    return
  }
  const dot = Math.max(1, Math.round(cell * 0.1))
  for (let x = 0.5; x < columns; x++) {
    for (let y = 0.5; y < rows; y++) box(brush, colour, x * cell - dot / 2, y * cell - dot / 2, dot)
  }
}

export function drawGround(brush: Brush, look: Look, grid: Grid, cell: number) {
  const [width, height] = [grid.columns * cell, grid.rows * cell]
  const [shorter, longer] = [Math.min(width, height), Math.max(width, height)]
  const cover = (fill: string | CanvasGradient) => box(brush, fill, 0, 0, width, height)
  const wallGlow = (rgb: string, opacity: number, ...line: [number, number, number, number]) =>
    cover(withStops(brush.createLinearGradient(...line), [`rgba(${rgb},${opacity})`, `rgba(${rgb},0)`]))

  const light = brush.createRadialGradient(
    width / 2,
    height * 0.28,
    0,
    width / 2,
    height * 0.55,
    longer * 0.95,
  )
  cover(look.ground.mode === 'solid' ? look.ground.colour : withStops(light, look.ground.colours, 0.55))
  drawGridMarks(brush, look.grid, grid, cell)
  if (look.edge === 'neon') {
    wallGlow('77,255,195', 0.22, 0, 0, cell / 2, 0)
    wallGlow('77,255,195', 0.22, width, 0, width - cell / 2, 0)
    wallGlow('60,150,255', 0.2, 0, 0, 0, cell * 0.45)
    wallGlow('60,150,255', 0.2, 0, height, 0, height - cell * 0.45)
  }
  if (look.edge === 'plain') {
    Object.assign(brush, { strokeStyle: 'rgba(120,140,200,.22)', lineWidth: 2 })
    brush.strokeRect(1, 1, width - 2, height - 2)
  }
  if (look.vignette) {
    const shade = brush.createRadialGradient(
      width / 2,
      height / 2,
      shorter * 0.28,
      width / 2,
      height / 2,
      longer * 0.72,
    )
    cover(withStops(shade, ['transparent', look.vignette]))
  }
}
