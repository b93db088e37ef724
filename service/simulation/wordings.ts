import type { ScheduleEntry } from '../../contract/characters/life.ts'
import type { Life } from './lifeState.ts'

/** A world written for one character. Money, levels and dates stay as the rules set them. */
export interface WorldWording {
  home: Record<'city' | 'district' | 'name' | 'housing' | 'description' | 'neighbors', string>
  job: Record<'company' | 'position' | 'industry', string>
  friends: Record<'name' | 'emoji' | 'relationship', string>[]
  weekday: ScheduleEntry[]
  weekend: ScheduleEntry[]
  goal: { description: string; steps: string[] }
}

/** A day's texts in the character's voice. */
interface DayWording {
  diary: string
  dream?: string | null
  letter?: { title: string; content: string } | null
}

export const movingIn = (name: string, home: { city?: string; name?: string }) =>
  `${name}住进了${home.city}的${home.name}。`

const byTime = (entries: ScheduleEntry[]) => entries.toSorted((a, b) => a.time.localeCompare(b.time))

/** For a life whose first day hasn't been lived. */
export function withWorld(life: Life, { home, job, friends, weekday, weekend, goal }: WorldWording): Life {
  return {
    ...life,
    environment: { ...life.environment, ...home },
    career: { ...life.career, ...job },
    social_circle: {
      friends: life.social_circle.friends
        .slice(0, friends.length)
        .map((friend, index) => ({ ...friend, ...friends[index] })),
    },
    schedule: { weekday: byTime(weekday), weekend: byTime(weekend) },
    goal: {
      description: goal.description,
      progress: 0,
      milestones: goal.steps.map((description) => ({ description, progress: 0 })),
    },
    timeline: life.timeline.map((step) => ({ ...step, description: movingIn(life.name, home) })),
  }
}

/** Only rewords what the day holds: no dream or letter is added, and a letter that was read stays as it was read. */
export function withDayWording(life: Life, day: string, { diary, dream, letter }: DayWording): Life {
  return {
    ...life,
    diary: life.diary.map((page) => (page.date === day ? { ...page, content: diary } : page)),
    dreams: life.dreams.map((one) => (dream && one.date === day ? { ...one, content: dream } : one)),
    letters: life.letters.map((one) =>
      letter && one.date === day && !one.read ? { ...one, ...letter } : one,
    ),
  }
}
