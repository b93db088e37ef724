// The rules of a possession room: the player reaches the truth layer by layer, through the people who know it.
import type { GodState, StoryTurnRequest, Verdict } from '../../../contract/play/story.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { filledLines } from '../../text.ts'
import { entry, namesOf, withCast } from './book.ts'
import type { Outcome, Turn } from './turn.ts'
import { takeScene } from './turnRules.ts'

const LINES_PER_POSSESSION = 3
const LAYERS = 3
const LAST_ROUND = 12

export const newGod = (): GodState => ({
  layer: 0,
  budget: 6,
  used: 0,
  rounds: 0,
  notes: [],
  direct_left: 2,
  directs: [],
  whispers: [],
  plants: [],
  attach: '',
})

/** Why this turn can't be played, if it can't. Asked before anything is charged. */
export function objectionInRoom(
  book: StoryBook,
  god: GodState,
  { message, whisper, plant, reveal, direct }: StoryTurnRequest,
) {
  // The checks run in order and the first objection wins; no return value means the turn can go
  // ahead. Lines and cards draw on one budget, whereas `direct` has its own count.
  const cards = [whisper, plant].filter((card) => card != null)
  if (reveal && god.layer < LAYERS) return '还没看到最后一层，说不破'
  if (direct && god.direct_left <= 0) return '这一局的戏外安排用完了'
  if (message && !god.attach) return '先钻进一个人，才能借 TA 的嘴说话'
  if (cards.some(({ name }) => !namesOf(book).includes(name))) return '屋里没有这个人'
  if ((message || cards.length > 0) && god.budget <= 0) return '这一局没有介入额度了，只能看'
}

/** Who knows the next layer of the truth, and what it is. */
export function nextLayer(book: StoryBook, god: GodState) {
  // `god.layer` counts the layers already uncovered, which makes it the index of the next one: 0
  // points to the first. After the last there is no entry and the result is undefined.
  const layer = book.outline.layers?.[god.layer]
  return layer && { who: book.cast[layer.who]?.name ?? '', hint: withCast(book, layer.hint) }
}

export function beginRoomTurn(turn: Turn, god: GodState) {
  const { book, request, rulings } = turn
  /** What the player has put to each person in this turn. */
  const reached = new Map<string, string>()
  god.rounds++
  book.play.tally.turns++

  // Lines beyond either limit are dropped silently. With 2 of 3 lines used and a budget of 6, a
  // message of three lines has only its first spoken.
  const said = filledLines(request.message).slice(0, Math.min(LINES_PER_POSSESSION - god.used, god.budget))
  if (said.length > 0) {
    god.used += said.length
    god.budget -= said.length
    turn.entries.push(entry('char', said.join('\n'), god.attach))
    reached.set(god.attach, said.join(' '))
    rulings.push(`${god.attach}不由自主地说出了：「${said.join(' ')}」。写众人的反应。`)
  }
  const cards = [
    { card: request.whisper, kept: god.whispers, how: '耳边听见一句' },
    { card: request.plant, kept: god.plants, how: '心里冒出一个念头' },
  ]
  for (const { card, kept, how } of cards) {
    // The budget is looked at again for each card, since the message and the card before it may
    // have spent it. With 1 left, a whisper is used and a plant beside it is skipped.
    if (!card || god.budget <= 0) continue
    god.budget--
    kept.push({ who: card.name, text: card.text })
    // Keeps the words already spoken through this person, which the note below records. A card
    // alone leaves an empty string.
    if (!reached.has(card.name)) reached.set(card.name, '')
    rulings.push(`${card.name}${how}：「${card.text}」，别人不知道。`)
  }
  if (request.direct) {
    god.direct_left--
    god.directs.push(request.direct)
    rulings.push(`让这件事自然地发生：${request.direct}`)
  }

  // Looked up once, before `god.layer` moves on, so a turn uncovers at most one layer even if it
  // reaches the person who knows the one after.
  const layer = nextLayer(book, god)
  if (layer && reached.has(layer.who)) {
    turn.uncovered = layer
    god.layer++
    // The count has just gone up, so the first note carries layer 1.
    god.notes.push({ layer: god.layer, ...layer, said: reached.get(layer.who) ?? '' })
    rulings.push(`这一轮${layer.who}松口，露出：${layer.hint}`)
  } else if (layer) rulings.push(`不许说出新的真相，只让人看出${layer.who}有话没说。`)
  if (request.reveal) rulings.push('这一轮真相被当众说破，写到收场。')
}

/**
 * A reveal ends well at any round. Otherwise round 12 closes the room: neutral with at least one
 * layer uncovered, bad with none.
 */
function endingOf(god: GodState, isRevealed = false): Verdict | undefined {
  if (isRevealed) return 'good'
  if (god.rounds >= LAST_ROUND) return god.layer > 0 ? 'neutral' : 'bad'
}

export function finishRoomTurn(turn: Turn, god: GodState, outcome: Outcome) {
  const { book, state } = turn
  takeScene(turn, outcome)
  // The hold on a person ends after three lines or with an empty budget. `used` then returns to 0,
  // so the next person can speak three lines if the budget allows. The name is kept in both `god`
  // and `state`, and both must be cleared together.
  const detached = god.attach !== '' && (god.used >= LINES_PER_POSSESSION || god.budget <= 0)
  if (detached) {
    god.attach = state.attach = ''
    god.used = 0
  }
  god.ending = endingOf(god, turn.request.reveal)
  if (god.ending) {
    state.finished = true
    turn.tell({ type: 'narration', text: withCast(book, book.outline.endings[god.ending].text) })
  }
  // Sent after the ending is settled, so this event already says `finished`. `god_end` follows the
  // two states it refers to.
  turn.send({ type: 'state', state, turn_count: book.play.rounds, turn_id: book.play.turnId })
  turn.send({ type: 'god', god, detached })
  if (god.ending) turn.send({ type: 'god_end', ending: god.ending })
}
