/*
 * Turns the state of a running game into the short label and value pairs shown above it, and
 * fractions into whole percentages. The game id selects the row, and an id without a case gives an
 * empty one. The state arrives with its fields filled in by stateOf, so the values are used
 * without checks.
 */
import { clamp } from '../../kit/numbers.ts'
import type { AiGameState } from './records.ts'

export type Figure = [label: string, value: string | number]

/**
 * 3 of 4 gives 75, and 5 of 4 is held at 100. A whole of 0 counts as 100, which avoids a division
 * by zero.
 */
export const percentOf = (value: number, whole = 100) =>
  clamp(Math.round((100 * value) / (whole || 100)), 0, 100)

const ifGiven = (label: string, value: string): Figure[] => (value ? [[label, value]] : [])

export function headsUpFigures(game: string, state: AiGameState, soupNumber: string): Figure[] {
  const turns = `${state.turns}/${state.max_turns}`
  switch (game) {
    case 'turtle':
      return [
        ['已问', state.q_count],
        ['还剩', state.asks_left],
        ['线索', `${state.verifies}/${state.clue_max}`],
        ['卷宗', `No.${soupNumber || '—'}`],
      ]
    case 'twenty':
      return [
        [state.mode === 'ai_guess' ? 'TA 问' : '已问', `${state.q_count}/${state.max_asks}`],
        ['还剩', state.asks_left],
        ...ifGiven('类别', state.category_label),
      ]
    case 'story':
      return [
        ['已写', turns],
        ['基调', state.tone_label],
        ['开头', state.seed_label],
      ]
    case 'adventure':
      return [
        ['体力', `${state.hp}/${state.hp_max}`],
        ['目标', state.goal],
        ['步', turns],
      ]
    case 'lifesim':
      return [
        ['生命', state.hp],
        ['寿数', `${state.age}/${state.max_age}`],
        ...ifGiven('世界', state.world_name),
      ]
    default:
      return []
  }
}
