/*
 * Combines the games that ship with the client and the downloadable ones from the service into one
 * item shape, told apart by `kind`. Entries pass through `downloadItems` first, and the result is
 * handed to `ranking` and `search`, which put it behind the fixed games. Shelves and the random
 * pick draw on the fixed games alone. Nothing here keeps state, so callers hold the downloads and
 * the last pick.
 */
import type { GameEntry } from '../../../contract/play/games.ts'

interface Listed {
  id: string
  name: string
  cat: string
  /** One line of description. */
  meta: string
  /** The label under a cover. */
  short: string
  /** The editors' line in the ranking. */
  reason?: string
  badge?: string
}

export type DownloadItem = Listed & GameEntry & { kind: 'dl' }
export type GameCatalogueItem = (Listed & { kind: 'ai' | 'builtin' }) | DownloadItem

export const categories = ['益智', '数字', '棋牌', '街机', '文字']
export const ALL_RANKS = '总榜'
export const ALL_CATEGORIES = '全部'

const ai = (id: string, name: string, about: string, reason: string): GameCatalogueItem => ({
  id,
  name,
  cat: '文字',
  kind: 'ai',
  meta: `AI · ${about}`,
  short: 'AI 对局',
  reason,
})
const builtIn = (
  id: string,
  name: string,
  cat: string,
  about: string,
  reason: string,
): GameCatalogueItem => ({
  id,
  name,
  cat,
  kind: 'builtin',
  meta: `内置 · ${about}`,
  short: '内置',
  reason,
})

const fixedGames = [
  ai('turtle', '海龟汤', '是/否提问', '先听结局，再倒推真相'),
  { ...builtIn('puzzle', '拼图', '益智', '每日一拼', '睡前拼一张，拼完就收'), badge: '每日' },
  builtIn('g2048', '2048', '数字', '挑战最高分', '没有尽头的数字'),
  builtIn('flip', '记忆翻牌', '益智', '三档难度', '三档难度，越翻越快'),
  builtIn('snake', '贪吃蛇', '街机', '十字键', '十字键，老派手感'),
  builtIn('blackjack', '21 点', '棋牌', '比点不爆', '别爆，就够了'),
  ai('twenty', '20 问', '双向猜谜', '你猜 ta，ta 猜你'),
  ai('story', '故事接龙', '轮流接故事', '一人一句，接成一段'),
  ai('adventure', '文字冒险', '多结局', '选错也能重来'),
  ai('lifesim', '人生模拟', '一起过一生', '把一生过成一条时间线'),
]

/**
 * Also serves as the list of taken ids in `downloadItems`. A fixed game missing here would drop
 * out of the ranking and could be doubled by a download.
 */
const editorialOrder = [
  'turtle',
  'puzzle',
  'g2048',
  'flip',
  'blackjack',
  'snake',
  'twenty',
  'story',
  'adventure',
  'lifesim',
]

export const builtInGames = fixedGames.filter(({ kind }) => kind === 'builtin')
export const aiGames = fixedGames.filter(({ kind }) => kind === 'ai')
export const editorsChoice = editorialOrder.flatMap((id) => fixedGames.filter((game) => game.id === id))

/**
 * Fixed ids win over downloads, so an id stands for one kind of game. An empty description falls
 * back to a general line, and the size becomes the label under the cover.
 */
export const downloadItems = (entries: GameEntry[]): DownloadItem[] =>
  entries
    .filter(({ id }) => !editorialOrder.includes(id))
    .map((entry) => ({ ...entry, kind: 'dl', meta: entry.desc || '下载后离线可玩', short: entry.size }))

export const ranking = (downloads: DownloadItem[], chip: string) =>
  [...editorsChoice, ...downloads].filter(({ cat }) => chip === ALL_RANKS || cat === chip)

export const shelves = (chip: string) =>
  categories
    .filter((category) => chip === ALL_CATEGORIES || category === chip)
    .map((category) => ({ category, games: fixedGames.filter(({ cat }) => cat === category) }))

/**
 * Name, description and category are matched as one lower-case string, so "ai" finds the AI games
 * through their description. A blank text matches everything.
 */
export function search(downloads: DownloadItem[], text: string) {
  const query = text.trim().toLowerCase()
  return [...fixedGames, ...downloads].filter(({ name, meta, cat }) =>
    (name + meta + cat).toLowerCase().includes(query),
  )
}

/** The id of any AI game but the last one drawn. */
export function drawAiGame(last: string | undefined, chance: () => number) {
  // With no last pick all five AI games stay in the draw. With one left out, a chance of 0.5 gives
  // index 2 of four.
  const others = aiGames.filter(({ id }) => id !== last)
  return others[Math.floor(chance() * others.length)]?.id ?? 'turtle'
}
