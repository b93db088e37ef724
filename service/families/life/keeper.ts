/*
 * Keeps one stored row for each life, with the simulated state as JSON beside its switches and the
 * last day lived. Nearly every action goes through `open`, which first has `advance` simulate and
 * charge the days since then, so even a read can write and cost credits. `change` builds on that:
 * it hands the caught-up life to a step and saves what comes back. Switching on, off and pausing
 * work on the row itself, and `resume` moves the last day forward so that a gap is not charged.
 * While a world draft is pending, the life is treated as absent.
 */
import type { BigEvent, LifeProfile, LifeRecord } from '../../../contract/characters/life.ts'
import { dailyPrices } from '../../../contract/money/prices.ts'
import { engines } from '../../engines/engines.ts'
import { dailyFee } from '../../money/dailyFee.ts'
import { paidWork } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { achievementsOf, unlockReached } from '../../simulation/achievements.ts'
import { beginLife } from '../../simulation/beginLife.ts'
import { closenessOf } from '../../simulation/closeness.ts'
import type { Life } from '../../simulation/lifeState.ts'
import { liveDay, loggedBy, worldTime } from '../../simulation/liveDay.ts'
import { type ReceivedPresent, withPresent } from '../../simulation/present.ts'
import { decide } from '../../simulation/turnings.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { lifeDrafts, WORLD } from '../../store/life/lifeDrafts.ts'
import { type LifeRow, lives } from '../../store/life/lives.ts'
import { addDays, daysBetween, localDay } from '../../store/localTime.ts'

/**
 * The least affinity that opens the diary: exactly 10 is enough.
 */
const DIARY_AFFINITY = 10

/**
 * Parses anew on each call, so a changed life reaches the store only through `rows.save`.
 */
const copy = (row: LifeRow): Life => JSON.parse(row.state)

/** Runs the simulated lives: creates them, advances their days and applies the user's actions. */
export function lifeKeeper(service: Service) {
  const { store, now } = service
  const rows = store.use(lives)
  const money = paidWork(service)
  const payFee = dailyFee(service, 'life')
  const bond = store.use(bonds)
  const drafts = store.use(lifeDrafts)
  const hasModel = (account: number) => engines(service).isConfigured(account, 'text')
  /** The life is paid for, but begins only when the model has written its world. */
  const isGenerating = (account: number, character: string) => drafts.has(account, character, WORLD)
  // The same account, character and day give the same seed, so a day that is simulated again after
  // a rollback rolls the same numbers.
  const dice = (account: number, character: string, day: string) =>
    seededRandom(`${account}/${character}/${day}`)

  /** Simulates the days since the last visit. A life whose next day can't be paid pauses. */
  function advance(account: number, character: string): LifeRow | undefined {
    return store.transaction(() => {
      // Undefined makes `open` find nothing, so no day passes and no action applies before the
      // world is written.
      if (isGenerating(account, character)) return undefined
      const row = rows.find(account, character)
      if (!row?.is_enabled || row.is_paused) return row
      const today = localDay(now())
      // Makes repeated calls on one day cheap: nothing is simulated, charged or saved again.
      if (row.lived_until === today) return row

      let life: Life = { ...copy(row), _offline_narrative: '' }
      let livedUntil = row.lived_until
      // The fee counts from the last day lived. The callback moves `life` and `livedUntil`
      // together, so if the credits run out midway, the days already lived are kept and the life
      // pauses after them.
      const isPaid = payFee(
        { account, name: life.name, paidDay: livedUntil, isFree: row.is_free === 1 },
        (day) => {
          // The third argument is true for the days being caught up on and false for today.
          life = liveDay(life, day, day !== today, dice(account, character, day))
          livedUntil = day
          if (hasModel(account)) drafts.add(account, character, day)
        },
      )
      // No day was lived and no pause is due, so there is nothing to save.
      if (isPaid && livedUntil === row.lived_until) return row
      // Runs once after all the days, with the affinity of this moment rather than that of each
      // simulated day.
      life = unlockReached(life, bond.of(account, character).affinity, now())
      const next = {
        ...row,
        state: JSON.stringify(life),
        is_paused: Number(!isPaid),
        lived_until: livedUntil,
      }
      rows.save(account, next)
      return next
    })
  }

  /** Days while a life was paused or off are neither simulated nor charged; today is. False when it can't be paid. */
  function resume(account: number, row: LifeRow) {
    // Last lived on 1 March and resumed on the 10th, the row is set to the 9th, so `advance`
    // handles the 10th alone. If today was already lived before the pause, the later date stays
    // and today isn't charged twice.
    const yesterday = addDays(localDay(now()), -1)
    const livedUntil = daysBetween(row.lived_until, yesterday) > 0 ? yesterday : row.lived_until
    // Must be saved before `advance`, which reads the row afresh and leaves it alone while it is
    // off or paused.
    rows.save(account, { ...row, is_enabled: 1, is_paused: 0, lived_until: livedUntil })
    // Also true when `advance` returns undefined because the world is still being written: nothing
    // was refused for want of credits.
    return !advance(account, row.key)?.is_paused
  }

  // A paused life is still returned, as it stood on its last day; only one that is off, missing or
  // still being generated gives undefined.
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
    // Catching up and changing belong to one transaction, so the step works on the state that is
    // then overwritten. A refusal skips only the second save; days that `open` has caught up on
    // stay saved.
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
    // The underscored names exist only to keep these fields out of `told`. A new field of the life
    // goes to clients unless it is listed here.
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
    // A pause doesn't store its reason, so it is inferred: the life isn't free, today is not lived
    // yet and the balance is below one day's price. A user who pauses after today was lived sees
    // no such notice that day.
    const lacksCredits =
      row.is_paused &&
      !row.is_free &&
      row.lived_until < localDay(now()) &&
      money.balance(account) < dailyPrices.life
    // The fields after `told` replace those of the same name in it, so they must stay below the
    // spread.
    return {
      ...told,
      // The record has no field for the reason of a pause, and without one an unpaid resume would look broken
      ...(lacksCredits && { _offline_narrative: '积分不足，生活已暂停，充值后可以继续。' }),
      // The stored assets are the savings; the total that is shown includes the purse
      wallet: { ...life.wallet, assets: life.wallet.assets + life.wallet.balance },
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

    /** Call it within a transaction that is rolled back on any answer but 'enabled'. */
    enable(account: number, character: string, name: string, profile: LifeProfile | null) {
      const known = rows.find(account, character)
      if (known?.is_enabled) return 'already-enabled'
      // A life that was switched off goes on from its old state, and from now on it is charged
      // even if it was free. `resume` saves the row as enabled before it knows whether the day can
      // be paid, hence the rollback asked of the caller.
      if (known) return resume(account, { ...known, is_free: 0 }) ? 'enabled' : 'too-few-credits'
      const bill = {
        price: dailyPrices.life,
        category: 'life',
        role: name,
        note: `${name}的生活档案`,
      } as const
      // The first day is paid here, and `lived_until` is set to today below, so `advance` charges
      // from tomorrow on.
      if (!money.charge(account, bill)) return 'too-few-credits'
      const today = localDay(now())
      const random = dice(account, character, today)
      const begun = beginLife(name, profile, today, random)
      const isWorded = hasModel(account)
      // With a model the first day waits for the written world. Otherwise it is lived at once,
      // drawing on from the same `random` that `beginLife` has used, so the order of the two calls
      // affects the outcome.
      const life = isWorded ? begun : liveDay(begun, today, false, random)
      rows.save(account, {
        key: character,
        state: JSON.stringify(life),
        is_enabled: 1,
        is_paused: 0,
        is_free: 0,
        lived_until: today,
      })
      // This draft is what `isGenerating` looks for; while it exists, the life can be neither
      // opened nor paused.
      if (isWorded) drafts.add(account, character, WORLD)
      return 'enabled'
    },
    disable: (account: number, character: string) =>
      store.transaction(() => {
        const row = rows.find(account, character)
        if (!row?.is_enabled) return false
        // Only the switch changes. The state and the last day stay, so that `enable` can take the
        // life up again.
        rows.save(account, { ...row, is_enabled: 0 })
        return true
      }),
    /** Without `paused` the other state than the present one. */
    pause: (account: number, character: string, paused?: boolean) =>
      store.transaction(() => {
        const row = rows.find(account, character)
        if (!row?.is_enabled || isGenerating(account, character)) return false
        const isWanted = paused ?? !row.is_paused
        // Asking for the state it already has is a success, and skips `resume`, which would save
        // and advance for nothing.
        if (isWanted === Boolean(row.is_paused)) return true
        if (isWanted) rows.save(account, { ...row, is_paused: 1 })
        else resume(account, row)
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
      // Leaves out the achievements listed in `seededUnlocks`. Without a life the list is empty.
      return all.filter(({ id }) => !life?.seededUnlocks?.includes(id))
    },
    acknowledge: (account: number, character: string) =>
      change(account, character, (life) => ({ life: { ...life, newUnlocks: [] }, result: true })),

    /** Without an id, all letters count as read. */
    readLetter: (account: number, character: string, id?: string) =>
      change(account, character, (life) => {
        // An unknown id marks nothing and still answers true; only a life that can't be opened
        // gives undefined.
        const letters = life.letters.map((letter) =>
          !id || letter.id === id ? { ...letter, read: true } : letter,
        )
        return { life: { ...life, letters }, result: true }
      }),

    // `theme` is held back from the result. As this goes through `open`, asking for the event may
    // first live the days that are due.
    pendingEvent(account: number, character: string): BigEvent | null {
      const turning = open(account, character)?.life.turning
      if (!turning) return null
      const { theme: _theme, ...event } = turning
      return event
    },
    choose: (account: number, character: string, label: string) =>
      change(account, character, (life) => {
        const today = localDay(now())
        // The label is part of the seed, so each choice has its own roll, and repeating one on the
        // same day can't bring a different one.
        const decided = decide(life, label, today, dice(account, character, `${today}/${label}`))
        return decided && { life: decided.life, result: decided.outcome }
      }),
    /** Without `title` whichever event there is. */
    cancelEvent: (account: number, character: string, title?: string) =>
      change(account, character, (life) =>
        life.turning && (title ?? life.turning.title) === life.turning.title
          ? { life: { ...life, turning: null }, result: true }
          : undefined,
      ),

    /** The diary opens above a minimum affinity; below it the character declines. */
    askDiary: (account: number, character: string) =>
      change(account, character, (life) => {
        // Requested whenever a message mentions diaries; once unlocked, the character's ordinary reply is enough
        if (life.diaryUnlocked) return { life, result: { msg: '', unlocked: false } }
        // A refusal by the character is still a result with a message, unlike undefined, which
        // means that there is no life to ask.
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
        // Stands outside `change`, which does nothing without a life. Coming first, it also lets
        // `advance` count the new affinity if days are still due.
        bond.grow(account, character, present.affinity, now())
        change(account, character, (life) => ({
          life: withPresent(life, present, localDay(now())),
          result: true,
        }))
      }),
    chatted: (account: number, character: string) => void bond.grow(account, character, 0.5, now()),

    // The closeness is taken from the rounded affinity so that it agrees with the number shown.
    // The diary compares the exact one: at 9.6 this reports 10, yet the diary stays closed.
    relationship(account: number, character: string) {
      const { affinity, highest } = bond.of(account, character)
      return {
        affinity: Math.round(affinity),
        highest: Math.round(highest),
        ...closenessOf(Math.round(affinity)),
        history: bond.history(account, character).map(({ ts, affinity: value }) => ({
          ts: new Date(ts).toISOString(),
          affinity: value,
        })),
      }
    },
  }
}
