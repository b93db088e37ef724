/*
 * Makes the files of roles that belong to no account, from their stored records, when a storage
 * key is asked for. The key's shape yields the role, and the key is then compared with the data
 * file, the avatar and the greeting audio in turn. Any other key gives undefined.
 */
import { roleVoiceOf } from '../../../contract/characters/plaza.ts'
import { speakLocally } from '../../engines/localVoice.ts'
import type { ObjectMaker } from '../../outside/storage.ts'
import { portraitSvg } from '../../portraits/portrait.ts'
import type { Service } from '../../service.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { speaker } from '../voice/speaker.ts'

const PORTRAIT_SIZE = 720

/** The files of the seeded roles. Each is generated on first request, so that start-up doesn't wait for them. */
export function seededObjects(service: Service): ObjectMaker {
  return async (key) => {
    const [, id = '', name] = /^agent-plaza\/([\w-]+)\/([\w.]+)$/.exec(key) ?? []
    const role = service.store.use(plazaRoles).find(id)
    // Roles with an account have files that were really uploaded, so nothing may be made up for
    // them.
    if (!role || role.account !== null) return
    const { data, listing } = role
    if (name === 'data.json') return JSON.stringify(data)
    if (key === listing.avatar) {
      // Loaded only when a portrait is drawn, which keeps the image library out of start-up.
      const { default: sharp } = await import('sharp')
      // The role's id is the seed, so the portrait is tied to the role and not to the request.
      const svg = portraitSvg({ seed: id, gender: data.gender, appearance: data.appearance }, PORTRAIT_SIZE)
      return sharp(Buffer.from(svg)).jpeg({ quality: 88, chromaSubsampling: '4:4:4' }).toBuffer()
    }
    if (key !== listing.greeting_audio) return
    const { voice } = speaker(service).findVoice({ voice_id: roleVoiceOf(listing.voice)?.id })
    return (await speakLocally(listing.greeting, voice)).bytes
  }
}
