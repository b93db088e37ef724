import type { ProactiveAgent } from '../../../contract/chat/proactive.ts'
import { dailyPrices } from '../../../contract/money/prices.ts'
import { dailyFee } from '../../money/dailyFee.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { type PlannedKind, plannedMessages } from '../../store/chats/plannedMessages.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { localDay } from '../../store/localTime.ts'
import { credits } from '../../store/money/credits.ts'
import { DAY_MS, HOUR_MS } from '../../time.ts'
import { atTime, isNight, planTimes } from './times.ts'

const KEPT_MS = 30 * DAY_MS
const MOST_UNANSWERED = 3
const REUNION_AFTER = 2 * DAY_MS

/** Whether a character may write by itself now, what that costs, and its plan for the day. */
export function proactivePlans(service: Service) {
  const { store, now } = service
  const switches = store.use(proactiveSwitches)
  const planned = store.use(plannedMessages)
  const history = store.use(messages)
  const records = store.use(characters)
  const payFee = dailyFee(service, 'proactive')

  function isActive({ id, account }: StoredCharacter) {
    const { is_enabled, is_blocked } = switches.of(id)
    return Boolean(is_enabled && !is_blocked) && switches.ofAccount(account).isEnabled
  }

  /** Charges once a day, with the first message. False when the balance is too low. */
  const payToday = ({ id, account, name }: StoredCharacter) =>
    payFee({ account, name, paidDay: switches.of(id).paid_day }, (paid_day) =>
      switches.change(id, { paid_day }),
    )

  const canPayToday = ({ id, account }: StoredCharacter) =>
    switches.of(id).paid_day >= localDay(now()) ||
    store.use(credits).balance(account) >= dailyPrices.proactive

  /** Replaces what the character had planned by itself; the user's tasks stay. */
  function planToday({ id, talkativeness }: StoredCharacter) {
    store.transaction(() => {
      planned.dropPlan(id)
      planned.forgetBefore(id, now() - KEPT_MS)
      for (const due_at of planTimes(now(), talkativeness, seededRandom(`${id}/${now()}`)))
        planned.add(id, { kind: 'chat', due_at, reason: '闲聊' })
      switches.change(id, { planned_day: localDay(now()) })
    })
  }

  /** Epoch milliseconds; undefined when the user has never written. */
  function lastChatAt({ id }: StoredCharacter) {
    const last = history.lastOf(id, 'user')
    return last && last.at / 1000
  }

  const sentSince = ({ id }: StoredCharacter, from: number) =>
    planned.since(id, from - DAY_MS).filter(({ sent_at }) => sent_at !== null && sent_at >= from)

  const unanswered = (character: StoredCharacter) => sentSince(character, (lastChatAt(character) ?? 0) + 1)

  /**
   * What the character may open the conversation with: after some unanswered messages nothing, until a single one when
   * the user has been away for days.
   */
  function opening(character: StoredCharacter): 'chat' | 'reunion' | undefined {
    const ignored = unanswered(character).filter(({ kind }) => kind === 'chat' || kind === 'reunion')
    const isMissing = now() - (lastChatAt(character) ?? now()) >= REUNION_AFTER
    if (isMissing && !ignored.some(({ kind }) => kind === 'reunion')) return 'reunion'
    return ignored.length < MOST_UNANSWERED ? 'chat' : undefined
  }

  const sentToday = (character: StoredCharacter, ...kinds: PlannedKind[]) =>
    sentSince(character, atTime(now(), '00:00')).filter(({ kind }) => kinds.includes(kind)).length

  function statusOf(character: StoredCharacter): ProactiveAgent {
    const last = lastChatAt(character)
    const { is_enabled, is_blocked } = switches.of(character.id)
    return {
      slug: character.key,
      name: character.name,
      avatar: character.avatar,
      enabled: is_enabled === 1,
      blocked: is_blocked === 1,
      unreplied_count: unanswered(character).length,
      last_chat_ago: last === undefined ? null : Math.max(0, now() - last) / HOUR_MS,
      persona_today: sentToday(character, 'chat', 'idle'),
      reunion_today: sentToday(character, 'reunion'),
    }
  }

  const isAwake = (character: StoredCharacter) =>
    isActive(character) && !(isNight(now()) && switches.ofAccount(character.account).isSilentAtNight)

  return {
    isActive,
    mayWriteNow: (character: StoredCharacter) => isAwake(character) && payToday(character),
    /** Nothing is charged yet: a model may still fail to write the message. */
    mayBeAsked: (character: StoredCharacter) => isAwake(character) && canPayToday(character),
    canPayToday,
    planToday,
    opening,
    sentToday,
    statusOf,
    /** The keys of the characters that are being charged for. */
    running: (account: number) =>
      records
        .list(account)
        .filter(isActive)
        .map(({ key }) => key),
    stop: (account: number, key: string) => {
      const character = records.findCharacter(account, key)
      if (character) switches.change(character.id, { is_enabled: 0 })
    },
  }
}
