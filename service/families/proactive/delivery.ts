import { ignoreModelFailure } from '../../engines/engines.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { type PlannedKind, type PlannedMessage, plannedMessages } from '../../store/chats/plannedMessages.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { localDay } from '../../store/localTime.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../time.ts'
import { bubblesOf } from '../../writer/bubbles.ts'
import { greeting } from '../../writer/builtIn/builtIn.ts'
import { replyWriter } from '../../writer/writer.ts'
import { outgoing } from '../channels/outgoing.ts'
import { conversations } from '../chat/conversations.ts'
import { proactivePlans } from './plans.ts'
import { nextTime, planEnd } from './times.ts'

/** A user's task that the night, an empty balance or a stopped service held up is still sent for this long. */
const TASK_DELAY = DAY_MS
const CHAT_DELAY = 2 * HOUR_MS
/** A character doesn't open a new topic this soon after a message, and waits as long after a failed model. */
const PAUSE = 20 * MINUTE_MS

const instructions = {
  chat: '对方现在不在线。按现在的时间、你正在做的事或你们上次聊的事，主动给对方发一两句消息，不要催对方回复。',
  reunion: '对方已经好几天没来找你了。主动发一两句消息，让对方知道你惦记着，不要责怪，也不要催对方回复。',
}

/** Registers the jobs that send proactive messages. What is due and what is done stands in the store alone. */
export function scheduleDeliveries(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const planned = store.use(plannedMessages)
  const switches = store.use(proactiveSwitches)
  const history = store.use(messages)
  const plans = proactivePlans(service)
  const writer = replyWriter(service)
  const conversation = conversations(service)
  const jobs = scheduler(service)

  const skip = ({ character_id, id }: PlannedMessage) => void planned.close(character_id, id, 'skipped')

  /** A message that is too late, or whose character is switched off or blocked, never goes out. */
  function senderOf(message: PlannedMessage, longestDelay: number) {
    const character = records.byId(message.character_id)
    if (character && plans.isActive(character) && now() - message.due_at <= longestDelay) return character
    skip(message)
  }

  function forward({ character_id }: PlannedMessage, bubbles: string[]) {
    const character = records.byId(character_id)
    if (character) outgoing(service).forward(character, bubbles.join('\n')).catch(console.error)
  }

  /** Fee, mark and message are one transaction, so that a restart neither repeats nor loses it. */
  function send(message: PlannedMessage, longestDelay: number, kind: PlannedKind, bubbles: string[]) {
    const isSent = store.transaction(() => {
      const character = senderOf(message, longestDelay)
      if (!character || !plans.mayWriteNow(character)) return false
      if (!planned.markSent(message.id, kind, bubbles.join('\n'), now())) return false
      for (const bubble of bubbles) history.push(message.character_id, bubble, {}, now())
      records.touch(message.character_id, now())
      return true
    })
    if (isSent) forward(message, bubbles)
  }

  function beginDays() {
    const today = localDay(now())
    jobs.forEach('proactive days', switches.unprepared(today), (id) => {
      const character = records.byId(id)
      if (!character || !plans.isActive(character) || !plans.opening(character)) return
      if (plans.canPayToday(character)) plans.planToday(character)
    })
  }

  /** Of a weekly task's missed times, only one from the last day is still sent. */
  function planWeeklyTasks() {
    jobs.forEach('weekly tasks', planned.weeklyDue(now()), (task) => {
      const { id, character_id, days, time, content, reason, next_at } = task
      const due_at = nextTime(Math.max(next_at, now() - TASK_DELAY + 1), time, days)
      store.transaction(() => {
        if (due_at <= now())
          planned.add(character_id, { kind: 'weekly', due_at, content, reason, weekly_task_id: id })
        planned.moveWeekly(id, nextTime(now() + 1, time, days))
      })
    })
  }

  function tryLater(message: PlannedMessage) {
    if (now() + PAUSE > planEnd(message.due_at)) skip(message)
    else planned.postpone(message.id, now() + PAUSE)
  }

  const lastPlace = ({ id }: StoredCharacter) => history.latest(id, 1)[0]?.at ?? 0

  async function chat(message: PlannedMessage, signal: AbortSignal) {
    const asked = records.byId(message.character_id)
    const kind = asked && plans.opening(asked)
    if (!kind) return skip(message)
    const character = senderOf(message, CHAT_DELAY)
    if (!character || !plans.mayBeAsked(character)) return
    const before = lastPlace(character)
    if (now() - before / 1000 < PAUSE) return tryLater(message)

    const scene = conversation.sceneOf(character, conversation.linesOf(character))
    const text = await writer
      .say(character.account, scene, {
        purpose: 'proactive',
        instruction: instructions[kind],
        isUnasked: true,
        signal,
        fallback: greeting,
      })
      .catch(ignoreModelFailure)
    // While the model wrote, the service may have been stopped, a switch flipped or the conversation taken up
    if (signal.aborted) return
    const bubbles = bubblesOf(text ?? '', writer.isUnsplit(character.account, character.key))
    if (bubbles.length === 0 || lastPlace(character) !== before) return tryLater(message)
    send(message, CHAT_DELAY, kind, bubbles)
  }

  // Two jobs, so that a slow model never delays a message that the user set for a certain minute
  jobs.every('timed messages', 4000, () => {
    beginDays()
    planWeeklyTasks()
    jobs.forEach('timed messages', planned.due(now()), (message) => {
      if (message.kind !== 'chat') send(message, TASK_DELAY, message.kind, [message.content])
    })
  })
  jobs.everyInQueues('planned chats', 30_000, {
    due: () => planned.due(now()).filter(({ kind }) => kind === 'chat'),
    queueOf: ({ account }) => account,
    work: chat,
  })
}
