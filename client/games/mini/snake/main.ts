import { deviceStorage } from '../../../kit/storage.ts'
import { type Direction, directionOfKey, onDrag, swipeDirection } from '../frame/input.ts'
import { create, element, onClick, onLayoutChange, showTexts } from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import { countOf } from '../frame/stored.ts'
import { lookOf } from './looks.ts'
import { cellSideFor, type Game, gridFor, newGame, setDir, step, stepInterval } from './rules.ts'
import { openScene } from './scene.ts'
import { playSound, switchSoundOn } from './sound.ts'

const BEST_KEY = 'rerev_snake_best'
const COUNT_MS = 700
const END_PANEL_MS = 640
const LONGEST_FRAME_MS = 60

const stage = element('stage')
let state: 'ready' | 'count' | 'run' | 'pause' | 'over' = 'ready'
let best = countOf(deviceStorage.text(BEST_KEY))
let game: Game
let scene: ReturnType<typeof openScene>
let count = 0
/** Frame time that no step or count has used yet. */
let waitedMs = 0
let lastFrameAt: number | undefined

function enter(next: typeof state) {
  state = next
  waitedMs = 0
  document.body.dataset.state = state
  element('start-panel').hidden = state !== 'ready'
  element('pause-panel').hidden = state !== 'pause'
  element('end').hidden = true
  element('counter').hidden = state !== 'count'
  element('pause').hidden = state === 'ready' || state === 'over'
  for (const id of ['pause', 'centre']) element(id).ariaLabel = state === 'pause' ? '继续' : '暂停'
}

const showStats = () => showTexts({ score: game.score, best, length: game.score + 3 })

/** At once, since the player may leave before the game ends. */
function keepBest() {
  if (game.score <= best) return
  best = game.score
  deviceStorage.setText(BEST_KEY, String(best))
}

function rescale() {
  const cell = cellSideFor(game, stage.clientWidth, stage.clientHeight)
  scene = openScene(lookOf(document.body.dataset.skin), game, cell)
}

function reset() {
  game = newGame(gridFor(stage.clientWidth, stage.clientHeight), Math.random)
  rescale()
  showStats()
}

function showCount(value: number) {
  count = value
  if (count === 0) enter('run')
  else element('counter').replaceChildren(create('span', '', String(count)))
}

function start() {
  switchSoundOn()
  reset()
  enter('count')
  showCount(3)
  playSound('start')
}

function togglePause() {
  if (state !== 'run' && state !== 'pause') return
  enter(state === 'run' ? 'pause' : 'run')
  lastFrameAt = undefined
}

function gameOver() {
  enter('over')
  scene.crash()
  playSound('die')
  showTexts({ 'end-score': game.score, 'end-best': best })
  setTimeout(() => {
    element('end').hidden = state !== 'over'
  }, END_PANEL_MS)
}

function advance() {
  const outcome = step(game, Math.random)
  if (outcome === 'died') gameOver()
  if (outcome !== 'ate') return
  scene.celebrate(game.snake[0])
  playSound('eat')
  keepBest()
  showStats()
}

function frame(now: number) {
  requestAnimationFrame(frame)
  const ms = lastFrameAt === undefined ? 16 : Math.min(LONGEST_FRAME_MS, now - lastFrameAt)
  lastFrameAt = now
  waitedMs += ms
  if (state === 'count' && waitedMs >= COUNT_MS) {
    waitedMs -= COUNT_MS
    showCount(count - 1)
  }
  while (state === 'run' && waitedMs >= stepInterval(game.score)) {
    waitedMs -= stepInterval(game.score)
    advance()
  }
  if (state !== 'ready') scene.draw(game, ms)
}

function turn(direction: Direction | undefined) {
  if (!direction) return
  if (state === 'count') setDir(game, direction, true)
  if (state === 'run' && setDir(game, direction)) navigator.vibrate?.(8)
}

for (const direction of ['up', 'down', 'left', 'right'] as const) {
  element(direction).addEventListener('pointerdown', () => turn(direction))
}
element('centre').addEventListener('pointerdown', togglePause)
onDrag(stage, (dx, dy) => turn(swipeDirection(dx, dy, 16)))
addEventListener('keydown', (event) => {
  const direction = directionOfKey[event.key] ?? directionOfKey[event.key.toLowerCase()]
  if (!direction && event.key !== ' ') return
  event.preventDefault()
  if (direction) turn(direction)
  else if (state === 'ready' || state === 'over') start()
  else togglePause()
})
onClick('start', start)
onClick('again', start)
onClick('pause', togglePause)
onClick('resume', togglePause)
onLayoutChange(() => (state === 'ready' ? reset() : rescale()), 260)

setUpSkins({
  key: 'rerev_snake_skin',
  light: 'minimal',
  changed() {
    switchSoundOn()
    rescale()
    playSound('start')
  },
})
reset()
requestAnimationFrame(frame)
