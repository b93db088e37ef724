// The five text games that a user plays with a character.

export interface AiGameInfo {
  id: string
  name: string
  emoji: string
  desc: string
}

/**
 * `satisfies` checks each entry against AiGameInfo without widening it, so the ids stay literal
 * types. An annotation as AiGameInfo[] would turn each id, and TextGameId with it, into plain
 * string.
 */
export const textGames = [
  { id: 'turtle', name: '海龟汤', emoji: '🐢', desc: 'ta 讲一个离奇的结局，你用是/否提问还原真相' },
  { id: 'twenty', name: '20 问', emoji: '❓', desc: '双向猜谜：你来猜 ta 想的，或 ta 来猜你心里的' },
  { id: 'story', name: '故事接龙', emoji: '📖', desc: '和 ta 轮流接故事' },
  { id: 'adventure', name: '文字冒险', emoji: '🧭', desc: 'ta 当向导，选择决定命运' },
  { id: 'lifesim', name: '人生模拟', emoji: '🌱', desc: '和 ta 一起过一生' },
] as const satisfies AiGameInfo[]

/**
 * Derived from the list, so 'turtle' is accepted, a misspelt id is a type error, and a new entry
 * joins the union by itself.
 */
export type TextGameId = (typeof textGames)[number]['id']

export const lifeAttributes = ['constitution', 'intelligence', 'charisma', 'wealth', 'luck'] as const
export type LifeAttribute = (typeof lifeAttributes)[number]
/**
 * The Record type demands a label for each attribute: one added to lifeAttributes without a label
 * here fails the type check.
 */
export const attributeLabels: Record<LifeAttribute, string> = {
  constitution: '体质',
  intelligence: '智力',
  charisma: '魅力',
  wealth: '财富',
  luck: '幸运',
}

export const MAX_TALENTS = 3
export const MAX_MOVE_LENGTH = 500

/** One move that the user can pick. */
export interface AiGameChoice {
  id: string
  label: string
  kind?: string
  kind_label?: string
  cost?: number
}

export interface PendingAiGame {
  session_id: string
  /**
   * Plain string, not TextGameId, so the compiler does not hold it to the ids in textGames.
   */
  game: string
  game_label: string
  agent_name: string
  progress: string
  spent: number
  emoji: string
}

export interface AiGameStats {
  total: { played: number; won: number; rate: number }
  best_streak: number
  streak: number
  games: { id: string; name: string; won: number; played: number; rate: number }[]
  by_agent: { agent_id: string; name: string; won: number; played: number }[]
  history: {
    game_type: string
    agent_id: string
    title: string
    review: string
    won: boolean
    ts_str: string
  }[]
}
