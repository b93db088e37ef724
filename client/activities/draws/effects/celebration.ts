// Particles over the whole screen. They outlive the component that started them.
import { layerRoot } from '../../../kit/ui/layers/layers.ts'
import './celebration.css'
import { between } from '../../../kit/chance.ts'

/**
 * Taken in turn by particle number: number 7 gets the first colour again.
 */
const palette = ['#f3cf6a', '#e8836b', '#8fbf6a', '#6fb1d6', '#c792d6', '#f2a6b3', '#f0a04b']
/**
 * The timers of particles that are still on the page, kept so that clearCelebration can cancel
 * them.
 */
const removals = new Set<ReturnType<typeof setTimeout>>()

function addParticle(className: string, number: number, lifeMs: number, style: Record<string, string>) {
  const particle = document.createElement('span')
  particle.className = className
  particle.style.background = palette[number % palette.length] ?? ''
  // setProperty also accepts custom properties such as --x, which plain assignment to the style
  // object would not set.
  for (const [name, value] of Object.entries(style)) particle.style.setProperty(name, value)
  layerRoot().append(particle)
  const removal = setTimeout(() => {
    particle.remove()
    removals.delete(removal)
  }, lifeMs)
  removals.add(removal)
}

function addDot(number: number, farthest: number) {
  // A random angle and distance become a sideways and a vertical offset: a quarter turn at
  // distance 100 gives about 0px and 100px.
  const direction = between(0, 2 * Math.PI)
  const distance = between(60, farthest)
  addParticle('celebrate-dot', number, 1100, {
    '--size': `${between(4, 10)}px`,
    '--x': `${Math.cos(direction) * distance}px`,
    '--y': `${Math.sin(direction) * distance}px`,
  })
}

function addConfetti(number: number) {
  const width = between(5, 12)
  // The life of 5200 ms must outlast the longest animation, 4.5 s after a delay of 0.4 s, or
  // pieces would vanish on the way.
  addParticle('celebrate-confetti', number, 5200, {
    left: `${between(4, 96)}%`,
    width: `${width}px`,
    height: `${width * between(0.4, 1)}px`,
    'border-radius': Math.random() < 0.5 ? '50%' : '3px',
    'animation-duration': `${between(2.5, 4.5)}s`,
    'animation-delay': `${between(0, 0.4)}s`,
    '--x': `${between(-100, 100)}px`,
    '--turn': `${between(-360, 360)}deg`,
  })
}

/**
 * A rare win throws 14 dots; an epic one throws 26 that may fly farther, plus 30 pieces of
 * confetti. Any other rarity shows nothing.
 */
export function celebrate(rarity: string) {
  if (rarity === 'rare') for (let dot = 0; dot < 14; dot++) addDot(dot, 180)
  if (rarity !== 'epic') return
  for (let dot = 0; dot < 26; dot++) addDot(dot, 240)
  for (let piece = 0; piece < 30; piece++) addConfetti(piece)
}

export function clearCelebration() {
  for (const removal of removals) clearTimeout(removal)
  removals.clear()
  // Particles are found by class, so a new kind of particle must be added to this selector.
  for (const particle of document.querySelectorAll('.celebrate-dot, .celebrate-confetti')) particle.remove()
}
