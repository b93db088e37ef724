import {
  type BigEvent,
  type LifeProfile,
  type LifeRecord,
  relationshipLevels,
} from '../../../contract/life.ts'
import { dailyPrices } from '../../../contract/paidServices.ts'
import { engines } from '../../engines/engines.ts'
import { type Bill, paidWork } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { achievementsOf, unlockReached } from '../../simulation/achievements.ts'
import { beginLife } from '../../simulation/beginLife.ts'
import { addDays, daysBetween } from '../../simulation/days.ts'
import type { Life } from '../../simulation/lifeState.ts'
import { liveDay, loggedBy, worldTime } from '../../simulation/liveDay.ts'
import { type ReceivedPresent, withPresent } from '../../simulation/present.ts'
import { decide } from '../../simulation/turnings.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { lifeDrafts, WORLD } from '../../store/life/lifeDrafts.ts'
import { type LifeRow, lives } from '../../store/life/lives.ts'
import { localDay } from '../../store/localTime.ts'

/** What a life costs at its start, and each further day. */
const PRICE = dailyPrices.life
/** After a long absence only this many days are simulated and charged. */
const MOST_DAYS_AT_ONCE = 3

const DIARY_AFFINITY = 10

const ladder = [
  { from: 0, emoji: '👋' },
  { from: 10, emoji: '🙂' },
  { from: 30, emoji: '😊' },
  { from: 60, emoji: '🤝' },
  { from: 100, emoji: '💛' },
  { from: 160, emoji: '💗' },
  { from: 250, emoji: '❤️' },
]

const billFor = (role: string, note: string): Bill => ({ price: PRICE, category: 'life', role, note })

const copy = (row: LifeRow): Life => JSON.parse(row.state)

/** Runs the simulated lives: creates them, advances their days and applies the user's actions. */
export function lifeKeeper(service: Service) {
  const { store, now } = service
  const rows = store.use(lives)
  const money = paidWork(service)
  const bond = store.use(bonds)
  const drafts = store.use(lifeDrafts)
  const hasModel = (account: number) => engines(service).isConfigured(account, 'text')
  /** The life is paid for, but begins only when the model has written its world. */
  const isGenerating = (account: number, character: string) => drafts.has(account, character, WORLD)
  const dice = (account: number, character: string, day: string) =>
    seededRandom(`${account}/${character}/${day}`)

  /** Simulates the days since the last visit. A life whose next day can't be paid pauses. */
  function advance(account: number, character: string): LifeRow | undefined {
    return store.transaction(() => {
      if (isGenerating(account, character)) return undefined
      const row = rows.find(account, character)
      if (!row?.is_enabled || row.is_paused) return row
      const today = localDay(now())
      const missed = daysBetween(row.lived_until, today)
      // One day ahead can be a change of time zone; days further ahead come from a clock that was set wrong
      if (missed === 0 || missed === -1) return row
      const days = missed < 0 ? 1 : Math.min(missed, MOST_DAYS_AT_ONCE)

      let life = copy(row)
      let isPaused = 0
      life._offline_narrative = ''
      for (let back = days - 1; back >= 0; back--) {
        if (!row.is_free && !money.charge(account, billFor(life.name, `${life.name}的生活`))) {
          isPaused = 1
          break
        }
        const day = addDays(today, -back)
        life = liveDay(life, day, back > 0, dice(account, character, day))
        if (hasModel(account)) drafts.add(account, character, day)
      }
      life = unlockReached(life, bond.of(account, character).affinity, now())
      const next = { ...row, state: JSON.stringify(life), is_paused: isPaused, lived_until: today }
      rows.save(account, next)
      return next
    })
  }

  const open = (account: number, character: string) => {
    const row = advance(account, character)
    return row?.is_enabled ? { row, life: copy(row) } : undefined
  }

  /** Changes a life that is on; undefined when there is none or `change` refuses. */
  function change<T>(
    account: number,
    character: string,
    step: (life: Life) => { life: Life; result: T } | undefined,
  ) {
    return store.transaction(() => {
      const found = open(account, character)
      const changed = found && step(found.life)
      if (!found || !changed) return undefined
      rows.save(account, { ...found.row, state: JSON.stringify(changed.life) })
      return changed.result
    })
  }

  /** The record sent to clients, without the lists that have endpoints of their own. */
  function recordOf(account: number, { row, life }: { row: LifeRow; life: Life }): LifeRecord {
    const {
      about: _about,
      dreams: _dreams,
      memories: _memories,
      timeline: _timeline,
      diary: _diary,
      letters: _letters,
      goal: _goal,
      goalAchieved: _achieved,
      turning: _turning,
      unlocked: _unlocked,
      newUnlocks: _fresh,
      diaryUnlocked: _open,
      dreamStep: _step,
      ...told
    } = life
    return {
      ...told,
      log: { today: loggedBy(life, now()), history: life.log.history.toReversed() },
      life_enabled: true,
      life_paused: row.is_paused === 1,
      _world_time: worldTime(life, now()),
      _affinity: { value: bond.of(account, row.key).affinity },
    }
  }

  return {
    open,
    isGenerating,
    record(account: number, character: string) {
      const found = open(account, character)
      return found && recordOf(account, found)
    },
    tick: (account: number) => {
      for (const character of rows.running(account)) advance(account, character)
    },

    enable(account: number, character: string, name: string, profile: LifeProfile | null) {
      return store.transaction(() => {
        const today = localDay(now())
        const known = rows.find(account, character)
        if (known?.is_enabled) return { refused: '生活已开启', isPoor: false }
        if (known) {
          // Days while it was off are neither simulated nor charged; today is, unless it has been already
          const livedUntil = known.lived_until === today ? today : addDays(today, -1)
          rows.save(account, { ...known, is_enabled: 1, is_paused: 0, is_free: 0, lived_until: livedUntil })
          return { refused: undefined, isPoor: false }
        }
        if (!money.charge(account, billFor(name, `${name}的生活档案`)))
          return { refused: '积分不足', isPoor: true }
        const random = dice(account, character, today)
        const begun = beginLife(name, profile, today, random)
        const isWorded = hasModel(account)
        const life = isWorded ? begun : liveDay(begun, today, false, random)
        rows.save(account, {
          key: character,
          state: JSON.stringify(life),
          is_enabled: 1,
          is_paused: 0,
          is_free: 0,
          lived_until: today,
        })
        if (isWorded) drafts.add(account, character, WORLD)
        return { refused: undefined, isPoor: false }
      })
    },
    disable: (account: number, character: string) =>
      store.transaction(() => {
        const row = rows.find(account, character)
        if (!row?.is_enabled) return false
        rows.save(account, { ...row, is_enabled: 0 })
        return true
      }),
    togglePause: (account: number, character: string) =>
      store.transaction(() => {
        const row = rows.find(account, character)
        if (!row?.is_enabled || isGenerating(account, character)) return false
        // Paused days are neither simulated nor charged later
        rows.save(account, {
          ...row,
          is_paused: row.is_paused ? 0 : 1,
          lived_until: row.is_paused ? localDay(now()) : row.lived_until,
        })
        return true
      }),

    achievements(account: number, character: string) {
      const found = open(account, character)
      if (!found) return undefined
      return {
        achievements: achievementsOf(found.life, bond.of(account, character).affinity),
        new_unlocks: found.life.newUnlocks,
      }
    },
    /** Those that count for the user's badges. */
    earnable(account: number, character: string) {
      const life = open(account, character)?.life
      const all = life ? achievementsOf(life, bond.of(account, character).affinity) : []
      return all.filter(({ id }) => !life?.seededUnlocks?.includes(id))
    },
    acknowledge: (account: number, character: string) =>
      change(account, character, (life) => ({ life: { ...life, newUnlocks: [] }, result: true })),

    /** Without an id, all letters count as read. */
    readLetter: (account: number, character: string, id?: string) =>
      change(account, character, (life) => {
        const letters = life.letters.map((letter) =>
          !id || letter.id === id ? { ...letter, read: true } : letter,
        )
        return { life: { ...life, letters }, result: true }
      }),

    pendingEvent(account: number, character: string): BigEvent | null {
      const turning = open(account, character)?.life.turning
      if (!turning) return null
      const { theme: _theme, ...event } = turning
      return event
    },
    choose: (account: number, character: string, label: string) =>
      change(account, character, (life) => {
        const today = localDay(now())
        const decided = decide(life, label, today, dice(account, character, `${today}/${label}`))
        return decided && { life: decided.life, result: decided.outcome }
      }),
    cancelEvent: (account: number, character: string) =>
      change(account, character, (life) =>
        life.turning ? { life: { ...life, turning: null }, result: true } : undefined,
      ),

    /** The diary opens above a minimum affinity; below it the character declines. */
    askDiary: (account: number, character: string) =>
      change(account, character, (life) => {
        // Asked for every time a message speaks of diaries; the character's own reply is enough then
        if (life.diaryUnlocked) return { life, result: { msg: '', unlocked: false } }
        if (bond.of(account, character).affinity < DIARY_AFFINITY) {
          return { life, result: { msg: '日记啊……再熟一点，我就给你看。', unlocked: false } }
        }
        return {
          life: { ...life, diaryUnlocked: true },
          result: { msg: '好吧，只给你看。不许笑我的字。', unlocked: true },
        }
      }),
    /** Affinity grows with or without a life. */
    receivePresent: (account: number, character: string, present: ReceivedPresent) =>
      store.transaction(() => {
        bond.grow(account, character, present.affinity, now())
        change(account, character, (life) => ({
          life: withPresent(life, present, localDay(now())),
          result: true,
        }))
      }),
    chatted: (account: number, character: string) => void bond.grow(account, character, 0.5, now()),

    relationship(account: number, character: string) {
      const { affinity, highest } = bond.of(account, character)
      const place = ladder.findLastIndex(({ from }) => affinity >= from)
      const from = ladder[place]?.from ?? 0
      const next = ladder[place + 1]?.from
      const progress = next === undefined ? 1 : (affinity - from) / (next - from)
      return {
        affinity: Math.round(affinity),
        highest: Math.round(highest),
        level: relationshipLevels[place],
        emoji: ladder[place]?.emoji,
        progress,
        total_progress: Math.min(1, (place + progress) / ladder.length),
        history: bond.history(account, character).map(({ ts, affinity: value }) => ({
          ts: new Date(ts).toISOString(),
          affinity: value,
        })),
      }
    },
  }
}
