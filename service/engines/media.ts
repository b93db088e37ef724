import { fieldsOf } from '../../contract/fields.ts'
import { pictureKind } from '../guards/pictures.ts'
import { bytesOf, jsonOf, type ModelCall } from './call.ts'
import { ModelFailure } from './failure.ts'

export interface Sound {
  bytes: Uint8Array
  /** Its media type, such as "audio/wav". */
  type: string
}

export interface Drawing {
  prompt: string
  /** Such as "1024x1024"; the model's own when missing. */
  size?: string
}

export interface Speech {
  text: string
  /** The endpoint's name for a voice; the setting `SPEECH_VOICE` when missing or refused. */
  voice?: string
  /** How to speak, in words. */
  style?: string
  /** 1 is the normal pace. */
  speed?: number
}

export const dataAddressOf = (picture: Uint8Array) =>
  `data:${pictureKind(picture)?.type ?? 'image/png'};base64,${Buffer.from(picture).toString('base64')}`

/** Pictures come as base64, or as an address from which they are fetched without the key. */
async function pictureIn(reply: unknown, signal: AbortSignal): Promise<Uint8Array | undefined> {
  const data = fieldsOf(reply)?.data
  const { b64_json, url } = fieldsOf(Array.isArray(data) ? data[0] : undefined) ?? {}
  if (typeof b64_json === 'string' && b64_json) return Buffer.from(b64_json, 'base64')
  if (typeof url !== 'string' || !/^https?:\/\//i.test(url)) return
  const response = await fetch(url, { signal })
  return response.ok ? bytesOf(response) : undefined
}

export async function drawPicture(call: ModelCall, { prompt, size }: Drawing): Promise<Uint8Array> {
  const body = { model: call.endpoint.model_id, prompt, n: 1 }
  // Each model knows its own few sizes
  const response = await call.post('images/generations', { ...body, size }, size ? body : undefined)
  const bytes = await pictureIn(await jsonOf(response), call.signal)
  if (!bytes || !pictureKind(bytes)) throw new ModelFailure('图片模型没有给出图片，请重试')
  return bytes
}

export async function synthesize(call: ModelCall, speech: Speech, defaultVoice: string): Promise<Sound> {
  const { text, voice, style, speed } = speech
  const plain = { model: call.endpoint.model_id, input: text, voice: defaultVoice, response_format: 'mp3' }
  const wanted = { ...plain, voice: voice || defaultVoice, instructions: style || undefined, speed }
  const response = await call.post('audio/speech', wanted, voice || style || speed ? plain : undefined)
  const type = response.headers.get('content-type')?.split(';')[0] ?? ''
  const bytes = await bytesOf(response)
  if (bytes.length === 0 || /json|^text\//.test(type)) throw new ModelFailure('语音模型没有给出声音，请重试')
  return { bytes, type: type.startsWith('audio/') ? type : 'audio/mpeg' }
}

/** Endpoints tell the format of a recording by the ending of its name. */
const endings: Record<string, string> = {
  mpeg: 'mp3',
  mp3: 'mp3',
  mp4: 'm4a',
  m4a: 'm4a',
  webm: 'webm',
  ogg: 'ogg',
  flac: 'flac',
}

/** The words of a recording; empty when nothing was said. */
export async function recognize(call: ModelCall, { bytes, type }: Sound): Promise<string> {
  const ending = endings[/\/(?:x-)?(\w+)/.exec(type)?.[1] ?? ''] ?? 'wav'
  const form = new FormData()
  form.set('model', call.endpoint.model_id)
  form.set('file', new Blob([new Uint8Array(bytes)], { type }), `speech.${ending}`)
  const text = fieldsOf(await jsonOf(await call.post('audio/transcriptions', form)))?.text
  if (typeof text !== 'string') throw new ModelFailure('语音识别没有给出结果，请重试')
  return text.trim()
}
