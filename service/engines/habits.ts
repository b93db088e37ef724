import type { Endpoint } from '../settings.ts'
import type { Store } from '../store/store.ts'

/** What a model's answers have taught about it. A restart forgets it, and learns it again from the next answer. */
export interface Habits {
  /** The request's optional members that its endpoint refuses. */
  refused: Set<string>
  /** It ends its reasoning with a tag that it never opened. Undefined until one answer has been read to its end. */
  thinksUntagged?: boolean
}

const learnt = (_store: Store) => new Map<string, Habits>()

export function habitsOf(store: Store, { base_url, model_id }: Endpoint): Habits {
  const known = store.use(learnt)
  const key = JSON.stringify([base_url, model_id])
  const habits = known.get(key) ?? { refused: new Set() }
  known.set(key, habits)
  return habits
}
