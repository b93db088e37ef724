import type { Sound } from '../../engines/engines.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { files } from '../../store/files.ts'
import type { Store } from '../../store/store.ts'
import { fileAddress } from '../files.ts'

const PURPOSE = 'voice-message'

/** The recordings of voice messages. They go with their message, their conversation or their character. */
export function voiceMessages(store: Store) {
  const stored = store.use(files)

  /** The character's recording at an address; undefined for any other address. */
  function find({ account, id }: StoredCharacter, address = '') {
    const file = stored.find(account, /^\/api\/files\/([\w-]+)/.exec(address)?.[1] ?? '')
    return file?.purpose === PURPOSE && file.character === id ? file : undefined
  }

  return {
    find,
    /** Gives the address of the recording. */
    add: (
      { account, id }: StoredCharacter,
      { bytes, type, ending }: Sound & { ending: string },
      now: number,
    ) => fileAddress(stored.add(account, { purpose: PURPOSE, type, bytes, character: id }, now), ending),
    remove(character: StoredCharacter, address: string | undefined) {
      const file = find(character, address)
      if (file) stored.remove(file.account, file.id)
    },
  }
}
