/*
 * Runs the memory game on its page: a tap goes through the rules, the cards are shown again and
 * the game is saved. Two open cards wait for a timer that settles them, after which a finished
 * game shows its result and counts down to the next. `game`, the clock and both timers are shared
 * by all functions here, and `begin` is the one place that swaps the game, stopping whatever the
 * old one left running.
 */
import { recordOf } from '../../../../contract/fields.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { minutesAndSeconds } from '../../../kit/time.ts'
import {
  choiceButtons,
  countDown,
  create,
  element,
  onClick,
  onLayoutChange,
  showTexts,
} from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import {
  beats,
  bestOf,
  COLUMNS,
  type Game,
  newGame,
  openPair,
  SIZES,
  savedGameOf,
  settlePair,
  tap,
} from './rules.ts'

const STATE_KEY = 'rerev_flip_state'
const BEST_KEY = 'rerev_flip_best'
const GAP = 9
const HINT_HEIGHT = 28
const SHOWN_MS = { equal: 340, different: 860 }

const grid = element('cards')
let bests = deviceStorage.json(BEST_KEY)
let game: Game
let clock: ReturnType<typeof setInterval> | undefined
let pairTimer: ReturnType<typeof setTimeout> | undefined
/**
 * Does nothing at first, so `begin` can call it before any countdown exists.
 */
let cancelCountdown = () => {}

const fmt = (seconds: number | undefined) => (seconds === undefined ? '—' : minutesAndSeconds(seconds, 2))

function layOut() {
  const { clientWidth, clientHeight } = element('stage')
  const across = (clientWidth - (COLUMNS - 1) * GAP) / COLUMNS
  const down = (clientHeight - HINT_HEIGHT - (game.n - 1) * GAP) / game.n
  // The tighter direction decides. With five rows on a stage of 400 by 500, the width allows 93.25
  // and the height 87.2, so the side is 87.2. Below 34 the cards no longer shrink.
  const side = Math.max(34, Math.min(across, down))
  grid.style.setProperty('--side', `${side}px`)
  grid.style.setProperty('--face-size', `${Math.round(side * 0.52)}px`)
  grid.style.setProperty('--back-size', `${Math.round(side * 0.36)}px`)
}

function showAndSave() {
  for (const [index, card] of [...grid.children].entries()) {
    const isOpen = Boolean(game.opened[index] || game.matched[index])
    card.classList.toggle('open', isOpen)
    card.classList.toggle('matched', Boolean(game.matched[index]))
    // A closed card is announced by its position only, so the label doesn't reveal the picture.
    card.setAttribute('aria-label', (isOpen && game.deck[index]) || `第 ${index + 1} 张`)
  }
  element('hint').classList.toggle('gone', game.moves > 0)
  showTexts({ moves: game.moves, time: fmt(game.elapsed), best: fmt(bestOf(bests, game.n)?.time) })
  deviceStorage.setJson(STATE_KEY, game)
}

function stopClock() {
  clearInterval(clock)
  clock = undefined
}

function setBest(n: number, time: number, moves: number) {
  if (!beats({ time, moves }, bestOf(bests, n))) return
  bests = { ...recordOf(bests), [n]: { time, moves } }
  deviceStorage.setJson(BEST_KEY, bests)
}

function checkWin() {
  if (!game.done) return
  stopClock()
  setBest(game.n, game.elapsed, game.moves)
  // Read after `setBest`, so a game that has just set the record finds its own time here.
  const best = bestOf(bests, game.n)?.time
  showTexts({
    'end-title': best === game.elapsed ? '新纪录！' : '全都翻出来啦',
    'end-time': fmt(game.elapsed),
    'end-moves': game.moves,
    'end-best': fmt(best),
  })
  element('end').hidden = false
  cancelCountdown = countDown(3, (left) => showTexts({ countdown: `${left} 秒后自动开始新一局` }), restart)
}

function turn(card: number) {
  if (!tap(game, card)) return
  // The clock starts with the first tap that counts, not with the deal. `??=` keeps a running one
  // and starts it again after it was stopped.
  clock ??= setInterval(() => {
    game.elapsed++
    showAndSave()
  }, 1000)
  showAndSave()
  const pair = openPair(game)
  if (!pair) return
  // Until this fires `tap` refuses every card, so the pair can't change meanwhile.
  pairTimer = setTimeout(() => {
    settlePair(game)
    // Comes before `showAndSave`, which then shows a new best time at once.
    checkWin()
    showAndSave()
  }, SHOWN_MS[pair])
}

function cardButton(glyph: string, index: number) {
  const card = create('button', 'card')
  card.append(create('span', 'back', '✦'), create('span', 'face', glyph))
  card.addEventListener('click', () => turn(index))
  return card
}

function begin(next: Game) {
  stopClock()
  // The callback works on the current `game`, so a leftover timer would settle a pair in the new
  // one too early.
  clearTimeout(pairTimer)
  cancelCountdown()
  game = next
  element('end').hidden = true
  grid.replaceChildren(...game.deck.map(cardButton))
  markSize(game.n)
  checkWin() // A resumed game may have been left with its last pair open
  showAndSave()
  layOut()
}

const restart = (n = game.n) => begin(newGame(n, Math.random))

const markSize = choiceButtons(
  element('sizes'),
  SIZES,
  (button, n) => button.append(`${COLUMNS}×${n}`),
  restart,
)
setUpSkins({
  key: 'rerev_flip_skin',
  light: 'plain',
  keepsUnknown: true,
  storesAtStart: true,
  changed: layOut,
})
// Wrapped because a click listener receives the event, which `restart` would take for the number
// of rows.
onClick('again', () => restart())
onLayoutChange(layOut, 220)
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) return
  // Time in the background doesn't count; the next accepted tap starts the clock again.
  stopClock()
  showAndSave()
})

const saved = savedGameOf(deviceStorage.json(STATE_KEY))
// Has to stay below `markSize`, a constant that `begin` uses. A game that can't be resumed still
// passes on its size.
begin(saved.game ?? newGame(saved.n, Math.random))
