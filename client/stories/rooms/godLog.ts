// The last events of possession rooms, kept on the window for diagnostics.
import type { GodState, StoryTurnRequest } from '../../../contract/play/story.ts'
import { formatTime } from '../../kit/time.ts'

type GodLogEntry = { t: string; ev: string } & Record<string, unknown>

declare global {
  interface Window {
    __godLog?: GodLogEntry[]
  }
}

const KEPT_ENTRIES = 40
const KEPT_CHARACTERS = 40

/**
 * The fields come last and so win over a score value of the same name. A new array replaces the
 * old one, cut to its newest 40 entries.
 */
export function logGodEvent(god: GodState, ev: string, fields: object) {
  const { rounds, budget, used, layer, direct_left: left } = god
  const entry = { t: formatTime(Date.now(), 'HH:mm:ss'), ev, rounds, budget, used, layer, left, ...fields }
  window.__godLog = [...(window.__godLog ?? []), entry].slice(-KEPT_ENTRIES)
}

/**
 * The first match decides: a turn with a card and three lines is 'side', not 'say'.
 */
function kindOfTurn({ reveal, direct, whisper, plant, message }: StoryTurnRequest) {
  if (reveal) return 'reveal'
  if (direct) return 'direct'
  if (whisper || plant) return 'side'
  return message ? 'say' : 'advance'
}

/**
 * Texts are cut to 40 characters, and a missing card or direction is logged as an empty text.
 */
export function logSentTurn(god: GodState, request: StoryTurnRequest) {
  logGodEvent(god, kindOfTurn(request), {
    text: request.message.slice(0, KEPT_CHARACTERS),
    count: request.count ?? 0,
    whisper: request.whisper?.name ?? '',
    plant: request.plant?.name ?? '',
    direct: request.direct?.slice(0, KEPT_CHARACTERS) ?? '',
  })
}
