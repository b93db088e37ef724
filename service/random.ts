/** A random sequence seeded by a text, so that the same input always gives the same outcome. */
export function seededRandom(seed: string): () => number {
  let state = 2166136261
  for (const char of seed) state = Math.imul(state ^ (char.codePointAt(0) ?? 0), 16777619)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** Undefined for an empty list. */
export const pickIfAny = <T>(from: readonly T[], random: () => number): T | undefined =>
  from[Math.floor(random() * from.length)]

export function pick<T>(from: readonly T[], random: () => number): T {
  const chosen = pickIfAny(from, random)
  if (chosen === undefined) throw new Error('Nothing to pick from')
  return chosen
}
