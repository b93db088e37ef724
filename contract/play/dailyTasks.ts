export const dailyTaskKeys = ['chat', 'image', 'claw'] as const
export type DailyTaskKey = (typeof dailyTaskKeys)[number]

/** What the service asks and pays, and what the client shows until it has heard from the service. */
export const dailyTaskTerms: Record<DailyTaskKey, { goal: number; reward: number }> = {
  chat: { goal: 10, reward: 10 },
  image: { goal: 1, reward: 5 },
  claw: { goal: 1, reward: 3 },
}

/** A record with one member for each task. */
export const byTask = <Value>(make: (task: DailyTaskKey) => Value) =>
  Object.fromEntries(dailyTaskKeys.map((task) => [task, make(task)])) as Record<DailyTaskKey, Value>

/** A chat card that a streak of the chat-card sign-in unlocks. */
export interface SigninRewardTier {
  id: number | string
  days_required: number
  usage_days: number
  duration_days: number
  claimed: boolean
}
