/** The simulated life of a character, as the service sends it. Any field may be missing. */
export interface LifeRecord {
  life_enabled?: boolean
  life_paused?: boolean
  /** `modern`, `fantasy`, `xianxia`, `wuxia`, or another world. */
  setting?: string
  environment?: Partial<
    Record<
      'name' | 'city' | 'type' | 'district' | 'living_condition' | 'housing' | 'description' | 'neighbors',
      string
    >
  >
  career?: { company?: string; position?: string; industry?: string; level?: string; salary?: number }
  employment_status?: string
  wallet?: LifeWallet
  mood?: LifeMood
  health?: {
    level?: number
    trend?: string
    log?: { date: string; delta: number; event: string }[]
  }
  schedule?: { weekday?: ScheduleEntry[]; weekend?: ScheduleEntry[] }
  log?: { today?: LogEntry[]; history?: { date: string; events: (string | LogEntry)[] }[] }
  events?: LifeEvent[]
  social_circle?: {
    friends?: { id: string; name: string; emoji: string; relationship: string; since: string }[]
  }
  weather?: { condition?: string; emoji?: string; temperature?: number; description?: string }
  birthday?: { month?: number; day?: number }
  _world_time?: { date_display?: string; time_of_day?: string; description?: string }
  _today_festivals?: { name: string; description: string; effect: string }[]
  _cumulative_days?: number
  _today_narrative?: string
  _offline_narrative?: string
  _affinity?: { value?: number }
}

/** With this request header a character without a life is answered 200, since a browser logs every 404 as an error. */
export const MAY_BE_MISSING = 'X-Rerev-May-Be-Missing'

export interface ScheduleEntry {
  /** "08:30" */
  time: string
  activity: string
}

export interface LogEntry {
  time: string
  content: string
}

export interface LifeWallet {
  balance?: number
  currency?: string
  assets?: number
  monthly_income?: number
  monthly_expenses?: Record<string, number>
  fixed_expenses?: Record<string, number>
  log?: { date: string; type: 'income' | 'expense'; amount: number; note: string }[]
}

/** All levels run from 0 to 1. */
export interface LifeMood {
  level?: number
  trend?: string
  summary?: string
  dimensions?: { financial?: number; social?: number; work?: number }
  history?: {
    date: string
    level: number
    financial: number
    social: number
    health: number
    work: number
  }[]
}

export interface LifeEvent {
  id: string
  date: string
  title: string
  description: string
  sentiment: 'positive' | 'negative' | 'neutral'
  /** `offline`: it happened while the user was away. */
  type: string
  /** `pending`: the character still wants to tell the user. */
  status: 'pending' | 'resolved'
  outcome?: string
}

export interface LifeDream {
  date: string
  content: string
  mood_tag: string
  /** A dream that goes on over several nights carries its name and the episode. */
  arc?: string
  arc_step?: number
}

export interface LifeMemory {
  id: string
  date: string
  topic: string
  content: string
  emotion?: string
  strength: number
  tags: string[]
}

export interface LifeTimelineEvent {
  id: string
  date: string
  category: string
  emoji: string
  title: string
  description: string
}

export interface LifeDiaryEntry {
  date: string
  weather_emoji: string
  weather: string
  mood: string
  content: string
  locked: boolean
}

export interface LifeGoal {
  description: string
  /** 0 to 100 */
  progress: number
  milestones: { description: string; progress: number }[]
}

export interface LifeLetter {
  id: string
  type: string
  title: string
  date: string
  content: string
  read: boolean
}

export interface LifeAchievement {
  id: string
  category: string
  name: string
  emoji: string
  description: string
  level: number
  level_name: string
  unlocked: boolean
  unlocked_at?: string
  hidden: boolean
  progress: number
  max_progress: number
}

/** A major event in a character's life on which the user may decide. */
export interface BigEvent {
  title: string
  description: string
  /** `in_progress` once the user has chosen and it runs. */
  status: string
  user_choice?: string
  days_left?: number
  choices: { label: string }[]
}

export const relationshipLevels = ['陌生', '认识', '熟悉', '朋友', '好友', '亲密', '挚爱'] as const

export interface Relationship {
  affinity: number
  highest?: number
  level?: string
  emoji?: string
  /** Within the level. */
  progress?: number
  /** Over all levels, 0 to 1. */
  total_progress?: number
  /** Oldest first; `ts` is an ISO time. */
  history?: { ts: string }[]
}

/** What the user wrote about a character when its life begins; any member may be missing. */
export interface LifeProfile {
  name?: string
  gender?: string
  identity?: string
  age?: string | number
  tags?: string[] | string
  appearance?: string
  backstory?: string
  setting?: string
  persona?: string
  speaking_style?: string
}
