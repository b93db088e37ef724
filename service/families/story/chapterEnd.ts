/*
 * Closes the chapter that a turn has finished, then opens the next one or ends the book.
 * `endChapter` judges the tally, writes the verdict into the chronicle, and goes on either to
 * `endBook` or to `reward` and `openChapter`. They change the book and its state in place, so the
 * order counts: whatever concerns the ended chapter is read before `openChapter` moves the number
 * on. The client learns of the results through `turn.send`.
 */
import { type StoryProp, storyProps, type Verdict, verdictLabels } from '../../../contract/play/story.ts'
import { pick } from '../../random.ts'
import type { ChapterOutline, Play, StoryBook } from '../../store/stories/storyBook.ts'
import { addProp, chapterOf, entry, factsOf, withCast } from './book.ts'
import type { Outcome, Turn } from './turn.ts'

const rewards: StoryProp[] = ['sand', 'dice', 'hint', 'ward']

const closingWords: Record<Verdict, string> = {
  good: '该做的你都做到了，这一段路走得很稳。',
  neutral: '总算过去了，只是有件事没能如愿。',
  bad: '你几乎是被推着走完这一段的。',
}

/**
 * More passes than failures is good whatever the hp. A tie is neutral, or bad at 50 hp or less; 1
 * passed against 3 failed is bad at any hp.
 */
function verdictOf({ tally, state }: Play): Verdict {
  if (tally.passed > tally.failed) return 'good'
  return tally.failed - tally.passed >= 2 || state.stats.hp <= 50 ? 'bad' : 'neutral'
}

/**
 * Having all flags wins over low hp. Otherwise one bad chapter loses the book if no flag was
 * reached, and two if some were: one flag, one bad chapter and 60 hp make a neutral ending.
 */
function endingOf({ outline, play }: StoryBook, counts: Record<Verdict, number>): Verdict {
  const reached = outline.chapters.filter(({ flag }) => play.flags[flag]).length
  if (reached === outline.chapters.length) return 'good'
  const isLost = counts.bad >= (reached === 0 ? 1 : 2) || play.state.stats.hp <= 20
  return isLost ? 'bad' : 'neutral'
}

function endBook(turn: Turn) {
  const { book, state } = turn
  const { play } = book
  // The last chapter is already in the chronicle by now, so its verdict counts too.
  const count = (verdict: Verdict) => play.chronicle.filter(({ ending }) => ending === verdict).length
  const verdicts = { good: count('good'), neutral: count('neutral'), bad: count('bad') }
  const key = endingOf(book, verdicts)
  const { title, text } = book.outline.endings[key]
  const keepsake = state.items.at(-1)
  state.finished = true
  play.finale = {
    title,
    text: withCast(book, text),
    echo: keepsake ? `《${keepsake}》还在你身上。` : '',
    verdicts,
    ending_key: key,
    hp: state.stats.hp,
  }
  turn.tell({ type: 'narration', text: play.finale.text })
  turn.send({ type: 'book_end', state, finale: play.finale, chronicle: play.chronicle })
}

/** Each chapter gives one prop, the first time it is finished. */
function reward(turn: Turn) {
  const { book, state } = turn
  // `rewarded` is the highest chapter paid so far: at 2, chapter 2 gives nothing and chapter 3
  // gives a prop.
  if (book.rewarded >= state.chapter) return {}
  const prop = pick(rewards, turn.random)
  book.rewarded = state.chapter
  addProp(state, prop, 1)
  return { name: storyProps[prop].name }
}

function openChapter(play: Play, { title, goal, locations }: ChapterOutline) {
  const { state } = play
  Object.assign(state, {
    chapter: state.chapter + 1,
    chapter_title: title,
    goal,
    scene: locations[0] ?? state.scene,
    tension: 0,
  })
  // `recordOf` includes the chapter's end while `turns` is 0 and objects are on offer, so this
  // reset matters there too.
  play.tally = { turns: 0, passed: 0, failed: 0 }
  play.essentials = ''
  play.pitches = [...locations.slice(0, 2).map((place) => `从「${place}」入手`), '先不动声色，看看别人怎么做']
}

export function endChapter(turn: Turn, outcome: Outcome, now: number) {
  const { book, state } = turn
  const { play } = book
  const ended = chapterOf(book, state.chapter)
  if (!ended) return
  const next = chapterOf(book, state.chapter + 1)
  const verdict = verdictOf(play)
  const facts = factsOf(book, state.chapter)
    .filter(({ id }) => state.facts_known.includes(id))
    .map(({ text }) => text)
  const summary = outcome.summary || `你想${ended.goal}。${closingWords[verdict]}`
  const flags = verdict === 'good' ? [ended.flag] : []

  if (verdict === 'good') {
    const text = `定下了：${ended.flag}`
    play.flags = { ...play.flags, [ended.flag]: true }
    turn.entries.push(entry('sys', text))
    turn.send({ type: 'flags', items: flags, text, state })
  }
  play.chronicle.push({ ch: state.chapter, title: ended.title, text: summary, ending: verdict })
  // The collection looks up a chapter's time at `ch - 1`, so one time goes with one chronicle
  // entry.
  play.chapterTimes.push(now)
  play.choices = []
  play.offered = next ? ended.objects.filter((object) => !state.items.includes(object)) : []
  if (!next) return endBook(turn)

  const given = reward(turn)
  // The last fact of the chapter before the ended one, whether known or not; after chapter 1 there
  // is none.
  const payoff = chapterOf(book, state.chapter - 1)?.facts.at(-1) ?? ''
  openChapter(play, next)
  play.chapterEnd = {
    type: 'chapter_end',
    chapter: state.chapter,
    title: ended.title,
    reward: given,
    ending: { label: verdictLabels[verdict], text: closingWords[verdict] },
    bill: {
      summary,
      flags,
      facts,
      payoff,
      key_choice: turn.request.message,
      plant: facts.at(-1) ?? '',
      object_choices: play.offered,
      locations: next.locations,
      next_goal: next.goal,
      next_pressure: `迟早要${next.crisis}`,
    },
  }
  turn.send({ ...play.chapterEnd, chronicle: play.chronicle })
  turn.send({ type: 'chapter', chapter: state.chapter })
  turn.send({ type: 'essentials', text: '' })
  turn.send({ type: 'pitches', items: play.pitches })
}
