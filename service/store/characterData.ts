import { bonds } from './bonds.ts'
import { characterPictures } from './characterPictures.ts'
import { lives } from './lives.ts'
import type { Store } from './store.ts'

/** What a character has beside its record, skills and agents alike: its life, how close it feels, its pictures. */
export function characterData(store: Store) {
  return {
    /** A life that stayed would go on costing credits. */
    remove(account: number, character: string) {
      store.use(lives).remove(account, character)
      store.use(bonds).forget(account, character)
      store.use(characterPictures).removeAll(account, character)
    },
  }
}
