/*
 * Runs a story that the user and the character write in turns, one paragraph each. `play` has the
 * user's paragraph judged and continued in a single request, stores both paragraphs, and calls
 * `finish` after the sixth or when the user asks for it. `paragraphs` holds the whole story for
 * the prompts, while `written` holds only the user's share with its marks, from which the grade
 * comes. Without a model, `fitByWords` gives the marks and the seeds supply the text.
 */
import * as v from 'valibot'
import { listUpTo, optionalWords, words } from '../../engines/answerSchemas.ts'
import { openings, tones } from '../../seeds/textGames/openings.ts'
import {
  characterLine,
  type Ending,
  entryOf,
  type Game,
  type GameContext,
  illegalMove,
  listed,
  note,
  quoted,
  userLine,
  writtenText,
} from './game.ts'

const MAX_TURNS = 6
const TURNS_TO_FINISH = 2
const BEST_FIT = 3
/**
 * Full marks are 6 x 3 = 18, so a win takes 11 of them: 11 / 18 rounds to 61, 10 / 18 to 56.
 */
const WINNING_GRADE = 60
const KEPT_LENGTH = 120

interface State {
  seed: string
  tone: string
  /** The whole story, opening first. */
  paragraphs: string[]
  /** The user's paragraphs, each with how well it carries the story on. */
  written: { text: string; fit: number }[]
}

const Continuation = v.object({
  text: words(240),
  fit: v.pipe(v.number(), v.minValue(0), v.maxValue(BEST_FIT)),
  cut: optionalWords(KEPT_LENGTH),
})
/**
 * A model may send the summary as one text instead of a list; it is wrapped so that the card gets
 * a list either way.
 */
const Closing = v.object({
  title: words(16),
  tail: words(240),
  intro: v.union([
    listUpTo(5, words(80)),
    v.pipe(
      words(240),
      v.transform((text) => [text]),
    ),
  ]),
})

/** Without a model: a paragraph fits when it is new, says something, and picks up a word of the one before. */
function fitByWords(text: string, paragraphs: string[]) {
  // Anything under 4 characters or already in the story gets 0. Otherwise it is 1, plus 1 from 12
  // characters on, plus 1 for two neighbouring Han characters that also occur in the last
  // paragraph. Punctuation is skipped when pairing, so 纸条，上面 also yields 条上. The last character is
  // paired with a line break, so that it doesn't match on its own.
  if (text.length < 4 || paragraphs.includes(text)) return 0
  const before = paragraphs.at(-1) ?? ''
  const pairs = text.match(/\p{Script=Han}/gu)?.map((char, at, chars) => char + (chars[at + 1] ?? '\n')) ?? []
  return 1 + Number(text.length >= 12) + Number(pairs.some((pair) => before.includes(pair)))
}

const promptOf = ({ tone, paragraphs }: State) =>
  `你和对方在轮流写一个${entryOf(tones, tone).name}的故事。到目前为止：\n${paragraphs.map(quoted).join('\n')}\n`

async function finish(state: State, { ask }: GameContext): Promise<Ending> {
  const { written } = state
  const opening = entryOf(openings, state.seed)
  const tone = entryOf(tones, state.tone)
  const { title, tail, intro } = await ask(
    Closing,
    `${promptOf(state)}给故事收尾。只输出 JSON：{"title":"书名","tail":"结尾一段","intro":["梗概第一句","第二句","第三句"]}`,
    () => ({
      title: opening.title,
      tail: opening.tail + tone.lastWords,
      intro: [opening.text, ...written.slice(-2).map(({ text }) => text)],
    }),
  )
  // Paragraphs that weren't written count as nothing, so an early end can't reach the full grade
  const grade = Math.round((100 * written.reduce((sum, { fit }) => sum + fit, 0)) / (BEST_FIT * MAX_TURNS))
  const won = grade >= WINNING_GRADE
  // Sorted from best to worst: `best` is the first with more than 1 mark, `weird` the last with 1
  // or less. Fits of 3, 1 and 0 give the first and the third; either can be missing when no
  // paragraph qualifies.
  const ranked = written.toSorted((a, b) => b.fit - a.fit)
  return {
    won,
    record: { title, review: `成篇度 ${grade}`, turns: written.length },
    card: {
      title: won ? '写成了一篇' : '留下一份草稿',
      hook: won
        ? '同一个开头，下次也许是另一个故事。'
        : `成篇度到 ${WINNING_GRADE} 就算赢：多写几段，接住上一段留下的东西。`,
      seed_label: opening.name,
      tone_label: tone.name,
      turns: written.length,
      max_turns: MAX_TURNS,
      grade,
      story_title: title,
      intro,
      tail,
      best: ranked.find(({ fit }) => fit > 1)?.text,
      weird: ranked.findLast(({ fit }) => fit <= 1)?.text,
    },
  }
}

export const story: Game<State> = {
  options: { seed: listed(openings), tone: listed(tones) },
  reward: 6,

  async open(chosen) {
    const { id, text } = entryOf(openings, chosen.seed)
    return {
      state: { seed: id, tone: entryOf(tones, chosen.tone).id, paragraphs: [text], written: [] },
      messages: [note(`一人一段，你一共写 ${MAX_TURNS} 段`), characterLine(text)],
    }
  },

  async play(state, move, context) {
    const { paragraphs, written } = state
    if (move.action === 'finish') {
      // Ending early is allowed from two paragraphs on, but can't win then: 2 x 3 marks out of 18
      // make a grade of 33.
      if (written.length < TURNS_TO_FINISH) throw illegalMove('再写一两段才好收尾')
      return { messages: [], ending: await finish(state, context) }
    }

    const text = writtenText(move)
    // The state is changed only after this answer. `fitByWords` depends on that, as it would give
    // 0 to a text that had already been added to `paragraphs`.
    const next = await context.ask(
      Continuation,
      `${promptOf(state)}对方接的是：${quoted(text)}\n接着写两三句，留一个钩子，不要收尾。只输出 JSON：` +
        `{"text":"你写的一段","fit":对方这段接得多好（0 到 ${BEST_FIT} 的整数）,"cut":"对方这段里和前文矛盾、需要删掉的原文，没有就留空"}`,
      () => ({
        text: entryOf(openings, state.seed).turns[written.length] ?? '',
        fit: fitByWords(text, paragraphs),
        cut: Array.from(text).slice(KEPT_LENGTH).join(''),
      }),
    )
    // A cut counts only when it is found word for word in the user's text and isn't all of it, so
    // a paragraph can't vanish and an invented quote changes nothing. Without a model, the cut is
    // what goes beyond 120 characters.
    const cut = next.cut !== text && text.includes(next.cut) ? next.cut : ''
    const kept = text.replace(cut, '')
    written.push({ text: kept, fit: next.fit })
    paragraphs.push(kept, next.text)
    // The user's line is shown in full with the cut beside it, while the story and later prompts
    // hold only the kept part.
    const messages = [userLine(text), { ...characterLine(next.text), cut }]
    return { messages, ending: written.length >= MAX_TURNS ? await finish(state, context) : undefined }
  },

  // The button for ending appears from the same count at which `play` accepts the move.
  view: ({ seed, tone, written }) => ({
    state: {
      turns: written.length,
      max_turns: MAX_TURNS,
      tone_label: entryOf(tones, tone).name,
      seed_label: entryOf(openings, seed).name,
    },
    options: [
      { id: 'continue', label: '我来接' },
      ...(written.length >= TURNS_TO_FINISH ? [{ id: 'finish', label: '就此收尾' }] : []),
    ],
    input_hint: '接着往下写一两句…',
    progress: `已写 ${written.length}/${MAX_TURNS} 段`,
  }),
}
