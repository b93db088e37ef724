/*
 * Builds the complete first state of a life from a name, an optional profile and a source of
 * chance. The profile's texts choose a setting, the setting chooses a world, and the world
 * supplies home, job, currency and daily schedule. Environment, career and friends are made first,
 * because the schedule texts and the first goal are filled in from them. With a repeatable
 * `random`, changing the order of the draws changes the life that comes out.
 */
import type { LifeProfile } from '../../contract/characters/life.ts'
import { pick } from '../random.ts'
import { addDays } from '../store/localTime.ts'
import { newGoal } from './goals.ts'
import { filled, type Life, money, type Random } from './lifeState.ts'
import { movingIn } from './wordings.ts'
import { friends, settingIn, worldOf } from './worlds.ts'

/**
 * Length limit in characters for the profile texts kept in the state. The choice of the setting
 * still reads them in full.
 */
const MOST_ABOUT = 4000

/** The initial state of a life. The profile, when there is one, decides the world. */
export function beginLife(name: string, profile: LifeProfile | null, today: string, random: Random): Life {
  // Joins the strings of the profile, including those in lists one level deep, and drops other
  // values. Without a profile this is an empty string.
  const words = Object.values(profile ?? {})
    .flat()
    .filter((value) => typeof value === 'string')
    .join(' ')
  const setting = settingIn(words)
  const world = worldOf(setting)
  const home = pick(world.homes, random)
  const job = pick(world.jobs, random)
  // Takes the first part of the identity as the trade: "花匠，住在海边" gives "花匠". A missing or blank
  // identity gives an empty string, and then the stock job is used.
  const own =
    typeof profile?.identity === 'string' ? (profile.identity.trim().split(/[，,。；]/)[0] ?? '') : ''
  // Nobody becomes their own friend: a stock friend is left out when the character's name ends
  // with that friend's name, so a family name in front makes no difference. Three at most remain
  // after shuffling.
  const circle = friends
    .filter(([friend]) => !name.endsWith(friend))
    .sort(() => random() - 0.5)
    .slice(0, 3)
  // Kept apart from the rest because `filled` and `newGoal` need these three parts before the life
  // exists. A trade from the profile replaces company and position and leaves out the industry,
  // but the salary still comes from the stock job. Friendships began 200 to 2199 days before
  // today.
  const frame = {
    environment: {
      name: home.name,
      city: home.city,
      district: home.district,
      type: setting === 'modern' ? '城市' : '异乡',
      housing: home.housing,
      living_condition: '舒适',
      description: home.description,
      neighbors: world.neighbors,
    },
    career: {
      // A stock employer would contradict a trade that the user wrote
      ...(own
        ? { company: `${home.district}的工坊`, position: own.slice(0, 20) }
        : { company: job.company, position: job.position, industry: job.industry }),
      level: '普通',
      salary: job.salary,
    },
    social_circle: {
      friends: circle.map(([friend, emoji, relationship], index) => ({
        id: `friend-${index + 1}`,
        name: friend,
        emoji,
        relationship,
        since: addDays(today, -Math.floor(200 + random() * 2000)),
      })),
    },
  }
  // The starting balance is 0.8 to 1.8 months' pay: 4800 to 10800 for a salary of 6000. The day
  // count starts at 0, since no day has been simulated yet. Birthdays stop at the 28th, so that
  // the date exists in every month.
  return {
    ...frame,
    name,
    about: words.slice(0, MOST_ABOUT),
    startedOn: today,
    setting,
    employment_status: 'employed',
    wallet: {
      balance: money(job.salary * (0.8 + random())),
      currency: world.currency,
      assets: money(job.salary * 2),
      monthly_income: job.salary,
      monthly_expenses: {
        rent: home.rent,
        food: money(job.salary * 0.2),
        transport: money(job.salary * 0.04),
        entertainment: money(job.salary * 0.08),
      },
      fixed_expenses: { rent: home.rent },
      log: [],
    },
    mood: {
      level: 0.62,
      trend: '稳定',
      summary: '刚刚安顿下来，对什么都有点好奇。',
      dimensions: { financial: 0.6, social: 0.6, work: 0.6 },
      history: [],
    },
    health: { level: 0.82, trend: 'stable', log: [] },
    schedule: {
      weekday: world.weekday.map(([time, activity]) => ({ time, activity: filled(activity, frame, random) })),
      weekend: world.weekend.map(([time, activity]) => ({ time, activity: filled(activity, frame, random) })),
    },
    birthday: { month: 1 + Math.floor(random() * 12), day: 1 + Math.floor(random() * 28) },
    events: [],
    log: { today: [], history: [] },
    dreams: [],
    memories: [],
    timeline: [
      {
        id: 'start',
        date: today,
        category: 'other',
        emoji: '🌱',
        title: '新生活开始了',
        description: movingIn(name, home),
      },
    ],
    diary: [],
    letters: [],
    goal: newGoal(random, frame),
    goalAchieved: null,
    turning: null,
    dreamStep: 0,
    diaryUnlocked: false,
    unlocked: {},
    newUnlocks: [],
    _cumulative_days: 0,
    _today_narrative: '',
    _offline_narrative: '',
  }
}
