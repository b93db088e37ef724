import type {
  BigEvent,
  LifeAchievement,
  LifeDiaryEntry,
  LifeDream,
  LifeGoal,
  LifeLetter,
  LifeMemory,
  LifeProfile,
  LifeRecord,
  LifeTimelineEvent,
  Relationship,
} from '../../contract/characters/life.ts'
import { MAY_BE_MISSING } from '../../contract/characters/life.ts'
import type { FetchOptions } from '../shell/requests/authFetch.ts'
import { ask, send } from '../shell/requests/send.ts'
import type { Effect } from '../shell/requests/writeKeys.ts'

/** The service writes the first days of a life before it answers. */
const ENABLE_MS = 120_000

/** `unknown`: the service failed to say. */
type LifeState = { kind: 'life'; life: LifeRecord } | { kind: 'generating' | 'none' | 'unknown' }

interface Outcome {
  success?: boolean
  error?: string
}

/** A slug or an agent's id is one path segment, whatever characters it holds. */
const pathOf = (character: string, rest = '') => `/api/agent/life/${encodeURIComponent(character)}${rest}`

const get = <T>(character: string, rest: string) =>
  ask<Partial<T> & Outcome>(['GET', pathOf(character, rest)])

const post = <T>(effect: Effect, character: string, rest: string, body?: object, options?: FetchOptions) =>
  ask<Partial<T> & Outcome>([effect, 'POST', pathOf(character, rest), body], options)

/** Fire and forget. */
const tell = (character: string, rest: string, body?: object) =>
  void post('sets', character, rest, body).catch(() => {})

export const lifeClient = {
  /** Rejects when the service can't be reached or its answer can't be read. */
  async life(character: string): Promise<LifeState> {
    const response = await send(['GET', pathOf(character), undefined, { [MAY_BE_MISSING]: '1' }])
    if (!response.ok) return { kind: response.status === 404 ? 'none' : 'unknown' }
    const reply = (await response.json()) as (Outcome & { life?: LifeRecord; generating?: boolean }) | null
    if (reply?.generating) return { kind: 'generating' }
    return reply?.success && reply.life ? { kind: 'life', life: reply.life } : { kind: 'none' }
  },
  enable: (character: string, meta: LifeProfile | null) =>
    post<{ status: string; life: LifeRecord; credits: number }>(
      'sets',
      character,
      '/enable',
      { meta },
      { timeout: ENABLE_MS, retries: 0 },
    ),
  pause: (character: string, paused: boolean) =>
    post<{ life_paused: boolean; life: LifeRecord }>('sets', character, '/toggle-pause', { paused }),
  disable: (character: string) => post<object>('sets', character, '/disable'),

  achievements: (character: string) =>
    get<{ achievements: LifeAchievement[]; new_unlocks: unknown[] }>(character, '/achievements'),
  acknowledgeAchievements: (character: string) => tell(character, '/achievements/clear-new'),
  dreams: (character: string) => get<{ dreams: LifeDream[] }>(character, '/dreams'),
  memories: (character: string) => get<{ memories: LifeMemory[] }>(character, '/memories'),
  timeline: (character: string) => get<{ timeline: LifeTimelineEvent[] }>(character, '/timeline'),
  diary: (character: string) => get<{ diary: LifeDiaryEntry[]; unlocked: boolean }>(character, '/diary'),
  goal: (character: string) =>
    get<{
      goal: LifeGoal
      storyline: { day: number; event: string }[]
      goal_achieved: { description: string } | null
    }>(character, '/goal'),
  letters: (character: string) => get<{ letters: LifeLetter[]; unread: number }>(character, '/letters'),
  letterRead: (character: string, id?: string) => tell(character, '/letters/read', { id }),

  async pendingBigEvent(character: string): Promise<BigEvent | null> {
    try {
      const response = await send(['GET', pathOf(character, '/big-events')])
      return response.ok ? (((await response.json()) as { pending?: BigEvent }).pending ?? null) : null
    } catch {
      return null // A decision that can't be asked for now is asked for later
    }
  },
  /** Opened in a new window, where the answer arrives as a download. */
  exportAddress: (character: string) => pathOf(character, '/export'),

  /** The user asked in a chat to read the diary. */
  askDiary: (character: string) =>
    post<{ msg: string; unlocked: boolean }>('makes', character, '/diary/ask', {}, { retries: 0 }),
  chatPing: (character: string) => tell(character, '/chat-ping', {}),

  async relationship(character: string): Promise<Relationship | undefined> {
    const response = await send(['GET', `/api/agent/${encodeURIComponent(character)}/relationship`])
    return response.ok ? ((await response.json()) as Relationship) : undefined
  },
}
