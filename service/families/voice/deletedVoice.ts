import { recordOf, textOf } from '../../../contract/fields.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { voices } from '../../store/characters/voices.ts'

/** A device that hasn't heard of a voice's deletion still offers it. The character would speak as the default. */
export function refuseDeletedVoice({ store }: Service, voice: unknown) {
  const id = textOf(recordOf(voice).voice_id)
  const isMade = id.startsWith('voice_') // Others name a preset
  if (isMade && !store.use(voices).exists(id)) throw new Refusal(410, '这个音色已经删除了，请换一个')
}
