// What each game's result card says, in the order in which it is drawn.
import { displayText } from './cleaning.ts'
import type { Figure } from './headsUp.ts'
import type { AiGameResult } from './records.ts'

interface Block {
  head: string
  lines: string[]
}

/**
 * Cards are plain data. Texts are already worded and in order here, and a missing `variant` means
 * that the card has no second kind of new game to offer.
 */
export interface ResultCard {
  kicker: string
  title: string
  isWin: boolean
  meta: string
  /** The solution, above the figures. */
  answer?: Block
  figures: Figure[]
  blocks: Block[]
  again: string
  variant?: string
}

/** A block, or none when it has nothing to say. */
const block = (head: string, ...lines: string[]): Block[] =>
  lines.some(Boolean) ? [{ head, lines: lines.filter(Boolean) }] : []
const bullets = (items: string[]) => items.map((item) => `· ${item}`)
/**
 * The fallback line keeps the block on the card when the list is empty, where bullets alone would
 * make it disappear.
 */
const bulletsOr = (items: string[], none: string) => (items.length > 0 ? bullets(items) : [none])
/**
 * An empty text stays empty instead of becoming a pair of brackets, so that block can still drop
 * it.
 */
const quote = (text: string) => text && `「${text}」`
const credits = ({ points, spent }: AiGameResult): Figure[] => [
  ['积分', `+${points}`],
  ['本局花', spent],
]

/**
 * The reason matters only for a loss. A lost game with reason 'limit', 20 questions and 2 clues
 * reads "问满 · 用 20 问 · 线索 2 条". The ten-question challenge is offered only after a win.
 */
function turtle(result: AiGameResult): ResultCard {
  const { won, reason, asks, clues } = result
  const loss = reason === 'limit' ? '问满' : '放弃'
  return {
    kicker: '卷 宗 结 案',
    title: displayText(result.title),
    isWin: won,
    meta: `${won ? '破案' : loss} · 用 ${asks} 问 · 线索 ${clues} 条`,
    answer: { head: '汤 底', lines: [displayText(result.text)] },
    figures: [['问', asks], ['线索', clues], ...credits(result)],
    blocks: [
      ...block('你确认的', ...bullets(result.hits)),
      ...block('你排除的', ...bullets(result.miss)),
      ...block('你的答案', quote(result.guess)),
    ],
    again: '再来一碗',
    variant: won ? '10 问挑战' : undefined,
  }
}

/**
 * Unlike the turtle card, this one keeps its two lists visible when they are empty, each with a
 * sentence of its own. The ending tells apart only 'limit' and 'giveup', and every other reason
 * reads as 收手.
 */
function twenty(result: AiGameResult): ResultCard {
  const { mode, reason, asks, hits, miss } = result
  const end = reason === 'limit' ? '问满了' : reason === 'giveup' ? '放弃' : '收手'
  return {
    kicker: '灯 全 灭 之 前',
    title: result.title,
    isWin: result.won,
    meta: `${mode === 'ai_guess' ? 'ta 猜我' : '我猜 ta'} · 用 ${asks} 问 · ${end}`,
    answer: { head: '答 案', lines: [result.text] },
    figures: [['问', asks], ['确认', hits.length], ['排除', miss.length], ...credits(result)],
    blocks: [
      ...block('你确认的', ...bulletsOr(hits, '这一局没问出什么「是」')),
      ...block('你排除的', ...bulletsOr(miss, '一条都没排除掉——这就是要多花几问的原因')),
      ...block('你一直没排除的那一问', quote(result.reveal)),
    ],
    again: '再来一局',
    variant: '换个玩法',
  }
}

/**
 * A story can't be lost, so the card is always a win and the grade carries the judgement. The
 * answer block shows the intro, with its lines numbered from 1.
 */
function story(result: AiGameResult): ResultCard {
  const { turns, grade } = result
  return {
    kicker: '故 事 收 场',
    title: displayText(result.title),
    isWin: true,
    meta: `${result.seed_label} · ${result.tone_label} · 写了 ${turns}/${result.max_turns} 段 · 成篇度 ${grade}`,
    answer: {
      head: `《${result.story_title}》`,
      lines: result.intro.map((line, at) => `${at + 1}. ${line}`),
    },
    figures: [['段', turns], ['成篇度', grade], ...credits(result)],
    blocks: [
      ...block('最 妙 的 一 转', quote(result.best)),
      ...block('最 突 兀 的 一 处', quote(result.weird)),
      ...block('收 尾', result.tail),
    ],
    again: '再来一篇',
    variant: '换个开头',
  }
}

/**
 * There is no solution to reveal, so `answer` is left out. The items used are joined into one
 * line, and with no items the joined text is empty and the block goes away.
 */
function adventure(result: AiGameResult): ResultCard {
  const { won, turns } = result
  const end = result.reason === 'dead' ? '倒在半路' : '走到底'
  return {
    kicker: '这 条 路 走 完 了',
    title: displayText(result.title),
    isWin: won,
    meta: `${result.world_label} · 目标「${result.goal}」 · ${turns}/${result.max_turns} 步 · ${end}`,
    figures: [['步', turns], ['剩体力', `${result.hp}/${result.hp_max}`], ...credits(result)],
    blocks: [
      ...block('用 掉 的', result.items_used.join(' · ')),
      ...block(won ? '走 出 来 了' : '倒 在 半 路', result.text, quote(result.end_title)),
    ],
    again: '再走一条',
    variant: '换个世界',
  }
}

/**
 * A stated cause of death comes first. Without one, a win reads as 寿终正寝 and a loss as 离世. A
 * missing score is shown as 0.
 */
function lifesim(result: AiGameResult): ResultCard {
  const { won, age } = result
  return {
    kicker: '这 一 生 走 完 了',
    title: displayText(result.title),
    isWin: won,
    meta: `${result.world_name} · 活到 ${age} 岁 · ${result.cause || (won ? '寿终正寝' : '离世')}`,
    figures: [['总分', result.score ?? 0], ['活到', age], ...credits(result)],
    blocks: [
      ...block('这 一 生 的 三 个 节 点', ...bullets(result.nodes)),
      ...block('墓 志 铭', result.epitaph),
    ],
    again: '再来一世',
    variant: '换个活法',
  }
}

/**
 * The function names are the game ids, so renaming a function unlinks its card. A Map also finds
 * nothing for ids such as 'constructor', which a plain object would inherit.
 */
const cards = new Map(Object.entries({ turtle, twenty, story, adventure, lifesim }))

export const resultCardOf = (result: AiGameResult) => cards.get(result.game)?.(result)
