/*
 * Holds the pet's rules as functions that take a pet and return what changes, and leave merging
 * and storing to the caller. petFrom turns a stored record of unknown shape into a complete pet;
 * hunger, user actions and noticed events then each yield a partial pet or a new memory. Death and
 * rewind are tied together by the affinity snapshot, which hunger fills and a rewind pays back and
 * empties. Time and chance come in as arguments, so the same input gives the same result.
 */
import {
  fieldsOf,
  numberOf,
  optionalNumber,
  optionalText,
  recordOf,
  textOf,
} from '../../../contract/fields.ts'
import { petPrices } from '../../../contract/money/prices.ts'
import { pick } from '../../kit/chance.ts'
import { DAY_MS } from '../../kit/time.ts'
import { PET_LINES } from './petLines.ts'

export interface PetKind {
  id: string
  name: string
  type: 'pose3d' | 'gif' | 'video' | 'sprite2d'
  desc: string
  tier: 'base' | 'low' | 'mid' | 'high' | 'myth'
}

/**
 * petFrom and adoptPet accept only the ids listed here, so a stored pet whose id is removed turns
 * into the default kind.
 */
export const PETS: readonly PetKind[] = [
  { id: 'mo', name: '墨', type: 'pose3d', desc: '黑猫夜巡人偶 · 安静又黏人', tier: 'base' },
  { id: 'shuang', name: '霜', type: 'pose3d', desc: '白兔薄荷人偶 · 软乎乎的元气', tier: 'low' },
  { id: 'chai', name: '柴', type: 'pose3d', desc: '犬系暖阳人偶 · 爱玩爱闹', tier: 'mid' },
  { id: 'lin', name: '凛', type: 'pose3d', desc: '企鹅绅士人偶 · 外冷内热', tier: 'high' },
  { id: 'tai', name: '苔', type: 'pose3d', desc: '苔龙幼崽人偶 · 慢吞吞的小神秘', tier: 'myth' },
]
export const DEFAULT_PET_ID = 'mo'

/**
 * The limits work on a satiety scale on which 100 is full. criticalAt, weakAt and hungryAt must
 * rise in this order, because satietyGrade tests them from the lowest up.
 */
export const PET_TUNING = {
  satietyDecayPerDay: 20,
  offlineDecayCapDays: 3,
  fullThreshold: 80,
  reviveSatiety: 50,
  reviveCost: petPrices.revive,
  timewindCost: petPrices.timewind,
  foodSatiety: 20,
  foodPointRate: petPrices.foodPoint,
  hungryAt: 65,
  weakAt: 35,
  criticalAt: 15,
} as const

export const PET_COST = { revive: PET_TUNING.reviveCost, timewind: PET_TUNING.timewindCost } as const

/** What the pet remembers about the user; its lines are chosen from this. */
interface PetMemory {
  firstSeen: number
  loginCount: number
  /** Such as "2026-01-31", in UTC. */
  lastLoginDate?: string
  totalChats: number
  /** Chats with each partner, by name. */
  chatTargets: Record<string, number>
  lastRoute: string
  lastSeen?: number
  idleStart?: number
  /** When a line of each kind was last spoken. */
  lastNotify: Record<string, number>
}

/** What is kept of the pet over restarts. */
export interface StoredPet {
  enabled: boolean
  petId: string
  /** Its place, as fractions of the screen. */
  x: number
  y: number
  scale: number
  opacity: number
  gifIndex: number
  /** Empty: it goes by the name of its kind. */
  name: string
  affinity: number
  satiety: number
  alive: boolean
  /** The affinity at its death, for a time rewind. */
  affinitySnapshot: number
  /**
   * Up to when hunger is settled. It can lie a few minutes ahead of the clock, because
   * settleHunger may take a tenth of a point early.
   */
  lastCheckTime: number
  memory: PetMemory
}

/** The current time and a random source, passed in so that tests can control them. */
interface Moment {
  now: number
  /** From 0 up to, but not including, 1. */
  random: () => number
}

/**
 * Counted for each kind of event separately, so a chat doesn't silence a page visit.
 */
const QUIET_MS = 30_000
const IDLE_MS = 300_000

const freshMemory = (now: number): PetMemory => ({
  firstSeen: now,
  loginCount: 0,
  totalChats: 0,
  chatTargets: {},
  lastRoute: '',
  idleStart: now,
  lastNotify: {},
})

/**
 * Drops only the entries that fail the check, so one damaged count doesn't cost the others: { a:
 * 2, b: 'x' } becomes { a: 2 }.
 */
function valuesOf<Value>(stored: unknown, isValid: (value: unknown) => value is Value) {
  const entries = Object.entries(recordOf(stored))
  return Object.fromEntries(entries.filter((entry): entry is [string, Value] => isValid(entry[1])))
}

const numbersOf = (stored: unknown) => valuesOf(stored, (value) => typeof value === 'number')

/** A valid pet from the stored record, or a new one. It always starts switched off. */
export function petFrom(stored: unknown, now: number): StoredPet {
  const record = recordOf(stored)
  // Each field falls back by itself. Only an explicit false makes the pet dead. A lastCheckTime of
  // 0 counts as missing, since as a real time it would make the full three days of hunger due at
  // once.
  return {
    enabled: false,
    petId: PETS.some(({ id }) => id === record.petId) ? textOf(record.petId) : DEFAULT_PET_ID,
    x: numberOf(record.x, 0.78),
    y: numberOf(record.y, 0.72),
    scale: numberOf(record.scale, 1),
    opacity: numberOf(record.opacity, 1),
    gifIndex: numberOf(record.gifIndex, 0),
    name: textOf(record.name),
    affinity: numberOf(record.affinity, 0),
    satiety: numberOf(record.satiety, 100),
    alive: record.alive !== false,
    affinitySnapshot: numberOf(record.affinitySnapshot, 0),
    lastCheckTime: numberOf(record.lastCheckTime, 0) || now,
    memory: memoryFrom(record.memory, now),
  }
}

function memoryFrom(stored: unknown, now: number): PetMemory {
  const record = fieldsOf(stored)
  if (!record) return freshMemory(now)
  return {
    firstSeen: numberOf(record.firstSeen, now),
    loginCount: numberOf(record.loginCount, 0),
    lastLoginDate: optionalText(record.lastLoginDate),
    totalChats: numberOf(record.totalChats, 0),
    chatTargets: numbersOf(record.chatTargets),
    lastRoute: textOf(record.lastRoute),
    lastSeen: optionalNumber(record.lastSeen),
    idleStart: optionalNumber(record.idleStart),
    lastNotify: numbersOf(record.lastNotify),
  }
}

/**
 * Limits must rise and end with Infinity, because the first row whose limit is above the affinity
 * wins: 9 is in the first grade, 10 in the second. The row's index also selects the lines in
 * PET_LINES, so inserting a grade shifts which lines are spoken.
 */
const AFFINITY_GRADES = [
  { below: 10, name: '初识' },
  { below: 30, name: '伙伴' },
  { below: 60, name: '挚友' },
  { below: 100, name: '心有灵犀' },
  { below: Infinity, name: '永恒之契' },
]

/**
 * Gives 0 to 4, or -1 for NaN, which is below no limit; affinityName then falls back to the first
 * name.
 */
const affinityTier = (affinity: number) => AFFINITY_GRADES.findIndex(({ below }) => affinity < below)
export const affinityName = (affinity: number) => AFFINITY_GRADES[affinityTier(affinity)]?.name ?? '初识'

export interface HungerStatus {
  key: 'good' | 'hungry' | 'weak' | 'critical' | 'dead'
  level: 0 | 1 | 2 | 3 | 4
  label: string
}

interface SatietyGrade {
  name: string
  status: HungerStatus
  words: string
}

/**
 * One object shared by all results from 65 up, so a caller must not modify it.
 */
const FINE: HungerStatus = { key: 'good', level: 0, label: '有精神' }
const GONE: SatietyGrade = { name: '已离开', status: { key: 'dead', level: 4, label: '已离开' }, words: '' }

/**
 * Going from the lowest limit up, each test needs only its upper bound, and a value equal to a
 * limit belongs to the better grade. From 65 up the status stays the same and only name and words
 * differ: 69 is a little hungry, 70 to 80 is fed, and 80.1 is the fullest.
 */
export function satietyGrade({ alive, satiety }: Pick<StoredPet, 'alive' | 'satiety'>): SatietyGrade {
  const { criticalAt, weakAt, hungryAt, fullThreshold } = PET_TUNING
  if (!alive || satiety <= 0) return GONE
  if (satiety < criticalAt) {
    const status: HungerStatus = { key: 'critical', level: 3, label: '快饿死了' }
    return { name: '濒死', status, words: '好饿……我快没力气了…' }
  }
  if (satiety < weakAt) {
    return { name: '虚弱', status: { key: 'weak', level: 2, label: '虚弱' }, words: '好饿…给我一点吃的吧…' }
  }
  if (satiety < hungryAt) {
    return { name: '很饿', status: { key: 'hungry', level: 1, label: '很饿' }, words: '肚子咕咕叫，好饿…' }
  }
  if (satiety < 70) return { name: '有点饿', status: FINE, words: '有点饿了…' }
  return { name: satiety > fullThreshold ? '饱饱的' : '饱了', status: FINE, words: '' }
}

/** What the time since the last settlement changed; undefined when nothing did. */
export function settleHunger(
  pet: StoredPet,
  now: number,
  isFeedingOpen: boolean,
): Partial<StoredPet> | undefined {
  // A long absence costs at most 3 days, or 60 points, so a full pet is found at 40 and not dead.
  const days = Math.min((now - pet.lastCheckTime) / DAY_MS, PET_TUNING.offlineDecayCapDays)
  // Negated so that NaN ends here too, along with a clock that was set back and a lastCheckTime
  // that still lies ahead.
  if (!(days > 0)) return undefined
  // Time spent dead is written off here. revivePet leaves lastCheckTime alone, so a revived pet
  // would otherwise go hungry for it.
  if (!pet.alive) return { lastCheckTime: now }
  if (!isFeedingOpen) return { lastCheckTime: now, satiety: 100 }

  const due = days * PET_TUNING.satietyDecayPerDay
  // Kept to one decimal: 100 less 0.056 gives 99.9, and 100 less 0.014 stays 100.
  const left = Math.round((pet.satiety - due) * 10) / 10
  if (left <= 0) {
    // The snapshot takes the affinity from before the death, in the same change that sets it to 0.
    return { lastCheckTime: now, alive: false, satiety: 0, affinitySnapshot: pet.affinity, affinity: 0 }
  }
  // The rounding remainder is carried over, because an open pet page settles every minute
  const taken = pet.satiety - left
  // Moves lastCheckTime to the moment at which exactly the taken amount was due. Four minutes
  // after 100, 0.056 is due but 0.1 is taken, which is 7.2 minutes' worth, so the time is set 3.2
  // minutes ahead and nothing more is taken until then. When less is taken than was due, early is
  // negative and the rest stays owed.
  const early = Math.round(((taken - due) / PET_TUNING.satietyDecayPerDay) * DAY_MS)
  // When nothing was taken, the old time has to stay. Moving it on every minute would discard
  // 0.014 points each time, and a watched pet would never get hungry.
  return taken === 0 ? undefined : { lastCheckTime: now + early, satiety: left }
}

export interface PetResult {
  ok: boolean
  msg: string
  /** It is too full to eat. */
  refuse?: true
  /** Feeding isn't open yet. */
  locked?: true
}

/** The outcome of a user action, and what it changed if it was allowed. */
export interface PetOutcome {
  result: PetResult
  change?: Partial<StoredPet>
}

/**
 * The flags in why let a caller tell refusals apart without comparing texts.
 */
const refused = (msg: string, why?: Partial<PetResult>): PetOutcome => ({
  result: { ok: false, msg, ...why },
})
const granted = (msg: string, change: Partial<StoredPet>): PetOutcome => ({
  result: { ok: true, msg },
  change,
})

/**
 * Locked feeding is reported before death or fullness. A pet at exactly 80 still eats and gets to
 * 100, so with the present tuning the cap is just reached; it matters once a food gives more.
 */
export function feedPet(pet: StoredPet, gain: number, isFeedingOpen: boolean): PetOutcome {
  if (!isFeedingOpen) return refused('解锁低级桌宠后可喂食', { locked: true })
  if (!pet.alive) return refused('它已经不在人世了…')
  if (pet.satiety > PET_TUNING.fullThreshold) return refused('吃不下了，再吃要撑坏啦~', { refuse: true })
  const affinity = pet.affinity + gain
  return granted(`❤️ 好感度 +${gain}（${affinityName(affinity)}）`, {
    affinity,
    satiety: Math.min(100, pet.satiety + PET_TUNING.foodSatiety),
  })
}

/**
 * Affinity stays as death left it, and the snapshot is kept for rewindPet. The 50 points last two
 * and a half days without food.
 */
export function revivePet(pet: StoredPet): PetOutcome {
  if (pet.alive) return refused('它还活着呢~')
  return granted('复活卡生效，桌宠回来了；好感度仍未恢复（可用时间回溯）', {
    alive: true,
    satiety: PET_TUNING.reviveSatiety,
  })
}

export function rewindPet(pet: StoredPet): PetOutcome {
  if (!pet.alive) return refused('桌宠还没复活，不能时间回溯')
  // Without this a second rewind would take away what the first gave back
  if (pet.affinitySnapshot <= 0) return refused('没有需要恢复的好感度')
  // The snapshot replaces the affinity and isn't added to it: 3 gained since the revival and a
  // snapshot of 42 make 42.
  return granted(`时间回溯成功！好感度恢复到 ${pet.affinitySnapshot}`, {
    affinity: pet.affinitySnapshot,
    affinitySnapshot: 0,
  })
}

/**
 * Has no refusal, not even for a living pet. An unknown or missing petId keeps the present kind.
 * Place, scale, opacity and the switch aren't part of the change, so merging it leaves them as
 * they were.
 */
export function adoptPet(pet: StoredPet, petId: string | undefined, now: number): PetOutcome {
  return granted('已重新养了一只新桌宠', {
    petId: PETS.find(({ id }) => id === petId)?.id ?? pet.petId,
    alive: true,
    satiety: 100,
    affinity: 0,
    affinitySnapshot: 0,
    name: '',
    gifIndex: 0,
    lastCheckTime: now,
    memory: freshMemory(now),
  })
}

const countedLogins = (count: number) => `这是你第 ${count} 次来找我了，我都记着呢~`

/**
 * The function keeps patterns such as "$&" in the text from being expanded, as they would be in a
 * replacement string. Only the first mark is filled.
 */
const fill = (line: string, mark: string, text: string) => line.replace(mark, () => text)

/** The pet's reaction to a login, a chat, a page visit or idleness; undefined for none. */
export function noticeUser(
  pet: StoredPet,
  kind: string,
  arg: string,
  { now, random }: Moment,
): { memory: PetMemory; action?: string; line?: string } | undefined {
  // Within the quiet time the event isn't even remembered, so a second chat after 10 seconds adds
  // nothing to the counts. A kind without lines never gets a time here and is remembered on every
  // call.
  const spokenAt = pet.memory.lastNotify[kind]
  if (spokenAt !== undefined && now - spokenAt < QUIET_MS) return undefined

  const memory = remember(pet.memory, kind, arg, now)
  const action = { chat: 'sad', route: 'wave', idle: 'review' }[kind]
  const rows = PET_LINES[kind]
  if (!rows) return { memory, action }

  const tier = affinityTier(pet.affinity)
  // A kind may have fewer rows than there are grades; the last row then serves the higher ones, so
  // grade index 4 with three rows takes row 2.
  let line = fill(pick(rows[Math.min(tier, rows.length - 1)] ?? [], random) ?? '', '{page}', arg || '那儿')
  if (tier >= 2 && kind === 'chat' && random() < 0.35) {
    // remember has already counted this chat, so there is at least one entry and reduce can do
    // without a start value. On equal counts the earlier entry stays.
    const [partner, count] = Object.entries(memory.chatTargets).reduce((most, one) =>
      one[1] > most[1] ? one : most,
    )
    line = `你总找「${partner}」聊天，都聊了 ${count} 次了…我会吃醋的~`
  }
  // The count comes from the new memory and so includes this login.
  if (tier >= 2 && kind === 'login' && random() < 0.3) line = countedLogins(memory.loginCount)
  return { memory: { ...memory, lastNotify: { ...memory.lastNotify, [kind]: now } }, action, line }
}

/**
 * Builds a new memory and leaves the pet's own untouched. Any kind of event restarts the idle
 * time, also one that has no branch of its own.
 */
function remember(memory: PetMemory, kind: string, arg: string, now: number): PetMemory {
  const seen = { ...memory, lastSeen: now, idleStart: now }
  if (kind === 'login') {
    const lastLoginDate = new Date(now).toISOString().slice(0, 10)
    return { ...seen, loginCount: memory.loginCount + 1, lastLoginDate }
  }
  if (kind === 'chat') {
    const partner = arg || 'agent'
    // Partners' names are free text, and one such as "constructor" would otherwise find an
    // inherited member in place of a count.
    const before = Object.hasOwn(memory.chatTargets, partner) ? (memory.chatTargets[partner] ?? 0) : 0
    const chatTargets = { ...memory.chatTargets, [partner]: before + 1 }
    return { ...seen, totalChats: memory.totalChats + 1, chatTargets }
  }
  return kind === 'route' ? { ...seen, lastRoute: arg } : seen
}

/** Whether the user has been away for so long that the pet now and then says something. */
export const isUserIdle = (idleStart: number, now: number) => now - idleStart > IDLE_MS

/** The greeting when the client opens. */
export function welcomeLine(pet: StoredPet, name: string, random: () => number): string {
  // The current login has to be counted before this runs: the first visit then reads 1, and a
  // count still at 1 on the second would greet the user as a stranger again.
  const { loginCount } = pet.memory
  const isFirstMeeting = loginCount <= 1
  const rows = PET_LINES.entrance ?? []
  // Row 0 is kept for the first meeting, so the grades begin one row later: affinity 0 takes row
  // 1, and high grades stop at the last row.
  const row = rows[isFirstMeeting ? 0 : Math.min(affinityTier(pet.affinity) + 1, rows.length - 1)] ?? []
  const line = fill(pick(row, random) ?? '', '{name}', name)
  return !isFirstMeeting && random() < 0.3 ? countedLogins(loginCount) : line
}
