/*
 * Turns loosely typed replies into the state of the daily tasks and derives the figures to show
 * from it. Progress and claimed flags arrive separately, and `dailyTaskStatusOf` merges them into
 * one status, which can be passed back as `before` the next time.
 */
import { type Fields, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import {
  byTask,
  type DailyTaskKey,
  dailyTaskKeys,
  dailyTaskTerms,
} from '../../../contract/play/dailyTasks.ts'

export interface DailyTask {
  count: number
  goal: number
  reward: number
  claimed: boolean
  can_claim: boolean
}

type DailyTaskStatus = { date: string } & Record<DailyTaskKey, DailyTask>

export const taskLooks: Record<DailyTaskKey, { title: string; icon: string }> = {
  chat: { title: '和角色聊 10 句话', icon: '💬' },
  image: { title: '完成 1 次生图', icon: '🎨' },
  claw: { title: '抓娃娃 1 次', icon: '🧸' },
}

/**
 * Joins the local service's progress with the cloud's claimed flags. Where those couldn't be read, what was claimed
 * earlier on the same day stays claimed.
 */
export function dailyTaskStatusOf(
  progress: Fields,
  flags?: Fields,
  before?: DailyTaskStatus,
): DailyTaskStatus {
  const date = textOf(progress.date)
  const tasks = byTask((key) => {
    const sent = recordOf(progress[key])
    const count = numberOf(sent.count)
    // A goal of 0 also gives way to the task's own terms, which matters because `percentDone`
    // divides by it.
    const goal = numberOf(sent.goal) || dailyTaskTerms[key].goal
    const reward = numberOf(sent.reward) || dailyTaskTerms[key].reward
    // Flags win whenever they are present. Without them an earlier claim counts just for the same
    // date, so a new day starts unclaimed.
    const claimed = flags
      ? Boolean(recordOf(flags[key]).claimed)
      : before?.date === date && before[key].claimed
    return { count, goal, reward, claimed, can_claim: !claimed && count >= goal }
  })
  return { date, ...tasks }
}

/**
 * 3 of 10 gives 30, and 12 of 10 stays at 100.
 */
export const percentDone = ({ count, goal }: DailyTask) => Math.min(100, Math.round((count / goal) * 100))

/**
 * A claimed task has `can_claim` false, so both have to be asked for.
 */
export const completedCount = (status: DailyTaskStatus) =>
  dailyTaskKeys.filter((key) => status[key].claimed || status[key].can_claim).length
