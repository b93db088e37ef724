// What the five games have in common. A game knows its rules and prompts, and nothing of money or storage.
import type * as v from 'valibot'
import type { AiGameChoice } from '../../../contract/play/textGames.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { GameResult } from '../../store/games/textGames.ts'

export interface Message {
  type: 'chat' | 'soup' | 'sys' | 'clue' | 'config' | 'node' | 'event' | 'result'
  [field: string]: unknown
}

export interface Move {
  action: string
  text: string
  alloc?: Record<string, number>
  talent_ids?: string[]
}

/** What a game may draw on during one move. */
export interface GameContext {
  characterName: string
  random: () => number
  /** The user's earlier results in this game, latest first. */
  past: GameResult[]
  /** Whether the user has been shown the solution of the puzzle with this title. */
  isRevealed: (puzzle: string) => boolean
  /** Asks the model, as the character, for checked JSON. `fallback` answers when no model is configured. */
  ask: <T>(schema: v.GenericSchema<unknown, T>, prompt: string, fallback: () => T) => Promise<T>
}

export interface Ending {
  won: boolean
  /** On top of the game's reward for a win. */
  bonus?: number
  /** The title of the puzzle whose solution the card shows. Solving it again returns at most what the game has cost. */
  puzzle?: string
  /** Title and review in the history. */
  record: Pick<GameResult, 'title' | 'review' | 'turns'>
  /** The fields of the result card. */
  card: { title: string; hook: string; [field: string]: unknown }
}

export interface Turn {
  messages: Message[]
  ending?: Ending
}

interface OptionEntry {
  id: string
  name: string
  desc?: string
}

/** The chosen entry's id for each option group. */
type Chosen = Record<string, string>

export interface Game<State = unknown> {
  options: Record<string, readonly OptionEntry[]>
  reward: number
  /** Where it isn't the usual price. */
  openingPrice?(chosen: Chosen): number
  open(
    chosen: Chosen,
    context: GameContext,
    isChallenge: boolean,
  ): Promise<{ state: State; messages: Message[] }>
  /** Changes `state` in place; it is stored only when the move succeeds. */
  play(state: State, move: Move, context: GameContext): Promise<Turn>
  /** What the user may see of the state, and do next. */
  view(state: State): { state: object; options: AiGameChoice[]; input_hint: string; progress: string }
}

export const userLine = (text: string): Message => ({ type: 'chat', role: 'user', text })
export const characterLine = (text: string): Message => ({ type: 'chat', role: 'agent', text })
export const note = (text: string): Message => ({ type: 'sys', text })

export const illegalMove = (text = '现在不能这样走') => new Refusal(400, text)

/** The text of a free-text move. */
export function writtenText({ action, text }: Move) {
  if (action || !text) throw illegalMove()
  return text
}

export function entryOf<Entry extends OptionEntry>(entries: readonly Entry[], id: string | undefined): Entry {
  const entry = entries.find((one) => one.id === id)
  if (!entry) throw new Refusal(400, '没有这个选项')
  return entry
}

/** Keeps a game's own data about its options out of the reply. */
export const listed = (entries: readonly OptionEntry[]) =>
  entries.map(({ id, name, desc }) => ({ id, name, desc }))

/** The user's words inside a prompt, quoted so that they can't pass for instructions. */
export const quoted = (text: string) => JSON.stringify(text)
