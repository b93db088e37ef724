import { bulkWork } from '../../bulkWork.ts'
import type { Service } from '../../service.ts'
import { type CharacterErasure, erasure } from '../../store/archive/erasure.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { conversations } from './conversations.ts'

/** Clears a character's chat, or deletes the character. A reply that is still being written is refunded. */
export function eraseCharacter(service: Service, character: StoredCharacter, kind: CharacterErasure) {
  const { store } = service
  const erase = store.use(erasure)
  return store.use(bulkWork).run(character.account, async () => {
    conversations(service).withdraw(character)
    await erase.thinOut(kind, character.id)
    store.transaction(() => {
      conversations(service).withdraw(character) // A messenger may have begun another meanwhile
      erase.finish(kind, character.id)
    })
  })
}
