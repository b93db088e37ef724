/*
 * Holds the requests behind the proactive page as one table of functions. Each entry gives
 * `checked` a reader for the reply and a function that builds the method, the address and, where
 * needed, the body. The settings code calls the status, the saving and the plan for today, while
 * the task requests serve one character at a time.
 */
import {
  type ProactiveSettingsUpdate,
  proactiveStatusOf,
  recurringTaskOf,
  scheduledTaskOf,
} from '../../../contract/chat/proactive.ts'
import { listOf, recordOf } from '../../../contract/fields.ts'
import { at, checked } from '../../shell/requests/requestTable.ts'

/**
 * What both kinds of task share; a weekly one adds `days`, numbered from 0 for Monday. `time` is
 * written like "09:30".
 */
interface NewTask {
  time: string
  content: string
  reason: string
}

type TaskId = string | number

/**
 * For tasks the character's slug goes into the path through `at`, and the body carries only the
 * task or its id.
 */
export const proactiveClient = {
  status: checked(proactiveStatusOf, () => ['GET', '/api/proactive/status']),
  saveSettings: checked(recordOf, (settings: ProactiveSettingsUpdate) => [
    'sets',
    'POST',
    '/api/proactive/settings',
    settings,
  ]),

  schedule: checked(
    (reply) => listOf(recordOf(reply).tasks, scheduledTaskOf),
    (slug: string) => ['GET', at`/api/proactive/schedule/${slug}`],
  ),
  planToday: checked(recordOf, (slug: string) => [
    'makes',
    'POST',
    at`/api/proactive/schedule/${slug}/refresh`,
  ]),
  addScheduledTask: checked(recordOf, (slug: string, task: NewTask) => [
    'makes',
    'POST',
    at`/api/proactive/schedule/${slug}/task`,
    task,
  ]),
  cancelScheduledTask: checked(recordOf, (slug: string, task_id: TaskId) => [
    'makes',
    'POST',
    at`/api/proactive/schedule/${slug}/cancel`,
    { task_id },
  ]),

  recurring: checked(
    (reply) => listOf(recordOf(reply).tasks, recurringTaskOf),
    (slug: string) => ['GET', at`/api/proactive/recurring/${slug}`],
  ),
  addRecurringTask: checked(recordOf, (slug: string, task: NewTask & { days: number[] }) => [
    'makes',
    'POST',
    at`/api/proactive/recurring/${slug}/task`,
    task,
  ]),
  deleteRecurringTask: checked(recordOf, (slug: string, task_id: TaskId) => [
    'makes',
    'POST',
    at`/api/proactive/recurring/${slug}/delete`,
    { task_id },
  ]),
}
