import { randomBytes } from 'node:crypto'
import type { Store } from './store.ts'

/** Random keys of this service, each made when it is first needed. */
export function secrets(store: Store) {
  const add = store.db.prepare('insert into secret values (?, ?) on conflict do nothing')
  const find = store.db.prepare('select value from secret where name = ?')
  return {
    find: (name: string) => (find.get(name) as { value: string } | undefined)?.value,
    /** For a secret that the caller made; one that is there already stays. */
    add: (name: string, value: string) => void add.run(name, value),
    of(name: string) {
      add.run(name, randomBytes(32).toString('hex'))
      return (find.get(name) as { value: string }).value
    },
  }
}
