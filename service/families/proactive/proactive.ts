/*
 * Serves the switches, tasks and status of proactive messages to a logged-in account and registers
 * the jobs that deliver them. Routes and jobs meet in the store alone: a route saves a switch or a
 * planned message, and a later run of the jobs finds it there. A character named in a path is
 * looked up within the caller's account, and an unknown one gives 404. Times sent as HH:MM become
 * epoch milliseconds before they are stored.
 */
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import type { ProactiveStatus, RecurringTask, ScheduledTask } from '../../../contract/chat/proactive.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { RowId, textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { type PlannedMessage, plannedMessages } from '../../store/chats/plannedMessages.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { localDay, localTime } from '../../store/localTime.ts'
import { DAY_MS } from '../../time.ts'
import { scheduleDeliveries } from './delivery.ts'
import { proactivePlans } from './plans.ts'
import { atTime, firstTime } from './times.ts'

/** What is left out stays as it is. */
const Changes = v.object({
  global_enabled: v.optional(v.boolean()),
  silent_night: v.optional(v.boolean()),
  agents: v.optional(v.record(v.string(), v.boolean()), {}),
})
/**
 * When changed is present, only its content is applied and the fields beside it are ignored.
 */
const Settings = v.object({ ...Changes.entries, changed: v.optional(Changes) })
/**
 * The time needs two digits on both sides, from 00:00 to 23:59, so 8:10 is refused. It is a local
 * time without a date.
 */
const Task = v.object({
  time: v.pipe(v.string(), v.regex(/^([01]\d|2[0-3]):[0-5]\d$/)),
  content: v.pipe(v.string(), v.minLength(1), v.maxLength(2000)),
  reason: v.optional(textUpTo(200), ''),
})
/**
 * Days run from 0 for Monday to 6 for Sunday, and at least one is needed.
 */
const WeeklyTask = v.object({
  ...Task.entries,
  days: v.pipe(v.array(v.picklist([0, 1, 2, 3, 4, 5, 6])), v.minLength(1), v.maxLength(7)),
})
const TaskId = v.object({
  task_id: RowId,
})
const Block = v.object({ blocked: v.boolean() })
const wrongTask = { error: '请检查时间和内容（内容最多 2000 字）' }

type Env = { Variables: { account: number } }

/**
 * The date fills the first ten characters of the local time, so positions 11 to 16 hold the HH:MM.
 */
const scheduledTask = ({ id, due_at, content, reason, status, kind }: PlannedMessage): ScheduledTask => ({
  id,
  time: localTime(due_at).slice(11, 16),
  content,
  reason,
  status,
  user_added: kind === 'user',
})

/** The switches and the tasks of proactive messages, for skills and agents. */
export function proactive(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const switches = store.use(proactiveSwitches)
  const planned = store.use(plannedMessages)
  const plans = proactivePlans(service)
  const pay = paidWork(service)
  // Runs as part of building the routes, so the jobs belong to the same service and store.
  scheduleDeliveries(service)

  function characterOf(c: Context<Env>) {
    const character = records.findCharacter(c.get('account'), c.req.param('slug') ?? '')
    if (!character) throw new Refusal(404, '没有这个角色')
    return character
  }

  const routes = new Hono<Env>()
  // Must stand before the routes: Hono runs handlers in the order they were added, and the routes
  // below read the account that loggedIn sets.
  routes.use('*', loggedIn)

  routes.get('/status', (c) => {
    const { isEnabled, isSilentAtNight } = switches.ofAccount(c.get('account'))
    const agents = records.list(c.get('account')).map(plans.statusOf)
    return c.json({
      global_enabled: isEnabled,
      silent_night: isSilentAtNight,
      agents,
    } satisfies ProactiveStatus)
  })

  routes.post('/settings', async (c) => {
    const { changed, ...whole } = await checkedBody(c, Settings)
    const body = changed ?? whole
    const account = c.get('account')
    const asked = new Map(Object.entries(body.agents))
    const listed = records.list(account)
    // One that was deleted on another device can't be switched on, but may still stand in the whole list
    const isWhole = !changed && body.global_enabled !== undefined
    // Checked before anything is saved, so one unknown key refuses the whole request. In a whole
    // list such a key is ignored, since the loop below walks only the account's own characters.
    if (!isWhole && [...asked].some(([key, isOn]) => isOn && !listed.some((one) => one.key === key)))
      throw new Refusal(404, '没有这个角色')
    return pay.once(c, () => {
      // A setting left out keeps its stored value. The ?? lets an explicit false through, which ||
      // would replace.
      const before = switches.ofAccount(account)
      switches.saveAccount(account, {
        isEnabled: body.global_enabled ?? before.isEnabled,
        isSilentAtNight: body.silent_night ?? before.isSilentAtNight,
      })
      for (const character of listed) {
        const isOn = asked.get(character.key)
        // An unchanged switch is left alone before the balance is looked at. A whole list can
        // therefore be saved with an empty balance while its characters are already on.
        if (isOn === undefined || Number(isOn) === switches.of(character.id).is_enabled) continue
        // isActive reads the switches back from the store, so both the account's settings and this
        // change have to be saved first.
        switches.change(character.id, { is_enabled: Number(isOn) })
        // Only switching on needs credits: an empty balance must never keep the user from switching off
        const isPaidFor = plans.isActive(character) && plans.opening(character)
        // The throw also undoes the switches saved so far. After switching off, isActive is false
        // and this can't be reached.
        if (isPaidFor && !plans.canPayToday(character)) throw new Refusal(403, TOO_FEW_CREDITS)
      }
      return { ok: true }
    })
  })

  /** A blocked character sends nothing by itself and costs nothing; its switch and its tasks stay. */
  routes.post('/block/:slug', async (c) => {
    const { blocked } = await checkedBody(c, Block)
    switches.change(characterOf(c).id, { is_blocked: Number(blocked) })
    return c.json({ ok: true })
  })

  /** For the phone's notifications: each sent message is given once. */
  routes.get('/collect', (c) => {
    const messages = planned.collect(c.get('account')).map(({ character_id, content, sent_at }) => {
      // A character that can't be found leaves slug and name undefined, and JSON then omits both.
      const character = records.byId(character_id)
      return { slug: character?.key, name: character?.name, content, ts: sent_at }
    })
    return c.json({ messages })
  })

  /** Today's plan, with what waits from last night and what the user has set for tomorrow. */
  routes.get('/schedule/:slug', (c) => {
    // Looking back one more day finds a message due last night that still waits for morning. A
    // sent one is listed only if it was due today, so one due at 23:00 and sent at 08:00 is no
    // longer shown.
    const today = atTime(now(), '00:00')
    const tasks = planned
      .since(characterOf(c).id, today - DAY_MS)
      .filter(({ kind }) => kind !== 'weekly' && kind !== 'idle')
      .filter(({ status, due_at }) => status === 'pending' || (status === 'sent' && due_at >= today))
    return c.json({ tasks: tasks.map(scheduledTask) })
  })

  routes.post('/schedule/:slug/refresh', (c) => {
    // Planning works for a switched-off character too, because the switch is checked again when a
    // message falls due.
    plans.planToday(characterOf(c))
    return c.json({ ok: true })
  })

  /** A time that has passed today means tomorrow. */
  routes.post('/schedule/:slug/task', async (c) => {
    const { time, content, reason } = await checkedBody(c, Task, wrongTask)
    const task = { kind: 'user', due_at: firstTime(now(), time), content, reason } as const
    // Looked up before pay.once, so an unknown character stores no task.
    const character = characterOf(c)
    return pay.once(c, () => ({
      ok: true,
      task_id: planned.add(character.id, task),
      is_active: plans.isActive(character),
    }))
  })

  routes.post('/schedule/:slug/cancel', async (c) => {
    const { task_id } = await checkedBody(c, TaskId)
    // The character's id goes along with the task's, so a task is closed only under its own
    // character. False covers both an unknown task and one already sent.
    if (!planned.close(characterOf(c).id, task_id, 'cancelled')) throw new Refusal(404, '任务不存在或已发送')
    return c.json({ ok: true })
  })

  routes.get('/recurring/:slug', (c) => {
    const { id: character } = characterOf(c)
    // Each message sent for a weekly task carries that task's id, and this is how today_sent is
    // found below.
    const sent = planned.since(character, atTime(now(), '00:00')).filter(({ status }) => status === 'sent')
    const tasks = planned.weeklyOf(character).map(
      ({ id, days, time, content }): RecurringTask => ({
        id,
        days,
        time,
        content,
        today_sent: sent.some(({ weekly_task_id }) => weekly_task_id === id)
          ? { [localDay(now())]: true }
          : {},
      }),
    )
    return c.json({ tasks })
  })

  routes.post('/recurring/:slug/task', async (c) => {
    const task = await checkedBody(c, WeeklyTask, wrongTask)
    // The first time on one of the chosen days; from then on planWeeklyTasks moves next_at
    // forward.
    const next_at = firstTime(now(), task.time, task.days)
    const character = characterOf(c)
    return pay.once(c, () => ({
      ok: true,
      task_id: planned.addWeekly({ ...task, character_id: character.id, next_at }),
      is_active: plans.isActive(character),
    }))
  })

  routes.post('/recurring/:slug/delete', async (c) => {
    const { task_id } = await checkedBody(c, TaskId)
    if (!planned.removeWeekly(characterOf(c).id, task_id)) throw new Refusal(404, '任务不存在')
    return c.json({ ok: true })
  })

  return routes
}
