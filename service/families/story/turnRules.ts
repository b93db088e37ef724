// The rules of an ordinary turn: props and the check before the text is written, consequences after it.
import {
  type CheckResult,
  type Difficulty,
  propKeys,
  type StoryProp,
  type StoryState,
  storyProps,
} from '../../../contract/play/story.ts'
import { clamp } from '../../numbers.ts'
import { labelOf } from '../../text.ts'
import { addProp, chapterOf, countOf, entry, factsOf, namesOf } from './book.ts'
import { endChapter } from './chapterEnd.ts'
import type { Outcome, Turn } from './turn.ts'

/**
 * With no modifier, a d20 roll succeeds in 14 of 20 cases on easy, 11 on normal and 8 on hard.
 * harm is both the most the writer may take from hp or mind and the full loss of a failed check.
 */
const odds: Record<Difficulty, { dc: number; harm: number }> = {
  easy: { dc: 7, harm: 12 },
  normal: { dc: 10, harm: 22 },
  hard: { dc: 13, harm: 32 },
}
/** The chapter's crisis is offered for this turn; it can't end earlier. */
export const CRISIS_TURN = 3
/**
 * In this turn the writer is told to close the chapter, and finishTurn ends it even without
 * goal_done, unless the player has fallen.
 */
const LONGEST_CHAPTER = 7
/**
 * Inclusive: at 30 or less, a stat takes 2 off checks and halves the other one's recovery.
 */
const LOW = 30
const LUCKY_BONUS = 5
const MOST_ITEMS = 12
export const REVIVED_HP = 40
/** In characters: what a check is about stands on one line. */
export const LONGEST_CHECK = 16

/**
 * Tested anywhere in the message. 冲 counts only with a direction after it, so 冲进 calls for a check
 * and 冲茶 does not.
 */
const bodily = /[跳爬攀撬闯撞抢挡拦追逃砸蹚钻]|冲[进出上过向]|动手|抓住|拉住|顶住|推动|甩开/
const nervy = /说服|劝|骗|威胁|质问|对峙|偷|直视|当着/

const signed = (value: number) => (value > 0 ? `+${value}` : String(value))

export const nextFact = ({ book, state }: Turn) =>
  factsOf(book, state.chapter).find(({ id }) => !state.facts_known.includes(id))

/**
 * Callers decide that the prop is due; the stock isn't checked here. The record in turn.spent lets
 * tell and learn see a hint, and lets a rewrite give the prop back.
 */
function spend(turn: Turn, prop: StoryProp) {
  const { armedBy, mark, name } = storyProps[prop]
  if (armedBy) turn.state[armedBy] = false
  addProp(turn.state, prop, -1)
  turn.spent.push(prop)
  turn.notify('prop_use', `${mark} ${name}用掉了`)
}

/** What the turn leads up to, for the player to do in the next one or to leave. */
function crisisAhead({ book, state }: Turn) {
  // Holds during turn 2, once beginTurn has counted it. finishTurn asks again in the same turn and
  // gets the same answer, so the crisis the writer led up to is also offered as a choice.
  const isNext = book.play.tally.turns === CRISIS_TURN - 1
  return isNext ? chapterOf(book, state.chapter)?.crisis : undefined
}

function rollCheck(turn: Turn): CheckResult | undefined {
  const { book, state, request } = turn
  // Director notes and picked pitches are not actions of the player, so they never roll.
  const what = request.director || request.pitch_pick ? '' : request.message
  // Choosing the crisis as offered, word for word, rolls even if it contains none of the listed
  // verbs.
  const isCrisis = what === chapterOf(book, state.chapter)?.crisis
  if (!isCrisis && !bodily.test(what) && !nervy.test(what)) return

  const lucky = state.dice_armed
  // Spent only after the early return above, so armed dice wait for a turn that has a check.
  if (lucky) spend(turn, 'dice')
  const { hp, mind } = state.stats
  // Insight 3 with hp 25, mind 60 and the dice gives 2 - 2 + 5 = 5, so on normal a roll of 5 is
  // enough.
  const mod =
    Math.ceil(state.insight / 2) - (hp <= LOW ? 2 : 0) - (mind <= LOW ? 2 : 0) + (lucky ? LUCKY_BONUS : 0)
  const roll = 1 + Math.floor(turn.random() * 20)
  const { dc } = odds[book.difficulty]
  // A bodily verb wins when both kinds match, and a crisis without one tests 心神. The stat named
  // here decides in changeVitals which side takes the full harm.
  return {
    what: labelOf(what, LONGEST_CHECK),
    stat: bodily.test(what) ? '体力' : '心神',
    dc,
    mod,
    lucky,
    roll,
    ok: roll + mod >= dc,
  }
}

export function beginTurn(turn: Turn) {
  const { request, state, rulings } = turn
  const { play } = turn.book
  if (request.message) turn.entries.push(entry('user', request.message))
  // Counted first, because crisisAhead and the chapter limits below include the turn being played.
  play.tally.turns++
  if (state.hint) {
    // Spent before the text is written, so that tell already lets inner voices through.
    spend(turn, 'hint')
    rulings.push('这一轮玩家必须看清下一条事实，每句台词都写出心声。')
  }
  turn.check = rollCheck(turn)
  if (turn.check) {
    play.tally[turn.check.ok ? 'passed' : 'failed']++
    turn.send({ type: 'check', check: turn.check })
    rulings.push(`判定「${turn.check.what}」已经${turn.check.ok ? '成功' : '失败'}，照这个结果写。`)
  }
  const crisis = crisisAhead(turn)
  if (crisis) rulings.push(`这一轮把玩家带到「${crisis}」跟前，做不做由玩家在下一轮决定。`)
  // Turns 1 and 2 can't end the chapter, 3 to 6 leave it open, and from 7 on it must close.
  if (play.tally.turns >= LONGEST_CHAPTER) rulings.push('这一轮必须收束本章。')
  else if (play.tally.turns < CRISIS_TURN) rulings.push('本章还不能结束。')
}

/** Moods and presence, for cast members only. */
export function takeScene({ book, state }: Turn, { scene, present, mood }: Outcome) {
  const names = namesOf(book)
  const here = present.filter((name) => names.includes(name))
  state.scene = scene || state.scene
  // If no proposed name belongs to the cast, the people present stay as they were.
  if (here.length > 0) state.present = here
  state.mood = {
    ...state.mood,
    ...Object.fromEntries(Object.entries(mood).filter(([name]) => names.includes(name))),
  }
}

/** True when the player saw through something. Someone who has lost all composure sees nothing without help. */
function learn(turn: Turn, outcome: Outcome) {
  const { state, book } = turn
  const fact = nextFact(turn)
  // A hint reveals the fact whatever the writer reports and even at mind 0. At most one fact comes
  // out per turn.
  if (!fact || !(turn.spent.includes('hint') || (outcome.learnt && state.stats.mind > 0))) return false
  state.facts_known.push(fact.id)
  // Counts the whole of facts_known, while the essentials below list only this chapter's facts. 1,
  // 2, 3, 4, 5 and 6 facts give insight 1, 2, 3, 3, 4 and 5.
  state.insight = clamp(Math.ceil(state.facts_known.length * 0.7), 0, 5)
  const known = factsOf(book, state.chapter).filter(({ id }) => state.facts_known.includes(id))
  book.play.essentials = known.map(({ text }) => `· ${text}`).join('\n')
  turn.send({ type: 'essentials', text: book.play.essentials })
  return true
}

function changeRelations(turn: Turn, { relations }: Outcome) {
  for (const name of namesOf(turn.book)) {
    const before = turn.state.relations[name] ?? 0
    // Only the sign of the proposal counts, so +5 moves a relation by one step, within -2 to 3.
    const after = clamp(
      before + (Object.hasOwn(relations, name) ? Math.sign(relations[name] ?? 0) : 0),
      -2,
      3,
    )
    if (after === before) continue
    turn.state.relations[name] = after
    turn.notify('rels', after > before ? `${name}对你近了一些` : `${name}对你多了几分戒心`)
  }
}

function changeItems(turn: Turn, outcome: Outcome) {
  const { state } = turn
  const lost = state.items.filter((item) => outcome.lost.includes(item))
  const kept = state.items.filter((item) => !lost.includes(item))
  // Repeats and things already held are dropped, then the list is cut to the free room: with 11
  // kept, one of two gains gets in. The Math.max matters at 13 kept, where a slice end of -1 would
  // let some through.
  const gained = [...new Set(outcome.gained)]
    .filter((item) => !kept.includes(item))
    .slice(0, Math.max(0, MOST_ITEMS - kept.length))
  state.items = [...kept, ...gained]
  const notes = [...gained.map((item) => `得到《${item}》`), ...lost.map((item) => `失去《${item}》`)]
  if (notes.length > 0) turn.notify('items', notes.join(' · '))
}

function changeVitals(turn: Turn, outcome: Outcome, hasLearnt: boolean) {
  const { book, state, check } = turn
  const { harm } = odds[book.difficulty]
  // Stays valid as the old values because a new stats object is assigned below; editing the old
  // one in place would make each reported change 0.
  const before = state.stats
  let hp = clamp(outcome.hp, -harm, 15)
  let mind = clamp(outcome.mind, -harm, 15)
  // A failed check overrides the writer's numbers: on normal, a bodily failure costs 22 hp and 11
  // mind. After a success the writer's clamped numbers stand.
  if (check && !check.ok) {
    const isBodily = check.stat === '体力'
    hp = isBodily ? -harm : -harm / 2
    mind = isBodily ? -harm / 2 : -harm
  }
  // Seeing deeply has a price, added after the clamp, so the loss of mind can exceed harm by 3.
  if (hasLearnt && state.insight >= 3) mind -= 3
  // Used up only when hp would really drop. The loss of mind still applies.
  if (state.ward && hp < 0) {
    spend(turn, 'ward')
    hp = 0
  }
  // Each recovers at half its pace while the other is low
  if (hp > 0 && before.mind <= LOW) hp = Math.ceil(hp / 2)
  if (mind > 0 && before.hp <= LOW) mind = Math.ceil(mind / 2)

  state.stats = {
    hp: clamp(before.hp + hp, book.fall_rule === 'none' ? 1 : 0, 100),
    mind: clamp(before.mind + mind, 0, 100),
  }
  // Reports what really changed after clamping: +15 at 95 hp is shown as +5.
  const changes = Object.entries({
    体力: state.stats.hp - before.hp,
    心神: state.stats.mind - before.mind,
  }).filter(([, by]) => by !== 0)
  if (changes.length > 0)
    turn.notify('vitals', changes.map(([name, by]) => `${name} ${signed(by)}`).join(' · '))
}

export function revive(state: StoryState) {
  state.dead = false
  state.stats.hp = REVIVED_HP
}

function fall(turn: Turn) {
  const { state } = turn
  if (countOf(state, 'candle') === 0) {
    state.dead = true
    return turn.send({ type: 'died', state })
  }
  // Done before spend, whose event carries the state, so the client sees the player standing
  // again.
  revive(state)
  spend(turn, 'candle')
  turn.send({ type: 'revive', text: '续命烛救了你一次' })
}

/**
 * The order matters: learn judges by the mind the player had before this turn's changes, and
 * changeVitals needs its result and the new insight. The fall comes after the vitals and before
 * the chapter's end, since a dead player doesn't finish a chapter but one saved by a candle can.
 */
export function finishTurn(turn: Turn, outcome: Outcome, now: number) {
  const { state } = turn
  const { play } = turn.book
  takeScene(turn, outcome)
  const hasLearnt = learn(turn, outcome)
  changeRelations(turn, outcome)
  changeItems(turn, outcome)
  changeVitals(turn, outcome, hasLearnt)
  state.tension = clamp(play.tally.turns + play.tally.failed, 0, 5)
  const crisis = crisisAhead(turn)
  // The crisis comes first, and the set drops it where the writer proposed it too.
  play.choices = crisis ? [...new Set([crisis, ...outcome.choices])] : outcome.choices
  if (play.pitches.length > 0) {
    play.pitches = []
    turn.send({ type: 'pitches', items: [] })
  }
  if (state.stats.hp === 0) fall(turn)

  const { turns } = play.tally
  if (!state.dead && (turns >= LONGEST_CHAPTER || (outcome.goal_done && turns >= CRISIS_TURN)))
    endChapter(turn, outcome, now)
  turn.send({ type: 'state', state, turn_count: play.rounds, turn_id: play.turnId })
  turn.send({ type: 'choices', items: play.choices })
}

/** Props belong to the player, not to the story's past: going back neither returns nor takes any. */
export function carryProps(from: StoryState, to: StoryState) {
  // Copied, so that later spending in one state doesn't alter the other.
  to.props = { ...from.props }
  for (const prop of propKeys) {
    const { armedBy } = storyProps[prop]
    // The switches travel with the stock, so that what was armed stays armed after going back.
    if (armedBy) to[armedBy] = from[armedBy]
  }
}
