/*
 * Lists and erases what a character remembers of its user. The memory has two sources, the
 * character's written memory and the facts stored one by one, and each operation has to deal with
 * both. The erasing methods run in a transaction, so that no half-forgotten state remains.
 */
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { forgottenMemories } from '../../store/chats/forgottenMemories.ts'
import { entriesOfMemory } from '../../store/chats/memoryBooks.ts'
import { unreadTurns } from '../../store/chats/unreadTurns.ts'
import { factsIn } from '../../writer/facts.ts'
import { factWords } from '../../writer/factWords.ts'
import { memoryKeeper } from '../skills/memoryKeeper.ts'

/** What an agent remembers of the user. It has one memory for its private chat and all its groups. */
export function agentMemory(service: Service) {
  const { store, now } = service
  const known = store.use(facts)
  const keeper = memoryKeeper(service)

  function list(character: StoredCharacter): string[] {
    const noted = entriesOfMemory(character.memory)
    const told = known.of(character.id).map(({ kind, value }) => factWords[kind](value))
    // Written entries come first, then the facts in reverse of the store's order. The set keeps
    // the first of two equal texts, so something known from both sources is listed once.
    return [...new Set([...noted, ...told.reverse()])]
  }

  return {
    list,
    clear: (character: StoredCharacter) =>
      store.transaction(() => {
        // Has to run before the facts are cleared, since `list` reads them from the store. The
        // words are kept as forgotten ones under the account, not the character.
        for (const words of list(character)) store.use(forgottenMemories).add(character.account, words, now())
        store.use(characters).change(character.id, { memory: '' })
        known.clear(character.id)
        store.use(unreadTurns).drop(character.id)
      }),
    /** Forgets one exchange. */
    remove: (character: StoredCharacter, text: string, answer: string) =>
      store.transaction(() => {
        // The facts are derived again from the message's text, so the caller has to pass the same
        // words that the facts were learned from.
        for (const fact of factsIn(text, now())) known.remove(character.id, fact)
        keeper.forget(character, text, answer)
      }),
  }
}
