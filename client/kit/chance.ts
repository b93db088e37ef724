/** Like `Math.random`. Passed as a parameter, so that tests can make it deterministic. */
export type Chance = () => number

export const pick = <T>(items: readonly T[], chance: Chance = Math.random): T | undefined =>
  items[Math.floor(chance() * items.length)]

/** A copy in random order (Fisher–Yates). */
export function shuffle<T>(items: readonly T[], chance: Chance): T[] {
  const mixed = [...items]
  for (let last = mixed.length - 1; last > 0; last--) {
    const other = Math.floor(chance() * (last + 1))
    ;[mixed[last], mixed[other]] = [mixed[other] as T, mixed[last] as T]
  }
  return mixed
}

/** `pick` for a list that is never empty. */
export const anyOf = <T>(items: readonly T[], chance?: Chance) => pick(items, chance) as T

export const between = (low: number, high: number) => low + Math.random() * (high - low)
