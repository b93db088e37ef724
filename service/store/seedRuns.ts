import type { Store } from './store.ts'

/** Which first-start seeds have run in this data folder. */
export function seedRuns({ db }: Store) {
  const add = db.prepare('insert or ignore into seed (name) values (?)')
  return {
    /** True only the first time. */
    claim: (name: string) => add.run(name).changes === 1,
  }
}
