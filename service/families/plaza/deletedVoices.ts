import { objectStorage } from '../../outside/storage.ts'
import type { Service } from '../../service.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'

/** Whoever deletes a voice is told that its audio goes too, and that includes what public roles say in it. */
export function silenceRoles(service: Service, voiceId: string) {
  const { published } = objectStorage(service)
  for (const audio of service.store.use(plazaRoles).dropVoice(voiceId)) published.remove(audio)
}
