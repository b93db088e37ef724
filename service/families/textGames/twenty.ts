/*
 * Plays twenty questions in either direction: the player guesses what the character thought of, or
 * the character guesses what the player wrote down. `play` hands a move to `userAsks` or
 * `characterAsks` by the mode in the state, and both record into `asked`, whose length is the
 * count of used questions. The category's things and traits drive the fallbacks, which can judge a
 * question or ask the next one without a model. In `endingOf`, `won` is meant from the player's
 * side in both modes.
 */
import * as v from 'valibot'
import { optionalWords, words } from '../../engines/answerSchemas.ts'
import { pick } from '../../random.ts'
import { type Category, categories } from '../../seeds/textGames/things.ts'
import {
  characterLine,
  type Ending,
  entryOf,
  type Game,
  type GameContext,
  illegalMove,
  listed,
  type Move,
  quoted,
  type Turn,
  userLine,
  writtenText,
} from './game.ts'
import {
  type Asked,
  Judgement,
  judgementForm,
  mentions,
  textsWith,
  transcriptOf,
  type Verdict,
} from './questions.ts'

const MAX_ASKS = 20
const MAX_SECRET_LENGTH = 20

const modes = [
  { id: 'user_guess', name: '我来猜' },
  { id: 'ai_guess', name: 'ta 来猜' },
]
const answers = { yes: '是。', no: '不是。', half: '算是一半吧。', unknown: '这个说不好，换个问法？' }
/**
 * The ids are verdicts themselves, and `as const` keeps them literal so that `verdictOf` can
 * return a tapped id as it is.
 */
const replies = [
  { id: 'yes', label: '是' },
  { id: 'no', label: '不是' },
  { id: 'unknown', label: '说不好' },
] as const
const giveUp = { id: 'giveup', label: '放弃' }

/** The next question of the character. `guess` is set when it names a thing; the question is empty when it gives up. */
const Question = v.pipe(
  v.object({ question: words(60), guess: optionalWords(MAX_SECRET_LENGTH) }),
  // Models write "无" or a hunch here beside a general question, and a yes to that question would end the game
  v.transform(({ question, guess }) => ({
    question,
    guess: guess !== '无' && question.includes(guess) ? guess : '',
  })),
)
type Question = v.InferOutput<typeof Question>

interface State {
  mode: string
  category: string
  /** Empty until the user has written it down, when the character guesses. */
  secret: string
  asked: Asked[]
  /**
   * The character's question that still waits for an answer. While it is missing in `ai_guess`
   * mode, the next move is taken as the secret.
   */
  open?: Question
}

/**
 * The exact wording also serves as a key: `questionByTraits` looks it up in `asked` to tell which
 * things it has already named.
 */
const guessOf = (thing: string) => `是${thing}吗？`

function judgeByTraits({ things, traits }: Category, secret: string, text: string): Judgement {
  const named = things.filter((thing) => text.includes(thing))
  // Naming several things at once gets no verdict, or a player could win by listing the whole
  // category.
  if (named.length > 1) return { verdict: 'unknown', solved: false, remark: '一次只能猜一个。' }
  if (named.length === 1)
    return { verdict: named[0] === secret ? 'yes' : 'no', solved: named[0] === secret, remark: '' }
  // The first trait that matches decides, so the order of the traits matters when a question
  // touches two of them.
  const trait = traits.find(({ keywords }) => mentions(text, keywords))
  if (trait) return { verdict: trait.of.includes(secret) ? 'yes' : 'no', solved: false, remark: '' }
  // The length of the text picks the suggestion, so the same question gets the same hint: 7
  // characters with 5 traits give index 2.
  return {
    verdict: 'unknown',
    solved: false,
    remark: `比如问问「${traits[text.length % traits.length]?.question}」`,
  }
}

/** Asks what halves the things that still fit, then names them one by one. */
function questionByTraits({ things, traits }: Category, asked: Asked[]): Question {
  const verdictOn = (question: string) => asked.find(({ text }) => text === question)?.verdict
  // A thing drops out once it was named, or when an answer contradicts it: `no` to a trait it has,
  // or `yes` to one it lacks. An `unknown` rules out nothing.
  const fitting = things.filter(
    (thing) =>
      !verdictOn(guessOf(thing)) &&
      traits.every(({ question, of }) => verdictOn(question) !== (of.includes(thing) ? 'no' : 'yes')),
  )
  // A trait shared by none or all of the remaining things would tell nothing, so it is skipped.
  // The rest are ranked by distance from an even split: with 8 things left, a count of 3 scores 2
  // and a count of 7 scores 6, so the first is asked.
  const [best] = traits
    .map(({ question, of }) => ({ question, count: fitting.filter((thing) => of.includes(thing)).length }))
    .filter(({ question, count }) => !verdictOn(question) && count > 0 && count < fitting.length)
    .sort((a, b) => Math.abs(2 * a.count - fitting.length) - Math.abs(2 * b.count - fitting.length))
  if (best) return { question: best.question, guess: '' }
  // With nothing left that fits, the question is empty, which `characterAsks` takes as giving up.
  const [guess = ''] = fitting
  return { question: guess && guessOf(guess), guess }
}

function verdictOf({ action, text }: Move): Verdict {
  const tapped = replies.find(({ id }) => id === action)
  if (tapped) return tapped.id
  if (action) throw illegalMove()
  // Has to come before the test for `no`: 「不知道」 and 「不确定」 begin with 不 and would be read as a
  // denial.
  if (/不知道|不确定|不一定|说不好|不清楚/.test(text)) return 'unknown'
  if (/^(不|否|没|错)/.test(text)) return 'no'
  if (/^(是|对|嗯|有|会|能)/.test(text)) return 'yes'
  throw illegalMove('回答「是」「不是」或「说不好」就行')
}

function endingOf({ mode, category, secret, asked }: State, won: boolean, reason: string): Ending {
  const isGuesser = mode === 'user_guess'
  const titles = isGuesser ? ['灯灭了，没猜到', '猜中了'] : ['被 ta 猜中了', '你难住了 ta']
  const title = reason === 'giveup' ? '这局先到这儿' : (titles[Number(won)] ?? '')
  // A trait that is true of the secret and that no question touched. The card shows it to a player
  // who guessed and lost. A secret outside the category's lists has none.
  const unasked = entryOf(categories, category).traits.find(
    ({ of, keywords }) => of.includes(secret) && !asked.some(({ text }) => mentions(text, keywords)),
  )
  // The secret is still empty when the player gives up before writing it down, so the review then
  // holds the title alone.
  return {
    won,
    record: { title: '', review: secret ? `${title}：${secret}` : title, turns: asked.length },
    card: {
      title,
      hook: isGuesser ? '换 ta 来猜你的，看看谁更快。' : '下一局换你来猜。',
      text: secret || '还没来得及想',
      mode,
      reason,
      asks: asked.length,
      hits: textsWith(asked, 'yes'),
      miss: textsWith(asked, 'no'),
      reveal: isGuesser && !won ? unasked?.question : '',
    },
  }
}

async function userAsks(state: State, move: Move, { ask }: GameContext): Promise<Turn> {
  const text = writtenText(move)
  const { secret, asked } = state
  const { verdict, solved, remark } = await ask(
    Judgement,
    `你们在玩 20 问，你心里想的是「${secret}」（保密）。已问过：\n${transcriptOf(asked)}\n对方现在问：${quoted(text)}\n` +
      `只有对方单独说中了这个东西或它的别名，solved 才为 true。${judgementForm}`,
    () => judgeByTraits(entryOf(categories, state.category), secret, text),
  )
  asked.push({ text, verdict })
  // A remark that contains the secret is dropped whole, as it would give the answer away in a
  // hint.
  const aside = remark.includes(secret) ? '' : remark
  const messages = [userLine(text), characterLine(solved ? `对，就是${secret}！` : answers[verdict] + aside)]
  if (solved) return { messages, ending: endingOf(state, true, 'solved') }
  return { messages, ending: asked.length >= MAX_ASKS ? endingOf(state, false, 'limit') : undefined }
}

/** The model is never told the secret: the service compares its guesses with it. */
async function characterAsks(state: State, move: Move, { ask }: GameContext): Promise<Turn> {
  const { asked, open } = state
  const messages = []
  if (open) {
    // An answer that can't be read throws here, before anything is recorded, so it uses up no
    // question.
    const verdict = verdictOf(move)
    asked.push({ text: open.question, verdict })
    messages.push(userLine(replies.find(({ id }) => id === move.action)?.label ?? move.text))
    // The player's yes to a named thing ends the game, even if that name isn't spelled like the
    // secret, as with an alias.
    if (open.guess && verdict === 'yes') return { messages, ending: endingOf(state, false, 'solved') }
    if (asked.length >= MAX_ASKS) return { messages, ending: endingOf(state, true, 'limit') }
  } else {
    state.secret = writtenText(move)
    // The secret is already in the state by now, but `/action` stores the state only after a move
    // succeeds, so a refusal doesn't keep the long text.
    if (state.secret.length > MAX_SECRET_LENGTH)
      throw illegalMove(`写个名字就好，最多 ${MAX_SECRET_LENGTH} 个字`)
    messages.push(userLine(`想好了（${state.secret}，ta 看不到）`))
  }

  const category = entryOf(categories, state.category)
  const next = await ask(
    Question,
    `你们在玩 20 问，对方心里想了一种${category.name}，你来猜，还剩 ${MAX_ASKS - asked.length} 问。已问过：\n${transcriptOf(asked)}\n` +
      '用你的口吻问下一个是/否问题，不要重复。只输出 JSON：{"question":"问题","guess":"这一问是在猜具体的东西时写它的名字，否则留空"}',
    () => questionByTraits(category, asked),
  )
  if (!next.question) return { messages, ending: endingOf(state, true, 'stumped') }
  state.open = next
  messages.push(characterLine(next.question))
  // An exact match is answered by the service at once, without waiting for the player's yes. The
  // question is recorded first so that the ending counts it. Other spellings go to the player as
  // an open question.
  if (next.guess !== state.secret) return { messages }
  asked.push({ text: next.question, verdict: 'yes' })
  return { messages, ending: endingOf(state, false, 'solved') }
}

export const twenty: Game<State> = {
  options: { mode: modes, category: listed(categories) },
  reward: 6,

  async open(chosen, { ask, random }) {
    const { id, name, things } = entryOf(categories, chosen.category)
    const state: State = { mode: entryOf(modes, chosen.mode).id, category: id, secret: '', asked: [] }
    if (state.mode === 'ai_guess')
      return {
        state,
        messages: [
          characterLine(`想一种${name}，写在下面封好。我不偷看，${MAX_ASKS} 问之内猜不中就算你赢。`),
        ],
      }

    // The example shows the model how common the thing should be, and becomes the secret itself if
    // the fallback is used.
    const example = pick(things, random)
    const { thing } = await ask(
      v.object({ thing: words(MAX_SECRET_LENGTH) }),
      `你们要玩 20 问。想一种人人都认识的${name}让对方猜，常见程度和「${example}」差不多。只输出 JSON：{"thing":"名字"}`,
      () => ({ thing: example }),
    )
    state.secret = thing
    return {
      state,
      messages: [characterLine(`我想好了一种${name}。${MAX_ASKS} 盏灯，问一次灭一盏，开始吧。`)],
    }
  },

  async play(state, move, context) {
    if (move.action === 'giveup') return { messages: [], ending: endingOf(state, false, 'giveup') }
    return (state.mode === 'ai_guess' ? characterAsks : userAsks)(state, move, context)
  },

  // Leaves `secret` out on purpose: the player who guesses must not receive it with the view.
  view({ mode, category, asked, open }) {
    const count = asked.length
    const shown = {
      state: {
        mode,
        q_count: count,
        max_asks: MAX_ASKS,
        asks_left: MAX_ASKS - count,
        category_label: entryOf(categories, category).name,
      },
      progress: `已问 ${count}/${MAX_ASKS}`,
    }
    if (mode === 'user_guess') {
      const options = [{ id: 'ask', label: '提个问题' }, { id: 'guess', label: '直接猜' }, giveUp]
      return { ...shown, options, input_hint: '问一个是/否问题，或直接猜' }
    }
    // An open question calls for the answer buttons. Without one the secret hasn't been written
    // yet, so the player is asked for it.
    if (open) return { ...shown, options: [...replies, giveUp], input_hint: '是 / 不是 / 说不好' }
    return { ...shown, options: [{ id: 'secret', label: '写下答案' }, giveUp], input_hint: '你心里想的是…' }
  },
}
