// Tells a turn from the story's outline alone, for when no text model is configured.
import type { GodState } from '../../../contract/play/story.ts'
import { pick } from '../../random.ts'
import { phrases } from '../../seeds/stories/phrases.ts'
import { chapterOf, namesOf } from './book.ts'
import { nextLayer } from './roomRules.ts'
import type { Outcome, Passage, Turn } from './turn.ts'
import { CRISIS_TURN, nextFact } from './turnRules.ts'

/**
 * Passages first and one outcome last, the order that `narrate` reads: it skips whatever follows
 * an outcome.
 */
type Told = [...Passage[], Partial<Outcome>]

/** A rewrite is paid for: it takes the words that follow those it replaces, so that several in a row differ. */
function phrase(
  { random, replaced }: Turn,
  kind: keyof typeof phrases,
  values: Record<string, string> = {},
): string {
  // The values go in before the search below, because the replaced entries hold finished
  // sentences. A mark without a value becomes empty.
  const all = phrases[kind].map((text) =>
    text.replace(/\{(\w+)\}/g, (_mark, name: string) => values[name] ?? ''),
  )
  // Looks for the phrase inside the entry, since one narration joins several phrases. If the third
  // of three is found, the next is (2 + 1) % 3, the first; if none is found, chance decides.
  const old = all.findIndex((text) => replaced.some((entry) => `${entry.text}${entry.inner}`.includes(text)))
  return (old >= 0 && all[(old + 1) % all.length]) || pick(all, random)
}

function tellStory(turn: Turn): Told {
  const { book, state, request, check } = turn
  const { message } = request
  const { turns } = book.play.tally
  const { locations = [], crisis = '' } = chapterOf(book, state.chapter) ?? {}
  const others = namesOf(book).filter((name) => name !== state.attach)
  const addressed = others.find((name) => message.includes(name))
  // Someone named in the message answers; otherwise the others take turns by round, so round 4
  // with three others gives place 1. With no others the place is NaN, `speaker` is undefined and
  // the line is left out.
  const speaker = addressed ?? others[book.play.rounds % others.length]
  const place = locations.find((location) => message.includes(location)) ?? state.scene
  const hasFailed = check?.ok === false
  // A failed check teaches nothing unless a hint was spent on this turn.
  const fact = hasFailed && !turn.spent.includes('hint') ? undefined : nextFact(turn)
  const isCrisisNext = turns === CRISIS_TURN - 1
  // Warm needs a reason, a person addressed or a check passed, and a failed check rules it out.
  const isWarm = !hasFailed && Boolean(addressed ?? check)

  // Parts that don't apply are empty texts and vanish when joined.
  const sentences = [
    request.director ? phrase(turn, 'directed', { message }) : '',
    check ? phrase(turn, check.ok ? 'passed' : 'failed') : phrase(turn, 'look', { place }),
    fact ? phrase(turn, 'learn', { fact: fact.text }) : '',
    isCrisisNext ? phrase(turn, 'looming', { crisis }) : '',
  ]
  const passages: Passage[] = [{ type: 'narration', text: sentences.join('') }]
  if (speaker)
    passages.push({
      type: 'line',
      name: speaker,
      text: phrase(turn, isWarm ? 'warm' : 'guarded'),
      inner: phrase(turn, 'inner'),
    })
  const ask = others.slice(0, 2).map((name) => `问问${name}`)
  const elsewhere = locations
    .filter((location) => location !== place)
    .map((location) => `去「${location}」看看`)
  const rest = check ? 0 : 4
  // A warm turn moves the relation by 1 and a failed check by -1. With neither, the relation stays
  // as it is although the mood is guarded. A passed check yields an object before the crisis turn,
  // and from that turn on the goal counts as done.
  return [
    ...passages,
    {
      choices: isCrisisNext ? [crisis, ...ask] : [...ask, ...elsewhere],
      scene: place,
      learnt: Boolean(fact),
      relations: speaker && (isWarm || hasFailed) ? { [speaker]: isWarm ? 1 : -1 } : {},
      mood: speaker ? { [speaker]: isWarm ? '放松' : '戒备' } : {},
      gained: check?.ok && turns < CRISIS_TURN ? [`${place}的小物件`] : [],
      hp: rest,
      mind: rest,
      goal_done: turns >= CRISIS_TURN,
    },
  ]
}

function tellRoom(turn: Turn, god: GodState): Told {
  const { book, request, uncovered } = turn
  // A reveal comes before everything else and tells all the hints at once. The empty object still
  // matters: it becomes the outcome, without which `narrate` rejects the answer.
  if (request.reveal)
    return [{ type: 'narration', text: god.notes.map(({ hint }) => `${hint}。`).join('') }, {}]
  const who = nextLayer(book, god)?.who
  // The holder of the next layer looks tense and the others calm, which tells the player whom to
  // press.
  const calm = Object.fromEntries(namesOf(book).map((name) => [name, name === who ? '紧张' : '平静']))
  const directed = request.direct ? phrase(turn, 'directed', { message: request.direct }) : ''
  if (uncovered) {
    return [
      { type: 'line', name: uncovered.who, text: phrase(turn, 'roomAdmits'), inner: '' },
      {
        type: 'narration',
        text: directed + phrase(turn, 'roomStirred') + phrase(turn, 'learn', { fact: uncovered.hint }),
      },
      { mood: calm },
    ]
  }
  // With no layer left to find, anyone in the cast may speak.
  const speaker = who ?? pick(namesOf(book), turn.random)
  return [
    { type: 'narration', text: directed + phrase(turn, 'roomIdle', { who: speaker }) },
    { type: 'line', name: speaker, text: phrase(turn, 'roomEvasive'), inner: '' },
    { mood: calm },
  ]
}

/** The turn in the form in which a model answers, so that both are checked the same way. */
export function writeFromOutline(turn: Turn): string {
  const { god } = turn.book.play
  const told = god ? tellRoom(turn, god) : tellStory(turn)
  // The spread comes after `type`, so a passage keeps its own type and the last part, which has
  // none, becomes the outcome.
  return told.map((part) => JSON.stringify({ type: 'outcome', ...part })).join('\n')
}
