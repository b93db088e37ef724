// The requests of one publish, in their order: pictures, greeting, data file, then the role itself.
import type { Agent } from '../../../contract/characters/agent.ts'
import {
  LONGEST_COLLECTION,
  type PlazaRoleData,
  type RoleFileName,
  roleFileTypes,
  roleFolder,
} from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { mediaStorageBase } from '../../shell/config.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { fetchBytes, generateGreeting } from '../data/plazaClient.ts'
import { type PlazaPublishForm, tagsOfForm, voiceOfForm } from './publishForm.ts'

const UPLOAD_LIMIT_MS = 120_000

interface Publication {
  id: string
  /** Only while editing; may be empty. */
  creatorToken?: string
  creatorName: string
  price: number
  character: Agent
  form: PlazaPublishForm
}

/**
 * Sends one file to its signed address. Any failure comes out as an error whose text begins with
 * the file's label or carries the service's reason, with the original kept as `cause`.
 */
async function uploadWithTimeout(address: string, body: Blob | string, type: string, label: string) {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), UPLOAD_LIMIT_MS)
  try {
    const request = { method: 'PUT', headers: { 'Content-Type': type }, body, signal: limit.signal }
    const response = await fetch(address.trim(), request)
    // `fetch` resolves for HTTP errors too, so a 403 has to be thrown here; the catch below then
    // words it.
    if (!response.ok) throw new Error(`${label}上传失败（HTTP ${response.status}）`)
    return response
  } catch (failure) {
    // Nothing but the timer aborts this signal, so an aborted signal means the time ran out.
    const message = limit.signal.aborted
      ? `${label}上传超时，请检查网络后重试`
      : failureText(failure, `${label}上传失败`)
    throw new Error(message, { cause: failure })
  } finally {
    // Without this the timer would stay pending for up to two minutes after the upload ended.
    clearTimeout(timer)
  }
}

/**
 * Turns an address in the media storage back into its key: the base followed by `/x/a.jpg` gives
 * `x/a.jpg`. An address elsewhere gives an empty string.
 */
const storageKeyOf = (address: string) =>
  address.startsWith(`${mediaStorageBase}/`) ? address.slice(mediaStorageBase.length + 1) : ''

/** Answers the service's reply, and rejects when a step before it failed or no reply came. */
export async function sendRole(publication: Publication, onReview: () => void) {
  const { id, creatorToken, character, form } = publication
  // Undefined marks a new role and leaves the field out; an edit sends the field even when the
  // token is empty.
  const proof = creatorToken === undefined ? {} : { creator_token: creatorToken }

  async function upload(filename: RoleFileName, label: string, body: Blob | string): Promise<string> {
    const content_type = roleFileTypes[filename]
    // The type given for signing is the one the PUT then carries, as both come from
    // `roleFileTypes`.
    const signed = recordOf(await apiClient.plazaGetUploadUrl({ id, filename, content_type, ...proof }))
    if (signed.status !== 'ok') throw new Error(textOf(signed.error) || `${label}上传失败`)
    await uploadWithTimeout(textOf(signed.upload_url), body, content_type, label)
    return textOf(signed.object_key)
  }

  /** A picture that the user picked must arrive; one from the web may be left out. */
  async function pictureKey(source: string, filename: RoleFileName, label: string): Promise<string> {
    // Reading the bytes belongs to `send`, so the catch below also covers a web picture that can't
    // be fetched.
    const send = async () => upload(filename, label, await fetchBytes(source))
    if (source.startsWith('data:')) return send()
    // A picture already in storage keeps its key and isn't sent again. Other web addresses are
    // copied, and a failure leaves the key empty, as does a source of any other kind.
    return storageKeyOf(source) || (source.startsWith('http') ? send().catch(() => '') : '')
  }

  const avatar = await pictureKey(character.avatarImage ?? '', 'avatar.jpg', '头像')
  const background = await pictureKey(form.background, 'background.jpg', '背景图')
  // An edit keeps a stored chat background by its key; a new role takes one only from a data URL.
  const keptChatBackground = creatorToken === undefined ? '' : storageKeyOf(form.chatBackground)
  const chat_background = form.chatBackground.startsWith('data:')
    ? await pictureKey(form.chatBackground, 'chatbg.jpg', '聊天背景')
    : keptChatBackground

  const name = form.name.trim()
  const tags = tagsOfForm(form)
  const { intro } = form
  const voice = voiceOfForm(form)
  const greeting = await generateGreeting(name, intro, form.setting || form.appearance)

  // `??` keeps a talkativeness of 0, where `||` would turn it into 0.5. An empty gender, by
  // contrast, becomes `other`.
  const data: PlazaRoleData = {
    name,
    gender: character.gender || 'other',
    identity: character.identity ?? '',
    age: character.age ?? '',
    tags,
    appearance: form.appearance,
    backstory: form.backstory,
    setting: form.setting,
    talkativeness: character.talkativeness ?? 0.5,
    image_sharing: character.image_sharing || 'passive',
    chat_background,
    voice: voice ?? null,
    greeting_audio: '',
  }
  // Awaited before the role is posted: if the data file fails, no role is announced without it.
  await upload('data.json', '角色数据', JSON.stringify(data))

  // Called right before the post, since from here on a lost connection no longer proves that
  // nothing was published.
  onReview()
  const role = {
    id,
    name,
    tags,
    collection: form.collection.trim().slice(0, LONGEST_COLLECTION),
    attach_voice: voice ? { id: voice.id, name: voice.name } : null,
    intro,
    creator_name: publication.creatorName,
    avatar,
    background,
    chat_background,
    oss_path: roleFolder(id),
    price: publication.price,
    greeting,
    greeting_audio: '',
    voice: voice ?? '',
    ...proof,
  }
  // The role goes back with the reply because its name and collection were trimmed here, and the
  // caller records them in that form.
  return { role, reply: recordOf(await apiClient.plazaUpload(role)) }
}
