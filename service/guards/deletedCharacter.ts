import type { Service } from '../service.ts'
import { endedCharacters } from '../store/archive/endedCharacters.ts'
import { characters } from '../store/characters/characters.ts'
import { Refusal } from './refusal.ts'

/**
 * A device that hasn't heard of a deletion still shows the character. One that only the device knows is no deleted one:
 * it isn't stored, and may be used all the same.
 */
export function refuseDeleted({ store }: Service, account: number, key: string) {
  if (!store.use(characters).findCharacter(account, key) && store.use(endedCharacters).find(account, key))
    throw new Refusal(404, '这个角色已经删除了')
}
