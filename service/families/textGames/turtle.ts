/*
 * Runs a riddle game in which the player asks yes/no questions about a strange scene until they
 * can tell the truth behind it. `open` picks or invents a soup and puts it in the state whole.
 * `play` has each statement judged, by the model or by keywords as the fallback, and records the
 * verdict before it looks for an ending. Questions and clues draw on one budget, which `asksOf`
 * adds up for the limit, the clue rule and the view.
 */
import * as v from 'valibot'
import { listUpTo, words } from '../../engines/answerSchemas.ts'
import { pick } from '../../random.ts'
import { type Soup, soups } from '../../seeds/textGames/soups.ts'
import {
  characterLine,
  type Ending,
  entryOf,
  type Game,
  type GameContext,
  illegalMove,
  type Message,
  quoted,
  userLine,
  writtenText,
} from './game.ts'
import {
  type Asked,
  Judgement,
  judgementForm,
  mentions,
  recapOf,
  textsWith,
  transcriptOf,
} from './questions.ts'

const MAX_ASKS = 20
const CHALLENGE_ASKS = 10
const RECAP_EVERY = 5

const difficulties = [
  { id: 'easy', name: '清汤' },
  { id: 'normal', name: '浓汤' },
  { id: 'hard', name: '老汤' },
]
const answers = { yes: '是。', no: '不是。', half: '沾边，但不全对。', unknown: '这个和真相关系不大。' }

/**
 * Stored as JSON between moves, so it holds plain data. It includes the truth and the clues not
 * yet given, which must stay out of what `view` returns.
 */
interface State {
  soup: Soup
  maxAsks: number
  asked: Asked[]
  clues: number
}

const NewSoup = v.object({
  title: words(12),
  scenario: words(200),
  truth: words(400),
  clues: listUpTo(3, words(60)),
  suggest: listUpTo(3, words(20)),
})

/** The written puzzles come first; the model invents more once the user has seen them. */
async function chooseSoup(
  level: { id: string; name: string },
  { past, isRevealed, random, ask }: GameContext,
): Promise<Soup> {
  const fitting = soups.filter(({ difficulty }) => difficulty === level.id)
  const unseen = fitting.filter(({ title }) => !isRevealed(title))
  if (unseen.length > 0) return pick(unseen, random)
  // The prompt lists up to 20 earlier titles to avoid, while the fallback leaves out just the
  // first of them, so that it still has soups to pick from.
  const told = past.slice(0, 20).map(({ title }) => title)
  const soup = await ask(
    NewSoup,
    `原创一道难度为 ${level.id} 的海龟汤：谜面离奇，汤底合情合理，不血腥。不要和这些重复：${told.join('、')}。` +
      '只输出 JSON：{"title":"短标题","scenario":"谜面","truth":"汤底","clues":[由浅到深的三条线索],"suggest":[三个适合开场的是/否问题]}',
    () =>
      pick(
        fitting.filter(({ title }) => title !== told[0]),
        random,
      ),
  )
  // An invented soup has no keyword lists, so they start empty. The spread comes last, so a
  // written soup from the fallback keeps its own.
  return { difficulty: level.id, keys: [], yes: [], no: [], ...soup }
}

/**
 * Stands in for the model by looking for words. With three keys, naming two gives `yes` and a
 * nudge, naming two plus a wrong word gives `half`, and naming all three without a wrong word
 * solves it.
 */
function judgeByKeywords({ keys, yes, no }: Soup, text: string): Judgement {
  const found = keys.filter((key) => mentions(text, key)).length
  const isWrong = no.some((word) => text.includes(word))
  // `found > 0` matters for invented soups: with no keys, 0 of 0 would otherwise count as a full
  // match and any question would win.
  if (found > 0 && found === keys.length && !isWrong) return { verdict: 'yes', solved: true, remark: '' }
  if (found > 0)
    return {
      verdict: isWrong ? 'half' : 'yes',
      solved: false,
      remark: '这一点很关键，把前因后果连成一句试试。',
    }
  if (isWrong) return { verdict: 'no', solved: false, remark: '' }
  return { verdict: yes.some((word) => text.includes(word)) ? 'yes' : 'unknown', solved: false, remark: '' }
}

const asksOf = ({ asked, clues }: State) => asked.length + clues

function endingOf(
  state: State,
  reason: 'solved' | 'limit' | 'giveup',
  { past, isRevealed }: GameContext,
  guess = '',
): Ending {
  const { soup, asked, clues } = state
  const won = reason === 'solved'
  const asks = asksOf(state)
  const solved = past.filter(({ is_won }) => is_won)
  const titles = new Set(solved.map(({ title }) => title))
  const isNew = won && !titles.has(soup.title)
  // This game's count joins in only when it was won. After wins in 12 and 9, a win in 7 gives a
  // best of 7 and a loss leaves 9. With no wins the card shows 0, as `Math.min()` of nothing is
  // Infinity.
  const counts = [...solved.map(({ turns }) => turns), ...(won ? [asks] : [])]
  const winHook = isRevealed(soup.title)
    ? '这碗汤你见过汤底，奖励最多抵掉本局的花费。'
    : '锅里还有别的汤，要不要再盛一碗？'
  return {
    won,
    puzzle: soup.title,
    record: { title: soup.title, review: won ? `${asks} 问破案` : '没能破案', turns: asks },
    card: {
      title: won ? `真相大白：${soup.title}` : `悬案：${soup.title}`,
      hook: won ? winHook : '下一碗先问人和动机，会快很多。',
      text: soup.truth,
      reason,
      asks,
      clues,
      guess,
      hits: textsWith(asked, 'yes').filter((text) => text !== guess),
      miss: textsWith(asked, 'no'),
      dex: {
        total: titles.size + Number(isNew),
        best_asks: counts.length > 0 ? Math.min(...counts) : 0,
        new: isNew,
      },
    },
  }
}

function giveClue(state: State): Message {
  const { clues } = state.soup
  if (state.clues >= clues.length) throw illegalMove('线索已经给完了')
  // A clue costs one ask, and `play` doesn't check the limit after giving one. Refusing it at the
  // last ask keeps the budget from running out without an ending.
  if (state.maxAsks - asksOf(state) <= 1) throw illegalMove('只剩最后一问了，留给答案吧')
  // The fields are evaluated in order: the text is read at the old index and `clue_no` after the
  // increment, so the clue at index 0 is shown as number 1.
  return { type: 'clue', text: clues[state.clues++], clue_no: state.clues, clue_max: clues.length }
}

export const turtle: Game<State> = {
  options: { difficulty: difficulties },
  reward: 10,

  async open(chosen, context, isChallenge) {
    const level = entryOf(difficulties, chosen.difficulty)
    const soup = await chooseSoup(level, context)
    const maxAsks = isChallenge ? CHALLENGE_ASKS : MAX_ASKS
    const { scenario, suggest } = soup
    return {
      state: { soup, maxAsks, asked: [], clues: 0 },
      messages: [
        { type: 'soup', soup_no: context.past.length + 1, difficulty_label: level.name, scenario, suggest },
        characterLine(`你有 ${maxAsks} 问，我只答是或不是。想明白了，就把真相整句说给我听。`),
      ],
    }
  },

  async play(state, move, context) {
    if (move.action === 'giveup') return { messages: [], ending: endingOf(state, 'giveup', context) }
    if (move.action === 'clue') return { messages: [giveClue(state)] }

    const text = writtenText(move)
    const { soup, asked } = state
    const { verdict, solved, remark } = await context.ask(
      Judgement,
      `你在主持海龟汤。谜面：${soup.scenario}\n汤底（保密）：${soup.truth}\n已问过：\n${transcriptOf(asked)}\n` +
        `对方现在说：${quoted(text)}\n只有对方说出了汤底的核心因果，solved 才为 true。${judgementForm}`,
      () => judgeByKeywords(soup, text),
    )
    // Pushed after the judging, so the transcript in the prompt holds earlier questions only, and
    // before the endings, which count this one.
    asked.push({ text, verdict })
    const messages = [userLine(text), characterLine(solved ? '对，就是这样。' : answers[verdict] + remark)]
    // Comes before the limit check, so a right answer on the last ask still wins.
    if (solved) return { messages, ending: endingOf(state, 'solved', context, text) }
    if (asksOf(state) >= state.maxAsks) return { messages, ending: endingOf(state, 'limit', context) }
    if (asked.length % RECAP_EVERY === 0) messages.push(recapOf(asked))
    return { messages }
  },

  view(state) {
    // Sends counts and never the text of the truth or a clue. The clue option follows the same two
    // conditions as `giveClue`, so it isn't offered when it would be refused.
    const asks = asksOf(state)
    const left = state.maxAsks - asks
    const clueMax = state.soup.clues.length
    return {
      state: { q_count: asks, asks_left: left, verifies: state.clues, clue_max: clueMax },
      options: [
        { id: 'guess', label: '说出真相' },
        ...(state.clues < clueMax && left > 1 ? [{ id: 'clue', label: '要条线索' }] : []),
        { id: 'giveup', label: '放弃看汤底' },
      ],
      input_hint: '问是/否问题，或说真相',
      progress: `已问 ${asks}/${state.maxAsks}`,
    }
  },
}
