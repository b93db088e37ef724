import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { forgottenMemories, pairsIn, sharedBy } from '../../store/chats/forgottenMemories.ts'
import type { StoredMessage } from '../../store/chats/messages.ts'

interface ToldMemory {
  content: string
  /** The message that told it, so that it goes when the message is taken back. */
  at: number
}

/**
 * The memories that a model has found in a conversation, each with the user's message that tells most of it. What the
 * user has deleted returns only if the user says it again.
 */
export function toldMemories(
  { store }: Service,
  { account }: StoredCharacter,
  found: string[],
  said: StoredMessage[],
): ToldMemory[] {
  const forgottenAt = store.use(forgottenMemories).reader(account)
  const messages = said
    .filter(({ role }) => role === 'user')
    .map(({ at, content }) => ({ at, content, pairs: pairsIn(content) }))
    .reverse()
  return found.flatMap((content) => {
    const pairs = pairsIn(content)
    const best = Math.max(...messages.map((message) => sharedBy(pairs, message.pairs)))
    const source = messages.find((message) => sharedBy(pairs, message.pairs) === best)
    if (!source) return []
    const gone = forgottenAt(content)
    // A word of it in passing doesn't tell it again
    const isSaidAgain = gone === undefined || (source.at > gone * 1000 && best >= pairs.size / 2)
    return isSaidAgain ? { content, at: source.at } : []
  })
}
