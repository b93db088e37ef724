/*
 * Connects the blackjack table to its page: buttons call the game's actions, and the game calls
 * `drawTable` after each change. Drawing reads the phase, hands and message from `game.table` and
 * the chips from `standing`, an object that the table changes in place. Cards are added to rows
 * incrementally, so a new deal has to start from empty rows.
 */
import { deviceStorage } from '../../../kit/storage.ts'
import { create, element, onClick, showTexts } from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import { type Card, cardWidth, shuffledDeck, standingOf, totalText } from './rules.ts'
import { openTable } from './table.ts'

const STANDING_KEY = 'rerev_bj_chips'
const SEEN_KEY = 'rerev_bj_seen'
const rankGlyphs: Record<number, string> = { 1: 'A', 11: 'J', 12: 'Q', 13: 'K' }

const standing = standingOf(deviceStorage.json(STANDING_KEY))
/**
 * `drawTable` reads `game`, which isn't assigned until `openTable` returns. This works because
 * opening the table doesn't call back; the first drawing is done at the end of the script.
 */
const game = openTable(standing, () => shuffledDeck(Math.random), drawTable)

function cardFace({ rank, suit }: Card) {
  const face = create('div', '♥♦'.includes(suit) ? 'card red' : 'card')
  face.append(
    create('b', '', rankGlyphs[rank] ?? String(rank)),
    create('span', '', suit),
    create('span', 'pip', suit),
  )
  return face
}

/** Adds only the cards that aren't drawn yet, so that the others don't slide in again. */
function drawHand(row: HTMLElement, cards: Card[], hidesSecond = false) {
  // Once the round is over the dealer's second card is turned up. Its back already counts as
  // drawn, so the row is emptied and built again.
  if (!hidesSecond && row.querySelector('.back')) row.replaceChildren()
  row.style.setProperty('--width', `${cardWidth(cards.length)}px`)
  for (const card of cards.slice(row.childElementCount)) {
    // Compares by identity, since another card may have the same rank.
    row.append(hidesSecond && card === cards[1] ? create('div', 'card back', '✦') : cardFace(card))
  }
}

function drawTable() {
  const { phase, player, dealer, message } = game.table
  const isInPlay = phase === 'play'
  drawHand(element('player'), player)
  drawHand(element('dealer'), dealer, isInPlay)
  showTexts({
    chips: standing.chips,
    hands: standing.r,
    record: [standing.w, standing.l, standing.t].join('·'),
    'player-total': totalText(player),
    'dealer-total': totalText(dealer, isInPlay),
    headline: message.headline,
    detail: message.detail ?? '',
  })
  element('message').dataset.outcome = message.outcome ?? ''
  const enabled = { hit: game.canAct(), stand: game.canAct(), double: game.canDouble(), deal: !isInPlay }
  for (const [id, isEnabled] of Object.entries(enabled)) element<HTMLButtonElement>(id).disabled = !isEnabled
  // Saved only when a round is settled, so a reload in the middle of one returns to the standing
  // before its stake.
  if (phase === 'done') deviceStorage.setJson(STANDING_KEY, standing)
}

const help = element('help')
function openHelp() {
  help.hidden = false
}
function closeHelp() {
  help.hidden = true
  deviceStorage.setText(SEEN_KEY, '1')
}

onClick('deal', () => {
  // Must come before `deal`, which draws at once: `drawHand` would otherwise take the old cards
  // for the first new ones.
  for (const row of ['player', 'dealer']) element(row).replaceChildren()
  game.deal()
})
onClick('hit', game.hit)
onClick('double', game.double)
onClick('stand', game.stand)
onClick('ask', openHelp)
onClick('understood', closeHelp)
// Clicks inside the help bubble up with another target, so only those on the surrounding area
// close it.
help.addEventListener('click', ({ target }) => target === help && closeHelp())

setUpSkins({ key: 'rerev_bj_skin', light: 'plain', keepsUnknown: true, storesAtStart: true })
drawTable()
// The mark is written when the help is closed, so it keeps opening at each start until then.
setTimeout(() => deviceStorage.text(SEEN_KEY) ?? openHelp(), 700)
