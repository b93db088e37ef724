/** A replacement for `Math.random` that gives the same numbers for the same seed. */
export function seededChance(seed: number) {
  let state = seed
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}
