// Which role is featured today, and at which one the single view starts.
import { type PlazaRole, plazaTagList } from '../../../contract/characters/plaza.ts'
import { DAY_MS, dayStart, HOUR_MS } from '../../kit/time.ts'
import { plazaAuthorKey } from '../data/authors.ts'
import { publishedAt } from '../data/roles.ts'
import type { PlazaBrowseRecord } from '../data/usePlazaRecords.ts'

export interface Taste {
  history: Pick<PlazaBrowseRecord, 'id' | 'tags' | 'time'>[]
  favourites: Pick<PlazaBrowseRecord, 'id' | 'tags'>[]
  agents: { id: string; tags?: unknown }[]
}

/** 32-bit FNV-1a over the first UTF-16 unit of each character. */
export function plazaHash(text: string): number {
  let hash = 2166136261
  for (const character of text) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  // `Math.imul` gives a signed result, and callers use the remainder as an index or a fraction,
  // which mustn't be negative.
  return Math.abs(hash)
}

export const plazaDayNumber = (now: number) => Math.floor(dayStart(now) / DAY_MS)

type Weighted = readonly [entry: { tags?: unknown }, weight: number]

/**
 * A tag's weight is the sum over the entries that carry it, so a favourite that is also in the
 * history counts twice.
 */
function tagWeights(entries: Weighted[]) {
  const weights = new Map<string, number>()
  for (const [entry, weight] of entries) {
    for (const tag of plazaTagList(entry)) weights.set(tag, (weights.get(tag) ?? 0) + weight)
  }
  return weights
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
/**
 * The cap keeps one much-seen tag from deciding alone: weights of 5 and 1 give a role with both
 * tags 3.2, not 6.
 */
const tagScore = (role: PlazaRole, weights: Map<string, number>) =>
  sum(role.tags.map((tag) => Math.min(2.2, weights.get(tag) ?? 0)))
/**
 * The logarithm flattens large counts: 98 downloads give 2 and 998 give 3, while none still gives
 * about 0.3.
 */
const popularity = (role: PlazaRole) => Math.log10(2 + role.download_count)

export function pickTodayRole(
  candidates: PlazaRole[],
  { history, favourites, agents }: Taste,
  now = Date.now(),
) {
  // A visit loses weight with age, from 1 now to about 0.37 after 72 hours; a time in the future
  // counts as now.
  const entries: Weighted[] = [
    ...history.map((entry) => [entry, Math.exp(-Math.max(0, now - entry.time) / HOUR_MS / 72)] as const),
    ...favourites.map((entry) => [entry, 1.35] as const),
    ...agents.map((agent) => [agent, 0.9] as const),
  ]
  const weights = tagWeights(entries)
  // None of these entries names an author, so all their weight goes to the anonymous one
  const anonymousWeight = sum(entries.map(([, weight]) => weight))
  const daysOld = (role: PlazaRole) => Math.max(0, now - publishedAt(role)) / DAY_MS

  // Newness fades in a straight line, so a role 7 days old gets half of the 0.45. An unreadable
  // date makes `daysOld` NaN, which fails the comparison and adds nothing. The hash gives each
  // role a fixed share below 0.16, so equal roles don't change places between calls.
  const scoreOf = (role: PlazaRole) =>
    popularity(role) * 0.55 +
    tagScore(role, weights) * 1.05 +
    (plazaAuthorKey(role) === 'anon' ? Math.min(1.2, anonymousWeight) * 0.55 : 0) +
    (daysOld(role) < 14 ? (1 - daysOld(role) / 14) * 0.45 : 0) +
    (agents.some(({ id }) => id === role.id) ? 0.16 : 0) +
    ((plazaHash(role.id || role.name) % 1000) / 1000) * 0.16

  const ranked = candidates
    .map((role) => ({ role, score: scoreOf(role) }))
    .sort((one, other) => other.score - one.score)
    .map(({ role }) => role)

  const day = plazaDayNumber(now)
  // While the number of candidates stays the same, this comes every fourth day. The pick is among
  // places 4 to 8, and the hash of the day number holds it steady for that day; more than three
  // candidates guarantee at least one to choose from.
  if (ranked.length > 3 && (day + ranked.length) % 4 === 0) {
    const lesserKnown = ranked.slice(3, 8)
    return { role: lesserKnown[plazaHash(`explore-${day}`) % lesserKnown.length], reason: '换点新面孔' }
  }

  const [role] = ranked
  if (!role) return { role, reason: '' }
  // The reason names a tag only if it is the heaviest of all and the chosen role has it.
  const [topTag, topWeight] = [...weights].sort((one, other) => other[1] - one[1])[0] ?? ['', 0]
  if (topWeight > 0 && role.tags.includes(topTag)) return { role, reason: `因为你最近在看「${topTag}」` }
  if (role.download_count >= 200) return { role, reason: '广场里最近被聊得最多' }
  return { role, reason: daysOld(role) < 7 ? '刚上新的角色' : '给你留的一位' }
}

export function pickStartIndex(
  candidates: PlazaRole[],
  { history, favourites }: Taste,
  random = Math.random,
): number {
  // Here the place in the history counts instead of the age: 1.4, 0.7, 0.47 and so on for the
  // first twelve.
  const weights = tagWeights([
    ...history.slice(0, 12).map((entry, place) => [entry, 1.4 / (place + 1)] as const),
    ...favourites.map((entry) => [entry, 0.55] as const),
  ])
  const signals = candidates.map((role) => {
    const place = history.findIndex(({ id }) => id === role.id)
    const isFavourite = favourites.some(({ id }) => id === role.id)
    return (isFavourite ? 2.4 : 0) + (place < 0 ? 0 : 2 / (place + 1)) + tagScore(role, weights) * 0.9
  })
  // With no link to the user's taste, any of the first eight may start. An empty list gives 0.
  if (!signals.some((signal) => signal > 0)) return Math.floor(random() * Math.min(8, candidates.length))
  const scores = candidates.map(
    (role, index) => random() * 0.08 + (signals[index] ?? 0) + popularity(role) * 0.15,
  )
  // The random part is at most 0.08, so it decides only between nearly equal roles.
  return scores.indexOf(Math.max(...scores))
}
