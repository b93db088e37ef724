/*
 * Runs the sliding picture puzzle: it restores or starts a round, slides pieces on presses and
 * swipes, keeps the time, and moves on to another picture after a win. `puzzle` is both the live
 * state and what gets stored; `pieces` finds the element of a piece by its number. Each round
 * enters through `begin`, which first cancels whatever the previous round left running. `slide` is
 * the one way to move a piece, and it calls `finish` when the board is solved.
 */
import { recordOf } from '../../../../contract/fields.ts'
import { cssUrl, safeAddress } from '../../../kit/addresses.ts'
import { shuffle } from '../../../kit/chance.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { minutesAndSeconds } from '../../../kit/time.ts'
import { onDrag, swipeDirection } from '../frame/input.ts'
import {
  choiceButtons,
  countDown,
  create,
  element,
  fitSquare,
  markPressed,
  onClick,
  onLayoutChange,
  showTexts,
} from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import { layOutGrid } from '../frame/squareGrid.ts'
import { isBuiltIn, pictureCandidates } from './pictures.ts'
import {
  beats,
  isSolved,
  moveTo,
  neighbour,
  type Puzzle,
  resultOf,
  SIZES,
  savedPuzzleOf,
  shuffledBoard,
} from './rules.ts'

const STATE_KEY = 'rerev_puzzle_state'
const BEST_KEY = 'rerev_puzzle_best'
const PANEL_DELAY_MS = 620

const board = element('board')
/**
 * Best results by board size, so each size has its own record.
 */
const bests = recordOf(deviceStorage.json(BEST_KEY))
let puzzle: Puzzle
let grid: ReturnType<typeof layOutGrid>
/** The drawn pieces by number. */
const pieces = new Map<number, HTMLElement>()
let queue: string[] = []
let clock: { startedAt: number; timer: ReturnType<typeof setInterval> } | undefined
/**
 * Stops whatever is pending after a win: first the delay before the panel, then the countdown to
 * the next picture.
 */
let cancelFinish = () => {}

function nextPicture() {
  // The album is read again only when the queue runs out, so each queued picture gets its turn
  // before a new shuffle.
  if (queue.length === 0)
    queue = shuffle(pictureCandidates(deviceStorage.json('rerev_album_v1')), Math.random)
  return queue.shift() ?? ''
}

/** Many pieces of a plain gradient look alike, and those of a picture that is gone all do: numbers tell where they belong. */
function numberPieces() {
  const { img } = puzzle
  board.classList.toggle('numbered', isBuiltIn(img))
  const probe = new Image()
  // The error may arrive after another picture has been chosen, so it counts only for the one
  // still in play.
  probe.addEventListener('error', () => puzzle.img === img && board.classList.add('numbered'))
  probe.src = img
}

function drawBoard() {
  const { n } = puzzle
  grid = layOutGrid(board, fitSquare(board, 250), n, n === 5 ? 2 : 3)
  pieces.clear()
  for (const [cell, number] of puzzle.board.entries()) {
    if (!number) continue
    const piece = grid.place(create('div', 'piece'), cell)
    piece.dataset.piece = String(number)
    piece.style.backgroundSize = `${n * grid.cell}px ${n * grid.cell}px`
    // Shifts the full picture so that the piece shows its own part: for n = 4 and 80 px cells,
    // piece 7 belongs in column 2, row 1, and gets -160px -80px.
    piece.style.backgroundPosition = `${-((number - 1) % n) * grid.cell}px ${-Math.floor((number - 1) / n) * grid.cell}px`
    pieces.set(number, piece)
  }
  element('pieces').replaceChildren(...pieces.values())
}

function showStats() {
  // Time is worked out from the start rather than by counting ticks, so late ticks lose nothing.
  if (clock) puzzle.elapsed = Math.floor((Date.now() - clock.startedAt) / 1000)
  const best = resultOf(bests[puzzle.n])
  showTexts({
    moves: puzzle.moves,
    time: minutesAndSeconds(puzzle.elapsed),
    best: best ? `${best.moves}步` : '--',
  })
}

function showAndSave() {
  showStats()
  deviceStorage.setJson(STATE_KEY, puzzle)
}

function stopClock() {
  clearInterval(clock?.timer)
  clock = undefined
}

function begin(next: Puzzle) {
  cancelFinish()
  stopClock()
  // A stored address that is refused is replaced by the next picture, while the board and its
  // progress stay.
  puzzle = { ...next, img: safeAddress(next.img, 'picture') ?? nextPicture() }
  element('end').hidden = true
  board.classList.remove('solved')
  board.style.setProperty('--picture', cssUrl(puzzle.img))
  numberPieces()
  markSize(puzzle.n)
  drawBoard()
  showAndSave()
}

const newRound = (n = puzzle.n) =>
  begin({ n, img: nextPicture(), board: shuffledBoard(n, Math.random), moves: 0, elapsed: 0 })

function finish() {
  // Stopping the clock first freezes `elapsed`, so the result and the time shown agree.
  stopClock()
  board.classList.add('solved')
  const result = { moves: puzzle.moves, time: puzzle.elapsed }
  if (beats(result, resultOf(bests[puzzle.n]))) {
    bests[puzzle.n] = result
    deviceStorage.setJson(BEST_KEY, bests)
  }
  showStats()
  const best = resultOf(bests[puzzle.n])
  showTexts({
    'end-moves': result.moves,
    'end-time': minutesAndSeconds(result.time),
    'end-best': best ? `${best.moves} 步` : '--',
  })
  const delay = setTimeout(() => {
    element('end').hidden = false
    // From here on cancelling must stop the countdown, as the delay has already run out.
    cancelFinish = countDown(5, (left) => showTexts({ countdown: `${left} 秒后自动换下一张` }), newRound)
  }, PANEL_DELAY_MS)
  cancelFinish = () => clearTimeout(delay)
}

function slide(cell: number) {
  // A solved board takes no more moves. A press on no piece arrives as cell -1, which is never
  // next to the empty cell.
  const moved = !isSolved(puzzle.board) && moveTo(puzzle.board, puzzle.n, cell)
  const piece = pieces.get(puzzle.board[cell] ?? 0)
  if (!moved || !piece) return
  // `puzzle.board` is still the old board here, so its 0 marks the cell the piece goes to.
  grid.place(piece, puzzle.board.indexOf(0))
  puzzle.board = moved
  puzzle.moves++
  // The clock starts with the first move, not when the board appears. It is set back by the time
  // already played: after 65 saved seconds, the start lies 65 seconds ago.
  clock ??= { startedAt: Date.now() - puzzle.elapsed * 1000, timer: setInterval(showStats, 500) }
  showAndSave()
  if (isSolved(moved)) finish()
}

const pressedCell = ({ target }: PointerEvent) =>
  puzzle.board.indexOf(Number((target as HTMLElement).dataset.piece))

// The mouse moves a piece at the press. A finger does when it lifts, since it may turn out to be a swipe.
element('pieces').addEventListener('pointerdown', (press) => {
  if (press.pointerType === 'mouse' && press.button === 0) slide(pressedCell(press))
})
onDrag(element('pieces'), (dx, dy, press) => {
  if (press.pointerType === 'mouse') return
  const cell = pressedCell(press)
  const swipe = swipeDirection(dx, dy, Math.max(18, 0.32 * grid.cell))
  // A tap slides the touched piece if it can move; a swipe must also point at the empty cell. On
  // 80 px cells a swipe needs 25.6 px.
  if (!swipe || neighbour(cell, swipe, puzzle.n) === puzzle.board.indexOf(0)) slide(cell)
})

function peek(isHeld: boolean) {
  board.classList.toggle('peeking', isHeld)
  markPressed(element('peek'), isHeld)
}
element('peek').addEventListener('pointerdown', () => peek(true))
element('peek').addEventListener('contextmenu', (event) => event.preventDefault())
// Listens on the window, since the pointer may be released away from the button.
for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => peek(false))

const markSize = choiceButtons(
  element('sizes'),
  SIZES,
  (button, n) => button.append(`${n} × ${n}`),
  (n) => n !== puzzle.n && newRound(n),
)
const skins = setUpSkins({ key: 'rerev_puzzle_skin', light: 'minimal', changed: drawBoard })
addEventListener('keydown', ({ key }) => key === 's' && skins.cycle())
// Saves the seconds played since the last move, which nothing else stores.
addEventListener('pagehide', () => clock && showAndSave())
onClick('new', () => newRound())
onClick('next', () => newRound())
onLayoutChange(drawBoard, 300)

/**
 * A finished board was stored by its last move, but comes back as a size only, so reloading after
 * a win starts a new round of that size.
 */
const saved = savedPuzzleOf(deviceStorage.json(STATE_KEY))
if (saved.puzzle) begin(saved.puzzle)
else newRound(saved.n)
