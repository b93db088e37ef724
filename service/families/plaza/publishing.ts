/*
 * Publishes a role: gathers its uploaded data and pictures, has all its texts reviewed, has the
 * greeting spoken, and saves record and files together. The slow steps run before the transaction,
 * so access is checked once at the start and again just before saving. The review's outcome
 * decides what is stored, and a refused edit can't displace an approved version. Whatever happens
 * after the first access check, the account's uploads for the role are dropped at the end.
 */
import * as v from 'valibot'
import {
  LONGEST_COLLECTION,
  LONGEST_INTRO,
  MOST_TAGS,
  type PlazaRoleData,
  type RoleVoice,
  roleFolder,
  roleVoiceOf,
} from '../../../contract/characters/plaza.ts'
import { plazaPrices } from '../../../contract/money/prices.ts'
import { ignoreModelFailure } from '../../engines/engines.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { withdrawals } from '../../store/archive/withdrawals.ts'
import { type Listing, plazaRoles, type StoredRole } from '../../store/characters/plazaRoles.ts'
import { cutTo } from '../../text.ts'
import { presets } from '../voice/presets.ts'
import { speaker } from '../voice/speaker.ts'
import { roleAccess } from './access.ts'
import { reviewRole, wordsOf } from './review.ts'
import { type RoleFile, roleFiles } from './roleFiles.ts'

export const LONGEST_GREETING = 200

/**
 * Overlong text is cut, not refused. Trimming comes first, so leading spaces use up none of the
 * length; for the name, a text of mere spaces ends up empty and fails its minimum of 1.
 */
const trimmedTo = (longest: number) =>
  v.pipe(
    v.optional(v.string(), ''),
    v.trim(),
    v.transform((text) => cutTo(text, longest)),
  )
/**
 * The id becomes a folder name in the object storage, so slashes and dots must stay out of it.
 */
export const RoleId = v.pipe(v.string(), v.regex(/^[\w-]{1,64}$/))
export const CreatorToken = trimmedTo(200)

/**
 * The price has to be one of the listed prices, and counts as 0 when absent. The voice is let
 * through in any shape here, as `roleVoiceOf` interprets it later.
 */
export const Publication = v.object({
  id: RoleId,
  creator_token: CreatorToken,
  name: v.pipe(trimmedTo(50), v.minLength(1)),
  intro: trimmedTo(LONGEST_INTRO),
  tags: v.optional(v.pipe(v.array(trimmedTo(30)), v.maxLength(MOST_TAGS)), []),
  collection: trimmedTo(LONGEST_COLLECTION),
  creator_name: trimmedTo(50),
  avatar: trimmedTo(200),
  background: trimmedTo(200),
  chat_background: trimmedTo(200),
  price: v.optional(v.picklist(plazaPrices), 0),
  greeting: trimmedTo(LONGEST_GREETING),
  voice: v.optional(v.unknown()),
})
type Publication = v.InferOutput<typeof Publication>

/** Takes a role into the catalogue, or replaces one, after a review. */
export function publishing(service: Service) {
  const { store, now } = service
  const roles = store.use(plazaRoles)
  const access = roleAccess(service)
  const files = roleFiles(service)
  const speech = speaker(service)

  /** Undefined when the voice is unknown or can't speak now. */
  async function spokenGreeting(account: number, { id, greeting }: Publication, { id: voice_id }: RoleVoice) {
    const { voice, origin } = speech.findVoice({ voice_id })
    // A preset that comes back for an id outside the presets is not the voice that was asked for,
    // so the greeting stays unspoken.
    if (origin === 'preset' && !presets.has(voice_id)) return
    // A failure of the speech model leaves no sound instead of stopping the publication; the
    // answer then reports `voice_failed`.
    const sound = await speech.speak(account, greeting, voice).catch(ignoreModelFailure)
    const ending = sound?.type.includes('wav') ? 'wav' : 'mp3'
    return sound && files.fileFor(`${roleFolder(id)}/greeting.${ending}`, sound.bytes)
  }

  async function publish(account: number, role: Publication) {
    // The token is taken out here because the remaining fields are spread into the listing.
    const { id, creator_token, ...texts } = role
    // A fresh upload wins over the stored data. An edit that changes only texts or pictures
    // therefore needs no new data file, while a first publication without one is refused.
    const uploaded = files.uploadedData(account, id) ?? access.writableRole(id, account, creator_token)?.data
    if (!uploaded) throw new Refusal(400, '角色数据还没有上传')
    const avatar = await files.picture(account, id, 'avatar.jpg', role.avatar)
    const background = await files.picture(account, id, 'background.jpg', role.background)
    const chatBackground = await files.picture(account, id, 'chatbg.jpg', role.chat_background)

    const voice = roleVoiceOf(role.voice)
    // The request's values are spread over the uploaded ones, so the data file agrees with the
    // listing. An undefined `background` disappears when the data is written as JSON.
    const data: PlazaRoleData = {
      ...uploaded,
      name: role.name,
      tags: role.tags,
      voice: voice ?? null,
      background: undefined,
      chat_background: chatBackground.key,
      greeting_audio: '',
    }
    // Covers the uploaded data as well as the form's texts, since both become public.
    const review = await reviewRole(service, account, wordsOf(role, data))
    const isRefused = review.status === 'rejected'
    // A pending role gets its audio too, so it is complete if it is approved later. For a refused
    // one no speech is made.
    const speaks = voice && role.greeting && !isRefused
    const audio = speaks ? await spokenGreeting(account, role, voice) : undefined

    // Asked again, since the role may have been published or deleted during the review
    const earlier = access.writableRole(id, account, creator_token)
    // A refused edit leaves the public version as it is
    if (!isRefused || earlier?.review.status !== 'approved') {
      // A refused role without an approved version is saved as well, together with its review.
      const listing: Listing = {
        ...texts,
        avatar: avatar.key,
        background: background.key,
        chat_background: chatBackground.key,
        greeting_audio: audio?.key ?? '',
        voice: voice ?? '',
        attach_voice: voice ? { id: voice.id, name: voice.name } : null,
      }
      const dataFile: RoleFile = {
        key: `${roleFolder(id)}/data.json`,
        bytes: Buffer.from(JSON.stringify(data)),
      }
      // The files are written last within the transaction, so that a failing write also undoes the
      // change to the record.
      store.transaction(() => {
        store.use(withdrawals).forget(account, id)
        roles.save({
          publicId: id,
          account,
          author: String(account),
          listing,
          data,
          review,
          createdAt: now(),
        })
        files.publish(id, [avatar, background, chatBackground, dataFile, ...(audio ? [audio] : [])])
      })
    }
    if (isRefused)
      return { success: false, review_status: review.status, error: `审核未通过：${review.reason}` }
    // The cast holds because every review other than a refusal has passed through the save above.
    return {
      success: true,
      review_status: review.status,
      creator_token: access.tokenOf(roles.find(id) as StoredRole),
      voice_failed: Boolean(speaks && !audio),
    }
  }

  // The first check stands outside the `finally`, so a caller without access leaves the uploads
  // alone. Once `publish` has begun, success and failure both drop them, and a client that tries
  // again has to upload again.
  return (account: number, role: Publication) => {
    access.writableRole(role.id, account, role.creator_token)
    return publish(account, role).finally(() => files.dropUploads(account, role.id))
  }
}
