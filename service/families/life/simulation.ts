/*
 * Simulates a life one day at a time by fixed rules and drawn chances. beginLife makes the state
 * before the first day, and liveDay takes a life with a date and returns the life after that day.
 * decide applies the user's choice in an open decision, and worldTime describes the present
 * moment. None of them changes the life passed in: they return new objects, and the caller has to
 * keep the result. Chance comes in through the random argument, so the order of the draws is part
 * of the result for a given seed.
 */
import type {
  BigEvent,
  LifeDiaryEntry,
  LifeDream,
  LifeEvent,
  LifeGoal,
  LifeLetter,
  LifeMemory,
  LifeProfile,
  LifeRecord,
  LifeTimelineEvent,
} from '../../../contract/life.ts'
import { pick } from '../../random.ts'
import { addDays, daysBetween, festivalsOn, isWeekend } from './days.ts'
import {
  dreams,
  friends,
  goals,
  type Happening,
  happenings,
  serialDream,
  settingIn,
  turnings,
  worldOf,
} from './worlds.ts'

/** Everything that a life remembers. `LifeRecord` is the part that is told in one piece. */
export interface Life extends LifeRecord {
  name: string
  /**
   * A date as YYYY-MM-DD. The age in days is worked out from it anew on each day lived, so it must
   * not change during a life.
   */
  startedOn: string
  setting: string
  environment: NonNullable<LifeRecord['environment']>
  career: NonNullable<LifeRecord['career']>
  wallet: Required<NonNullable<LifeRecord['wallet']>>
  mood: Required<NonNullable<LifeRecord['mood']>>
  health: Required<NonNullable<LifeRecord['health']>>
  events: LifeEvent[]
  /**
   * today holds the schedule of the whole day, including hours still to come; history holds what
   * happened on past days.
   */
  log: { today: { time: string; content: string }[]; history: { date: string; events: string[] }[] }
  social_circle: {
    friends: { id: string; name: string; emoji: string; relationship: string; since: string }[]
  }
  dreams: LifeDream[]
  memories: LifeMemory[]
  timeline: LifeTimelineEvent[]
  /**
   * Whether a page is locked isn't stored with it: that follows from diaryUnlocked when the diary
   * is shown.
   */
  diary: Omit<LifeDiaryEntry, 'locked'>[]
  letters: LifeLetter[]
  goal: LifeGoal
  goalAchieved: { description: string } | null
  /**
   * theme is the index in turnings. decide needs it to find the outcomes, as the stored choices
   * carry only their labels. Reordering turnings would therefore change the decisions already
   * open.
   */
  turning: (BigEvent & { theme: number }) | null
  /** Which dream of the serial comes next. */
  dreamStep: number
  diaryUnlocked: boolean
  /** Achievement id → ISO time. */
  unlocked: Record<string, string>
  newUnlocks: string[]
}

type Random = () => number

/**
 * Keeps a level between 0 and 1 with three decimals: 1.07 becomes 1 and 0.62345 becomes 0.623.
 */
const within = (value: number) => Math.round(Math.min(1, Math.max(0, value)) * 1000) / 1000
const money = (value: number) => Math.round(value)
/** Long lists keep their newest part, so that a life of years stays small. */
const newest = <T>(list: T[], count: number) => list.slice(-count)

/**
 * A friend is picked on every call, also for a text without {friend}, so adding a call shifts the
 * later draws. It asks for only three parts of a life, because beginLife uses it before the life
 * is complete.
 */
function filled(text: string, life: Pick<Life, 'career' | 'environment' | 'social_circle'>, random: Random) {
  return text
    .replaceAll('{friend}', pick(life.social_circle.friends, random).name)
    .replaceAll('{work}', life.career.company ?? '外面')
    .replaceAll('{home}', life.environment.name ?? '家')
    .replaceAll('{city}', life.environment.city ?? '这里')
}

/**
 * The steps are filled in once and stored, so a milestone keeps the friend it named for as long as
 * the goal lasts.
 */
function newGoal(random: Random, life: Pick<Life, 'career' | 'environment' | 'social_circle'>): LifeGoal {
  const { description, steps } = pick(goals, random)
  return {
    description,
    progress: 0,
    milestones: steps.map((step) => ({ description: filled(step, life, random), progress: 0 })),
  }
}

/** A life on its first morning. The profile, when there is one, decides the world. */
export function beginLife(name: string, profile: LifeProfile | null, today: string, random: Random): Life {
  const words = Object.values(profile ?? {}).join(' ')
  // The wording of the profile decides the setting, which in turn limits the homes, jobs,
  // neighbours and schedules to draw from.
  const setting = settingIn(words)
  const world = worldOf(setting)
  const home = pick(world.homes, random)
  const job = pick(world.jobs, random)
  // The profile may hold any type, hence the check. An empty identity leaves the position to the
  // drawn job.
  const own = typeof profile?.identity === 'string' ? profile.identity.trim().slice(0, 20) : ''
  // Sorting works in place, so the shared list of friends is copied first.
  const circle = [...friends].sort(() => random() - 0.5).slice(0, 3)
  // Home, work and friends come first, because the schedule and the goal below are filled in from
  // them. A friendship is dated 200 to 2199 days back.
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
      company: job.company,
      position: own || job.position,
      industry: job.industry,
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
  // The life starts with day count 0 and no events: the caller still has to live the first day
  // with liveDay. The wallet begins with 0.8 to 1.8 monthly salaries. The birthday stops at the
  // 28th, a day that every month has.
  return {
    ...frame,
    name,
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
        description: `${name}住进了${home.city}的${home.name}。`,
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

const skies = [
  { condition: '晴', emoji: '☀️', description: '天很高，影子很清楚' },
  { condition: '多云', emoji: '⛅️', description: '云走得很慢' },
  { condition: '阴', emoji: '☁️', description: '光很柔和' },
  { condition: '小雨', emoji: '🌧️', description: '雨声刚好盖过车声' },
]

/** Warmest in July, coldest in January. */
function skyOn(day: string, random: Random) {
  // Counted from 0, so January gives the cosine 1 and July -1. The middle is then 17 - 12 = 5
  // degrees in January and 17 + 12 = 29 in July, and chance moves it by up to 3 either way.
  const month = Number(day.slice(5, 7)) - 1
  const sky = pick(skies, random)
  return {
    ...sky,
    temperature: Math.round(17 - 12 * Math.cos((month / 12) * 2 * Math.PI) + random() * 6 - 3),
  }
}

/**
 * The bounds are exclusive: the starting level of 0.62 is still 平静, and 开心 begins just above it.
 */
const moodWord = (level: number) =>
  level > 0.78 ? '很好' : level > 0.62 ? '开心' : level > 0.46 ? '平静' : level > 0.32 ? '有点焦虑' : '低落'

/** The wallet after a day: pay on the 10th, rent on the 1st, food every day, and what the day brought. */
function spend(life: Life, day: string, extras: { amount: number; note: string }[]): Life['wallet'] {
  const { wallet } = life
  const date = Number(day.slice(8))
  // Signed amounts: income is positive, expenses negative. Food is a thirtieth of the monthly sum,
  // so 1200 a month makes 40 a day. Moves of zero are dropped, to keep empty lines out of the log.
  const moves = [
    ...(date === 10 && life.employment_status !== 'unemployed'
      ? [{ amount: wallet.monthly_income, note: '薪水' }]
      : []),
    ...(date === 1
      ? Object.entries(wallet.fixed_expenses).map(([key, amount]) => ({
          amount: -amount,
          note: key === 'rent' ? '房租' : '固定支出',
        }))
      : []),
    { amount: -money((wallet.monthly_expenses.food ?? 0) / 30), note: '吃饭' },
    ...extras,
  ].filter(({ amount }) => amount !== 0)
  // The balance adds the signed amounts, while the log stores them without sign and tells the
  // direction by type. Nothing stops the balance at zero.
  return {
    ...wallet,
    balance: moves.reduce((balance, { amount }) => balance + amount, wallet.balance),
    log: newest(
      [
        ...wallet.log,
        ...moves.map(({ amount, note }) => ({
          date: day,
          type: amount > 0 ? ('income' as const) : ('expense' as const),
          amount: Math.abs(amount),
          note,
        })),
      ],
      120,
    ),
  }
}

/** The diary tells the day from the inside, never as a list. */
function diaryOf(life: Life, day: string, today: Happening[], aside: string, random: Random): string {
  // The weather is read from the life, so it must be the one that already has this day's sky.
  const openings = ['今天', '写字的时候手有点凉。', '灯调暗了一点。', `${life.weather?.condition}。`]
  const thoughts = [
    '想把这件事讲给你听，又怕讲出来就变小了。',
    '不知道你今天过得怎么样。',
    '有些话留到见面再说。',
    '你上次说的话，我还记着。',
    '好，睡了。',
  ]
  const told = today.map(({ text }) => filled(text, life, random)).join('\n')
  const festival = festivalsOn(day)[0]
  // Missing parts fall out before joining. The opening 今天 is no sentence of its own, so its line
  // break becomes a comma and it runs into the event that follows.
  return [
    pick(openings, random),
    told,
    aside,
    festival && `${festival.name}，${festival.description}。`,
    pick(thoughts, random),
  ]
    .filter(Boolean)
    .join('\n')
    .replace(/^今天\n/, '今天，')
}

/**
 * Gives one letter a day at most, and the order of the cases decides which: on a gloomy seventh
 * day the weekly letter wins. That also keeps the id, made of type and date, unique.
 */
function letterFor(life: Life, day: string, lived: number): LifeLetter | undefined {
  const letter = (type: string, title: string, content: string): LifeLetter => ({
    id: `${type}-${day}`,
    type,
    title,
    date: day,
    content,
    read: false,
  })
  // The last event is from this very day, because liveDay passes the life with the day's events
  // already added.
  const recent = life.events.at(-1)
  if (lived === 1) {
    return letter(
      'special',
      '第一封信',
      `我住下来了。\n${life.environment.description}\n地址写在信封上，你想来的时候，不用提前说。\n——${life.name}`,
    )
  }
  // Exact weeks only, so the division leaves no remainder: day 14 writes 第2周.
  if (lived % 7 === 0) {
    return letter(
      'weekly',
      `第${lived / 7}周`,
      `这一周${moodWord(life.mood.level)}。\n${recent ? `最想告诉你的是：${recent.description}` : '没什么大事，这样也很好。'}\n你呢？\n——${life.name}`,
    )
  }
  if (life.mood.level < 0.32) {
    return letter('missing', '有点想你', `今天不太好，写几个字就好多了。不用急着回我。\n——${life.name}`)
  }
  return undefined
}

function stepGoal(life: Life, random: Random): Pick<Life, 'goal' | 'goalAchieved'> {
  // A finished goal stays for one day together with goalAchieved. The next day replaces it and
  // clears the achievement.
  if (life.goal.progress >= 100) return { goal: newGoal(random, life), goalAchieved: null }
  // Adds 3 to 8 points a day, so a goal takes between 13 and 34 days.
  const progress = Math.min(100, life.goal.progress + 3 + Math.floor(random() * 6))
  // The milestones fill up one after another. With four steps each covers 25 points: at progress
  // 60 the first two stand at 100, the third at (60 - 50) / 25 = 40 percent and the fourth at 0.
  const share = 100 / life.goal.milestones.length
  return {
    goal: {
      ...life.goal,
      progress,
      milestones: life.goal.milestones.map((milestone, index) => ({
        ...milestone,
        progress: Math.round(Math.min(1, Math.max(0, (progress - index * share) / share)) * 100),
      })),
    },
    goalAchieved: progress >= 100 ? { description: life.goal.description } : null,
  }
}

/** A dream in every other night; the serial goes on now and then. */
function dreamOf(life: Life, day: string, random: Random): { dream?: LifeDream; step: number } {
  if (random() < 0.5) return { step: life.dreamStep }
  // Undefined once the serial has been told to its end; from then on only single dreams come.
  const episode = serialDream.episodes[life.dreamStep]
  // Reached in half of the nights, so an episode comes in about one night of five. The stored step
  // counts from 0 and is the next episode, while arc_step counts from 1 for the reader.
  if (episode && random() < 0.4) {
    const dream = {
      date: day,
      content: episode,
      mood_tag: 'romantic',
      arc: serialDream.name,
      arc_step: life.dreamStep + 1,
    }
    return { dream, step: life.dreamStep + 1 }
  }
  const { mood, text } = pick(dreams, random)
  return { dream: { date: day, content: text, mood_tag: mood }, step: life.dreamStep }
}

/** A decision under way runs out by itself; a new one comes about every ten days. */
function turningOn(life: Life, lived: number, random: Random): Life['turning'] {
  const { turning } = life
  if (turning) {
    // Counts down with each day lived: a new decision goes 4, 3, 2, 1 and is gone on the fourth
    // day. One that was decided runs out the same way from 3.
    const left = (turning.days_left ?? 1) - 1
    return left > 0 ? { ...turning, days_left: left } : null
  }
  // The first three days stay free of decisions. After that, a day without one has a chance of 14
  // percent.
  if (lived < 4 || random() > 0.14) return null
  const theme = Math.floor(random() * turnings.length)
  const chosen = turnings[theme]
  if (!chosen) return null
  return {
    theme,
    title: chosen.title,
    description: filled(chosen.description, life, random),
    status: 'pending',
    days_left: 4,
    choices: chosen.choices.map(({ label }) => ({ label })),
  }
}

/** One more day. `isAway`: nobody looked in on that day. */
export function liveDay(life: Life, day: string, isAway: boolean, random: Random): Life {
  // Counted from the dates and not by adding one, so days may be left out: the start is day 1, and
  // 20 days later is day 21 whatever was lived in between.
  const lived = daysBetween(life.startedOn, day) + 1
  const festivals = festivalsOn(day)
  const today = [pick(happenings, random)]
  if (random() < 0.35) {
    // Drawing the same happening twice leaves the day with one, so the real share of days with two
    // is a little below 35 percent.
    const second = pick(happenings, random)
    if (second !== today[0]) today.push(second)
  }
  const aside = pick(worldOf(life.setting).moments, random)
  const weather = skyOn(day, random)

  // A mood of 0.08 or more in either direction leaves the event pending and without outcome; a
  // weaker one is closed at once. The wider neutral band of 0.02 decides only the sentiment.
  const events = today.map(
    (happening, index): LifeEvent => ({
      id: `${day}-${index}`,
      date: day,
      title: filled(happening.title, life, random),
      description: filled(happening.text, life, random),
      sentiment: happening.mood > 0.02 ? 'positive' : happening.mood < -0.02 ? 'negative' : 'neutral',
      type: isAway ? 'offline' : 'daily',
      status: Math.abs(happening.mood) >= 0.08 ? 'pending' : 'resolved',
      outcome: Math.abs(happening.mood) >= 0.08 ? undefined : '就这样过去了',
    }),
  )
  const sum = (of: (happening: Happening) => number) => today.reduce((total, one) => total + of(one), 0)
  const sideMood = (side: Happening['side']) => sum((one) => (one.side === side ? one.mood : 0))

  // Every feeling wears off towards its middle
  const level = within(
    life.mood.level + (0.6 - life.mood.level) * 0.25 + sum((one) => one.mood) + festivals.length * 0.05,
  )
  // Health makes up a fifth of the way to 0.85, so the starting 0.82 rises to 0.826 without any
  // event.
  const health = within(life.health.level + (0.85 - life.health.level) * 0.2 + sum((one) => one.health ?? 0))
  // What a happening costs or brings is a share of the monthly income, so it fits poor and rich
  // lives alike.
  const wallet = spend(
    life,
    day,
    today.flatMap((one) =>
      one.money
        ? [{ amount: money(one.money * life.wallet.monthly_income), note: filled(one.title, life, random) }]
        : [],
    ),
  )
  // Money in the amount of one monthly income gives 0.35 + 0.25 = 0.6, and 2.6 incomes reach the
  // top. Social and work settle at 0.6 as well when nothing happens, since 0.6 * 0.8 + 0.12 is 0.6
  // again.
  const dimensions = {
    financial: within(0.35 + wallet.balance / (wallet.monthly_income * 4)),
    social: within((life.mood.dimensions.social ?? 0.6) * 0.8 + 0.12 + sideMood('social')),
    work: within((life.mood.dimensions.work ?? 0.6) * 0.8 + 0.12 + sideMood('work')),
  }
  const night = dreamOf(life, day, random)
  const schedule = (isWeekend(day) ? life.schedule?.weekend : life.schedule?.weekday) ?? []
  const change = level - life.mood.level
  // The first event with a mood of 0.08 or more becomes a memory; a day without such an event
  // leaves none.
  const strongest = events.find(({ status }) => status === 'pending')
  const anniversary = [7, 30, 100, 365].includes(lived)

  // Built before the letter and the diary page, because both tell of the new weather, mood and
  // events. Goal and decision are worked out from the life as it was the day before. The offline
  // narrative gains a line for each day of absence and is emptied by the first day that isn't one.
  const next: Life = {
    ...life,
    weather,
    wallet,
    mood: {
      level,
      trend: change > 0.03 ? '上升' : change < -0.03 ? '下降' : '稳定',
      summary: `${moodWord(level)}。${events[0]?.description ?? ''}`,
      dimensions,
      history: newest(
        [
          ...life.mood.history,
          {
            date: day,
            level,
            health,
            financial: dimensions.financial,
            social: dimensions.social,
            work: dimensions.work,
          },
        ],
        90,
      ),
    },
    health: {
      level: health,
      trend:
        health > life.health.level + 0.01
          ? 'improving'
          : health < life.health.level - 0.01
            ? 'declining'
            : 'stable',
      log: newest(
        [
          ...life.health.log,
          ...today.flatMap((one) =>
            one.health ? [{ date: day, delta: one.health, event: filled(one.title, life, random) }] : [],
          ),
        ],
        60,
      ),
    },
    events: newest([...life.events, ...events], 60),
    log: {
      today: schedule.map(({ time, activity }) => ({ time, content: activity })),
      history: newest(
        [
          ...life.log.history,
          { date: day, events: [...events.map(({ description }) => description), aside] },
        ],
        60,
      ),
    },
    dreams: newest(night.dream ? [...life.dreams, night.dream] : life.dreams, 60),
    dreamStep: night.step,
    timeline: anniversary
      ? [
          ...life.timeline,
          {
            id: `day-${lived}`,
            date: day,
            category: 'anniversary',
            emoji: '🕯️',
            title: `第 ${lived} 天`,
            description: `在${life.environment.city}生活了 ${lived} 天。`,
          },
        ]
      : life.timeline,
    memories: strongest
      ? newest(
          [
            ...life.memories,
            {
              id: `memory-${day}`,
              date: day,
              topic: strongest.title,
              content: strongest.description,
              emotion: moodWord(level),
              strength: within(0.5 + Math.abs(sum((one) => one.mood)) * 3),
              tags: [strongest.sentiment === 'negative' ? '难忘' : '温暖'],
            },
          ],
          80,
        )
      : life.memories,
    ...stepGoal(life, random),
    turning: turningOn(life, lived, random),
    _cumulative_days: lived,
    _today_festivals: festivals,
    _today_narrative: `${events.map(({ description }) => description).join('')}${aside}`,
    _offline_narrative: isAway
      ? [life._offline_narrative, events[0]?.description].filter(Boolean).join('\n')
      : '',
  }
  const letter = letterFor(next, day, lived)
  // Today's page and letter are added last. Both lists drop their oldest entries at their limits,
  // 120 pages and 60 letters.
  return {
    ...next,
    diary: newest(
      [
        ...life.diary,
        {
          date: day,
          weather: weather.condition,
          weather_emoji: weather.emoji,
          mood: moodWord(level),
          content: diaryOf(next, day, today, aside, random),
        },
      ],
      120,
    ),
    letters: newest(letter ? [...life.letters, letter] : life.letters, 60),
  }
}

/** The user has decided. Undefined when no such choice is open. */
export function decide(
  life: Life,
  label: string,
  day: string,
  random: Random,
): { life: Life; outcome: string } | undefined {
  const { turning } = life
  // Without an open decision the index is -1, which finds no theme and so no choice. The label
  // must match exactly.
  const choice = turnings[turning?.theme ?? -1]?.choices.find((one) => one.label === label)
  // A decision can be taken once: after that its status is in_progress, and a second call changes
  // nothing.
  if (!turning || turning.status === 'in_progress' || !choice) return undefined
  const outcome = filled(choice.outcome, life, random)
  // Mood and money take effect at once, without waiting for the next day. The decision stays
  // visible as in_progress with 3 days left, and liveDay counts them down.
  return {
    outcome,
    life: {
      ...life,
      turning: { ...turning, status: 'in_progress', user_choice: label, days_left: 3 },
      mood: { ...life.mood, level: within(life.mood.level + choice.mood) },
      wallet: choice.money
        ? { ...life.wallet, balance: life.wallet.balance + money(choice.money * life.wallet.monthly_income) }
        : life.wallet,
      events: newest(
        [
          ...life.events,
          {
            id: `turning-${day}`,
            date: day,
            title: turning.title,
            description: turning.description,
            sentiment: choice.mood >= 0 ? 'positive' : 'neutral',
            type: 'big',
            status: 'resolved',
            outcome,
          },
        ],
        60,
      ),
      timeline: [
        ...life.timeline,
        {
          id: `turning-${day}`,
          date: day,
          category: 'other',
          emoji: '🍃',
          title: turning.title,
          description: outcome,
        },
      ],
    },
  }
}

/** What the world looks like at this moment of the day. */
export function worldTime(life: Life, moment: number): NonNullable<LifeRecord['_world_time']> {
  // Hours, minutes and date are those of the server's local zone.
  const date = new Date(moment)
  const hour = date.getHours()
  const part =
    hour < 5
      ? '深夜'
      : hour < 8
        ? '清晨'
        : hour < 12
          ? '上午'
          : hour < 14
            ? '中午'
            : hour < 18
              ? '下午'
              : hour < 22
                ? '晚上'
                : '夜里'
  // Padded to two digits so that it can be compared as text with the schedule: 09:05 sorts before
  // 10:00, but 9:05 would not.
  const now = `${String(hour).padStart(2, '0')}:${String(date.getMinutes()).padStart(2, '0')}`
  // Takes the last entry that has begun, which relies on the schedule being in order of time.
  // Before the first entry the character is still asleep.
  const doing = life.log.today.filter(({ time }) => time <= now).at(-1)?.content ?? '还在睡'
  return {
    date_display: `${date.getMonth() + 1}月${date.getDate()}日`,
    time_of_day: part,
    description: `${life.environment.city}的${part}，${doing}`,
  }
}
