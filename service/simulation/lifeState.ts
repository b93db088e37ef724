import type {
  BigEvent,
  LifeDiaryEntry,
  LifeDream,
  LifeEvent,
  LifeGoal,
  LifeLetter,
  LifeMemory,
  LifeRecord,
  LifeTimelineEvent,
} from '../../contract/characters/life.ts'
import { clamp } from '../numbers.ts'
import { pick } from '../random.ts'

/** The full stored state of a life. `LifeRecord` is the part that clients get in one response. */
export interface Life extends LifeRecord {
  name: string
  /** The texts of the profile that it began with. */
  about?: string
  startedOn: string
  setting: string
  environment: NonNullable<LifeRecord['environment']>
  career: NonNullable<LifeRecord['career']>
  wallet: Required<NonNullable<LifeRecord['wallet']>>
  mood: Required<NonNullable<LifeRecord['mood']>>
  health: Required<NonNullable<LifeRecord['health']>>
  events: LifeEvent[]
  log: { today: { time: string; content: string }[]; history: { date: string; events: string[] }[] }
  social_circle: {
    friends: { id: string; name: string; emoji: string; relationship: string; since: string }[]
  }
  dreams: LifeDream[]
  memories: LifeMemory[]
  timeline: LifeTimelineEvent[]
  diary: Omit<LifeDiaryEntry, 'locked'>[]
  letters: LifeLetter[]
  goal: LifeGoal
  goalAchieved: { description: string } | null
  turning: (BigEvent & { theme: number }) | null
  /** Which dream of the serial comes next. */
  dreamStep: number
  diaryUnlocked: boolean
  /** Achievement id → ISO time. */
  unlocked: Record<string, string>
  newUnlocks: string[]
  /** What a sample life had achieved when it was seeded. It earns the user no badges. */
  seededUnlocks?: string[]
}

export type Random = () => number

export const within = (value: number) => Math.round(clamp(value, 0, 1) * 1000) / 1000
export const money = (value: number) => Math.round(value)
/** Long lists keep their newest part, so that a life of years stays small. */
export const newest = <T>(list: T[], count: number) => list.slice(-count)
export const addEvents = (life: Life, ...events: LifeEvent[]) => newest([...life.events, ...events], 60)

export function filled(
  text: string,
  life: Pick<Life, 'career' | 'environment' | 'social_circle'>,
  random: Random,
) {
  return text
    .replaceAll('{friend}', pick(life.social_circle.friends, random).name)
    .replaceAll('{work}', life.career.company ?? '外面')
    .replaceAll('{home}', life.environment.name ?? '家')
    .replaceAll('{city}', life.environment.city ?? '这里')
}

/** Picks a text not used in the last days. Texts are compared by their ending, since names vary at the start. */
export function pickFresh<T>(
  from: readonly T[],
  textOf: (one: T) => string,
  told: string[],
  random: Random,
): T {
  const fresh = from.filter((one) => {
    const end = textOf(one).split('}').at(-1) ?? ''
    return !told.some((text) => text.includes(end))
  })
  return pick(fresh.length ? fresh : from, random)
}

export const moodWord = (level: number) =>
  level > 0.78 ? '很好' : level > 0.62 ? '开心' : level > 0.46 ? '平静' : level > 0.32 ? '有点焦虑' : '低落'
