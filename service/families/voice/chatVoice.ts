import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { CALL_TURN_PREFIX, type VoiceStreamEvent } from '../../../contract/chat/speech.ts'
import { textOf } from '../../../contract/fields.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { sendDataLines } from '../../dataLines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal, refusalBody } from '../../guards/refusal.ts'
import { requestId } from '../../guards/repeats.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { extrasOf, messages } from '../../store/chats/messages.ts'
import { spokenPieces } from '../../writer/bubbles.ts'
import { interventionFor } from '../../writer/safety.ts'
import { conversations } from '../chat/conversations.ts'
import { chatBans } from '../safety/chatBans.ts'
import { speaker } from './speaker.ts'
import { optionalText, speechFields, uploadedSound } from './speechForms.ts'
import { speechMeter } from './speechMeter.ts'
import { voiceMessages } from './voiceMessages.ts'

const Speech = v.object({
  ...speechFields,
  charge: v.optional(v.boolean()),
  kind: optionalText(20),
  voice_session: optionalText(100),
})
const Recording = v.object({ audio_b64: v.string() })
const Mark = v.object({
  ts: v.union([v.string(), v.number()]),
  audio: textUpTo(2000),
  duration: v.optional(v.pipe(v.number(), v.minValue(0)), 0),
  asr: optionalText(LONGEST_MESSAGE),
})
const CallTurn = v.object({
  message: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(LONGEST_MESSAGE)),
  client_msg_id: optionalText(100),
})

/** The spoken side of a conversation: speech, stored voice messages and the turns of a call. */
export function chatVoice(service: Service) {
  const { store, now } = service
  const history = store.use(messages)
  const recordings = store.use(voiceMessages)
  const conversation = conversations(service)
  const speech = speaker(service)
  const meter = speechMeter(now)
  const bans = chatBans(service)
  const pay = paidWork(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  const findCharacter = (c: Context) =>
    store.use(characters).findCharacter(c.get('account'), c.req.param('slug') ?? '')

  function characterOf(c: Context) {
    const character = findCharacter(c)
    if (!character) throw new Refusal(404, '没有这个角色')
    return character
  }

  routes.post('/:slug/tts', loggedIn, async (c) => {
    const account = c.get('account')
    const { text, charge, kind, voice_session, ...named } = await checkedBody(c, Speech)
    // Groups ask under their own id for a speaker who was deleted, so there may be no character
    const character = findCharacter(c)
    const own = { ...character?.voice, style: textOf(character?.agent?.tts_style) }
    const speak = () => speech.respond(account, text, named.source ? named : own)

    const isCall = voice_session !== undefined
    if (kind === 'safety' || !(isCall || charge)) return speak()
    // A chat that was open before another device switched reading aloud off goes on asking
    if (!isCall && character?.autoRead === false) throw new Refusal(409, '自动朗读已经关闭')
    const booking = isCall
      ? meter.callTurn(`${account}/${voice_session}`, text.length)
      : meter.reading(`${account}/${c.req.param('slug')}`, text.length)
    let response: Response | undefined
    try {
      response = await pay.json(
        c,
        {
          price: booking.price,
          category: isCall ? 'voice_call' : 'tts',
          note: isCall ? '语音通话' : '语音朗读',
          role: character?.name,
          whenShort: (short) =>
            c.json({ ...short, ...refusalBody(`积分不足，无法语音${isCall ? '对话' : '朗读'}`) }, 402),
        },
        speak,
      )
      return response
    } finally {
      if (!response?.ok) booking.undo()
    }
  })

  routes.post('/:slug/voice/save', loggedIn, async (c) => {
    const sound = uploadedSound((await checkedBody(c, Recording, { large: true })).audio_b64)
    return pay.once(c, () => {
      const url = recordings.add(characterOf(c), sound, now())
      return { ok: true, url, file: url }
    })
  })

  routes.post('/:slug/voice/mark', loggedIn, async (c) => {
    const { ts, audio, duration, asr } = await checkedBody(c, Mark)
    const character = characterOf(c)
    if (!recordings.find(character, audio)) throw new Refusal(404, '没有这段语音')
    const at = history.placeOf(character.id, ts)
    const message = at === undefined ? undefined : history.find(character.id, at)
    // A private chat keeps its own history, so it may name a message that the service never had
    if (!message) {
      // A reading that no message names is never played again, and nothing would delete it with its message
      if (duration === 0) recordings.remove(character, audio)
      return c.json({ ok: false, error: '这条消息不在记录里了' })
    }
    const extras = extrasOf(message)
    // Audio without a length is only the beginning of the text, so the message stays a written one
    const spoken = duration > 0 ? { type: 'voice' as const, duration, asr } : {}
    store.transaction(() => {
      if (extras.audio !== audio) recordings.remove(character, extras.audio)
      history.rewrite(character.id, message.at, message.content, { ...extras, ...spoken, audio })
    })
    return c.json({ ok: true })
  })

  /** Whatever is refused here, the client sends again as an ordinary message, whose answer tells the user why. */
  routes.post('/:slug/stream_voice', loggedIn, async (c) => {
    const { message: text, client_msg_id } = await checkedBody(c, CallTurn)
    const character = characterOf(c)
    // A stream has no event for a safety intervention
    if (interventionFor(text) || bans.banFor(character.account, text)) {
      throw new Refusal(409, '这句话需要作为普通消息发送')
    }
    const id = client_msg_id || `${CALL_TURN_PREFIX}${requestId(c)}`
    const accepted = conversation.accept(character, { id, text, search: false, extras: {} })
    if (!accepted.done) {
      return c.json({ ...refusalBody(TOO_FEW_CREDITS), need: accepted.need, credits: accepted.credits }, 403)
    }
    return sendDataLines<VoiceStreamEvent>(c, async (send) => {
      const spokenOf = spokenPieces()
      let isStreamed = false
      const { reply } = await conversation.answer(character.id, id, {
        onPiece(piece) {
          isStreamed = true
          const content = spokenOf(piece)
          if (content) send({ type: 'content', content })
        },
      })
      if (!isStreamed && reply) send({ type: 'content', content: reply }) // A repeated turn gets the stored reply
      send({ type: 'done' })
    })
  })

  return routes
}
