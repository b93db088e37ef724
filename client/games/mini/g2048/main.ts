/*
 * Plays 2048 in the page: swipes, keys and buttons become calls to the rules, and the tile
 * elements are moved to match the game that comes back. `game` decides what is true, while `tiles`
 * only says which element stands on which cell. A move reuses the elements so that they can slide,
 * whereas a start, a resize or a skin change rebuilds them from `game`. Moves and starts end by
 * showing and storing the position. The last line must stay last, since it fills `game` and `grid`
 * for the handlers wired above it.
 */
import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { type Direction, directionOfKey, onDrag, swipeDirection } from '../frame/input.ts'
import { create, element, fitSquare, onClick, onLayoutChange, showTexts } from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import { layOutGrid } from '../frame/squareGrid.ts'
import { countOf } from '../frame/stored.ts'
import { endTitle, type Game, gameOf, isOver, newGame, SIZE, storedForm, tryMove, undo } from './rules.ts'

const BEST_KEY = 'rerev_2048_best'
const STATE_KEY = 'rerev_2048_state'
const ABSORBED_MS = 230
const SWIPE_PX = 26

const board = element('board')
const layer = element('tiles')
let best = countOf(deviceStorage.text(BEST_KEY))
let game: Game
let grid: ReturnType<typeof layOutGrid>
/** The drawn tiles by cell. */
let tiles = new Map<number, HTMLElement>()

function label(tile: HTMLElement, cell: number) {
  const value = game.cells[cell] ?? 0
  // Longer numbers get a smaller share of the cell: 128 on a 70 px cell is drawn at 24 px.
  const share = value < 100 ? 0.42 : value < 1000 ? 0.34 : value < 10_000 ? 0.26 : 0.2
  tile.textContent = String(value)
  tile.dataset.value = value > 4096 ? 'more' : String(value)
  tile.style.fontSize = `${Math.round(grid.cell * share)}px`
}

function addTile(cell: number, isNew: boolean) {
  const tile = grid.place(create('div', isNew ? 'tile new' : 'tile'), cell)
  label(tile, cell)
  tiles.set(cell, tile)
  layer.append(tile)
}

function drawBoard(areTilesNew = false) {
  const side = fitSquare(board, 250)
  grid = layOutGrid(board, side, SIZE, Math.max(7, Math.round(side * 0.026)))
  layer.replaceChildren()
  tiles.clear()
  for (const [cell, value] of game.cells.entries()) if (value) addTile(cell, areTilesNew)
}

function showAndSave() {
  const { score, cells, history } = game
  showTexts({ score, best, largest: Math.max(2, ...cells) })
  showTexts({ 'end-title': endTitle(game), 'end-score': score, 'end-best': best })
  element<HTMLButtonElement>('undo').disabled = history.length === 0
  element('end').hidden = !isOver(game)
  deviceStorage.setJson(STATE_KEY, storedForm(game))
}

/** Without `position` a new game starts. */
function begin(position?: Game) {
  game = position ?? newGame(Math.random)
  drawBoard(!position)
  showAndSave()
}

function move(direction: Direction | undefined) {
  const moved = direction && tryMove(game, direction, Math.random)
  if (!moved) return
  game = moved.game
  // A fresh map is filled so that cells which tiles have left keep no stale entry.
  const before = tiles
  tiles = new Map()
  // Slides come in order from the edge the tiles move toward, so the surviving tile is in `tiles`
  // before the one it absorbs. For a row 2 2 moved left, cell 0 stays, then cell 1 is absorbed and
  // the tile on cell 0 is relabelled 4.
  for (const { from, to, isAbsorbed } of moved.slides) {
    const tile = before.get(from)
    if (!tile) continue
    grid.place(tile, to)
    if (!isAbsorbed) {
      tiles.set(to, tile)
      continue
    }
    tile.classList.add('absorbed')
    // The absorbed element is no longer in `tiles`, so later moves leave it alone while it
    // finishes sliding.
    setTimeout(() => tile.remove(), ABSORBED_MS)
    const grown = tiles.get(to)
    if (grown) popTile(grown, to)
  }
  if (moved.spawned !== undefined) addTile(moved.spawned, true)
  if (game.score > best) {
    best = game.score
    deviceStorage.setText(BEST_KEY, String(best))
  }
  showAndSave()
}

function popTile(tile: HTMLElement, cell: number) {
  label(tile, cell)
  if (!prefersReducedMotion()) tile.animate({ scale: [1, 1.16, 1] }, 300)
}

setUpSkins({ key: 'rerev_2048_skin', light: 'minimal', keepsUnknown: true, changed: () => drawBoard() })
onDrag(board, (dx, dy) => move(swipeDirection(dx, dy, SWIPE_PX)))
addEventListener('keydown', (event) => {
  const direction = directionOfKey[event.key]
  if (direction) event.preventDefault()
  move(direction)
})
onClick('undo', () => begin(undo(game)))
onClick('new', () => begin())
onClick('again', () => begin())
onLayoutChange(() => drawBoard(), 300)
begin(gameOf(deviceStorage.json(STATE_KEY)))
