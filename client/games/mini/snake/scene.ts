import { pick } from '../../../kit/chance.ts'
import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import { element } from '../frame/page.ts'
import { box, disc, glowing, sizedBrush } from './brush.ts'
import { foodPicture } from './drawFood.ts'
import { drawGround } from './drawGround.ts'
import { centreOf, drawSnake } from './drawSnake.ts'
import { inRed, type Look } from './looks.ts'
import type { Cell, Game, Grid } from './rules.ts'

const PARTICLES_PER_FOOD = 14
const FLASH_MS = 900

interface Particle extends Cell {
  speed: Cell
  radius: number
  life: number
  fade: number
  colour: string
}

/** The board for one skin and size. The ground has a canvas of its own and is drawn only once. */
export function openScene(look: Look, grid: Grid, cell: number) {
  const board = element('board')
  const [width, height] = [grid.columns * cell, grid.rows * cell]
  Object.assign(board.style, { width: `${width}px`, height: `${height}px`, translate: '' })
  drawGround(sizedBrush(element('ground'), width, height), look, grid, cell)
  const brush = sizedBrush(element('actors'), width, height)
  const food = foodPicture(look.food, cell)
  let particles: Particle[] = []
  let popups: (Cell & { life: number })[] = []
  let pulse = 0
  let flash = 0
  let shake = 0

  function newParticle(from: Cell): Particle {
    const angle = Math.random() * 2 * Math.PI
    const speed = ((0.6 + Math.random() * 1.6) * cell) / 10
    return {
      ...from,
      speed: { x: Math.cos(angle) * speed, y: Math.sin(angle) * speed },
      radius: cell * (0.06 + Math.random() * 0.1),
      life: 1,
      fade: 0.045 + Math.random() * 0.04,
      colour: pick(look.particles, Math.random) ?? '',
    }
  }

  function drawShake() {
    if (shake === 0) return
    shake = shake * 0.88 < 0.02 ? 0 : shake * 0.88
    const offset = () => `${(Math.random() - 0.5) * shake * cell * 0.35}px`
    board.style.translate = `${offset()} ${offset()}`
  }

  function drawFood(at: Cell) {
    const { x, y } = centreOf(at, cell)
    const side = food.side * (look.food === 'block' ? 1 : 1 + 0.09 * Math.sin(pulse / 320))
    brush.drawImage(food.canvas, x - side / 2, y - side / 2, side, side)
  }

  function drawParticles(ms: number) {
    for (const particle of particles) {
      const { x, y, radius, life, colour } = particle
      brush.globalAlpha = life
      if (look.snake.style === 'block') box(brush, colour, x - radius, y - radius, 2 * radius)
      else disc(brush, colour, x, y, radius * (0.4 + life))
      for (const axis of ['x', 'y'] as const) {
        particle[axis] += particle.speed[axis] * ms * 0.06
        particle.speed[axis] *= 0.97
      }
      particle.life -= particle.fade * ms * 0.36
    }
    particles = particles.filter(({ life }) => life > 0)
  }

  function drawPopups(ms: number) {
    for (const popup of popups) {
      brush.globalAlpha = Math.min(1, 1.8 * popup.life)
      Object.assign(brush, {
        font: `bold ${cell * 0.8}px sans-serif`,
        textAlign: 'center',
        textBaseline: 'middle',
        fillStyle: look.popup.colour,
      })
      glowing(brush, 'rgba(255,190,60,.85)', look.popup.glow, () =>
        brush.fillText('+1', popup.x, popup.y - (1 - popup.life) * 1.5 * cell),
      )
      popup.life -= ms * 0.0016
    }
    popups = popups.filter(({ life }) => life > 0)
  }

  return {
    celebrate(at: Cell) {
      const centre = centreOf(at, cell)
      particles.push(...Array.from({ length: PARTICLES_PER_FOOD }, () => newParticle(centre)))
      popups.push({ ...centre, life: 1 })
    },
    crash() {
      if (prefersReducedMotion()) return
      flash = shake = 1
    },
    /** `ms` is the time since the previous frame. */
    draw(game: Game, ms: number) {
      pulse += ms
      brush.clearRect(0, 0, width, height)
      drawShake()
      if (game.food) drawFood(game.food)
      const isRed = flash > 0 && Math.floor(flash * 6) % 2 === 0
      drawSnake(brush, isRed ? inRed(look.snake) : look.snake, game, cell)
      flash = Math.max(0, flash - ms / FLASH_MS)
      drawParticles(ms)
      drawPopups(ms)
      brush.globalAlpha = 1
    },
  }
}
