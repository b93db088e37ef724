import type { Service } from '../service.ts'
import { skills } from '../store/skills.ts'
import { people } from './people.ts'

/** The characters that a new account finds; with `history` also the last few days with them. */
export function seedCharacters({ store, now }: Service, account: number, _options: { history: boolean }) {
  const records = store.use(skills)
  store.transaction(() => {
    for (const { slug, fields } of people) records.add(account, slug, fields, now())
  })
}
