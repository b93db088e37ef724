/*
 * Reports which daily tasks an account has claimed today, and pays the reward for a finished one.
 * Progress comes from the usage counts and claims from `activityClaims`, each task under its own
 * subject. A claim must pass both: enough usage today, and no earlier claim today. The goal and
 * reward come from `dailyTaskTerms`; the client only names the task.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import {
  byTask,
  type DailyTaskKey,
  dailyTaskKeys,
  dailyTaskTerms,
} from '../../../contract/play/dailyTasks.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { chatKinds, type UsageKind, usage } from '../../store/accounts/usage.ts'
import { activityClaims } from '../../store/activities/activityClaims.ts'
import { type ActivityEnv, activityBooks } from './books.ts'

/** A claim rests on what the service itself has seen, never on what the client reports. */
const countedKinds: Record<DailyTaskKey, UsageKind[]> = {
  chat: chatKinds,
  image: ['picture'],
  claw: ['claw'],
}
const ledgerNotes: Record<DailyTaskKey, string> = { chat: '聊天', image: '生图', claw: '抓娃娃' }

/**
 * Only keys in `dailyTaskKeys` pass, so the lookups by `task` further on need no check for a
 * missing entry.
 */
const Claim = v.object({ task: v.picklist(dailyTaskKeys) })
const subjectOf = (task: DailyTaskKey) => `daily-task:${task}`

/**
 * Sums today's usage over the task's kinds. For `claw` that is plays started, caught or not; a dry
 * run isn't counted.
 */
export const doneToday = (service: Service, account: number, task: DailyTaskKey) =>
  service.store.use(usage).today(account, countedKinds[task], service.now())

/** The cloud service's side of the daily tasks: which are claimed, and paying them. */
export function dailyTaskClaims(service: Service) {
  const { today } = activityBooks(service)
  const claims = service.store.use(activityClaims)
  const pay = paidWork(service)

  return new Hono<ActivityEnv>()
    .get('/status', loggedIn, (c) => {
      // Tells only whether a task was claimed. Whether its goal is reached isn't part of this
      // answer.
      const flags = byTask((task) => ({
        claimed: claims.countOn(c.get('account'), subjectOf(task), today()) > 0,
      }))
      return c.json({ success: true, ...flags })
    })
    .post('/claim', loggedIn, async (c) => {
      const { task } = await checkedBody(c, Claim)
      const account = c.get('account')
      const { goal, reward } = dailyTaskTerms[task]
      return pay.once(c, () => {
        // The goal is checked before `take`, so that asking too early doesn't use up the day's
        // claim.
        if (doneToday(service, account, task) < goal) throw new Refusal(409, '任务还未完成')
        // Must come before the payment: it is what limits the reward to once a day.
        if (!claims.take(account, subjectOf(task), today())) throw new Refusal(409, '今天已经领取过了')
        pay.give(account, reward, { category: 'checkin', note: `每日任务：${ledgerNotes[task]}` })
        return { success: true, reward }
      })
    })
}
