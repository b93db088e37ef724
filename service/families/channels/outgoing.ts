import { LONGEST_READING } from '../../../contract/chat/speech.ts'
import { textOf } from '../../../contract/fields.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import { ignoreModelFailure } from '../../engines/engines.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { OutgoingMessage } from '../../outside/messenger/messenger.ts'
import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { type Channel, channels, type NewChannelEvent } from '../../store/chats/channels.ts'
import { localDay } from '../../store/localTime.ts'
import { logFailure } from '../../wrongSetting.ts'
import { isNight } from '../proactive/times.ts'
import { speaker } from '../voice/speaker.ts'
import { bindings, speaks } from './bindings.ts'
import { segmentsOf } from './segments.ts'

/** All that goes out through a channel. */
export function outgoing(service: Service) {
  const { store, now } = service
  const records = store.use(channels)
  const bound = bindings(service)

  /** The channel as it is now; undefined when it was unbound meanwhile, or its login has lapsed. */
  function current({ address }: Channel) {
    const channel = address === null ? undefined : records.boundAt(address)
    return channel?.is_lapsed ? undefined : channel
  }

  function note(channel: Channel, event: NewChannelEvent) {
    if (current(channel)) records.note(channel.id, event, now())
  }

  function noteUnanswered(channel: Channel, reason: string, error = '') {
    note(channel, { kind: 'out', ok: false, reason, who: channel.peer })
    if (error && current(channel)) records.change(channel.id, { last_error: error })
  }

  async function send(channel: Channel, messages: OutgoingMessage[]) {
    const address = current(channel)?.address
    if (!address) return false
    try {
      for (const message of messages) await bound.messenger.send(address, message)
      return true
    } catch (failure) {
      logFailure('A message could not be sent to the messenger', failure)
      noteUnanswered(channel, 'api', '消息没有发出去')
      return false
    }
  }

  async function deliver(channel: Channel, messages: OutgoingMessage[]) {
    if (!(await send(channel, messages)) || !current(channel)) return
    records.countSent(channel.id)
    records.change(channel.id, { exchanged_at: now(), last_error: '' })
    note(channel, { kind: 'out', ok: true, who: channel.peer })
  }

  const written = (channel: Channel, role: StoredCharacter, text: string): OutgoingMessage[] =>
    segmentsOf(text, channel.kind, bound.splits(channel, role)).map((segment) => ({ text: segment }))

  /** Paid like a reading in the app. Undefined when the credits are short or the speech fails. */
  async function spoken(channel: Channel, role: StoredCharacter, reply: string) {
    const [text = ''] = segmentsOf(reply, channel.kind, false)
    const words = text.replace(/\[[^[\]]*\]/g, '').trim()
    if (!words || words.length > LONGEST_READING) return
    const speech = speaker(service)
    const { voice } = speech.findVoice({ ...role.voice })
    const paid = await paidWork(service)
      .inBackground(
        role.account,
        { price: voicePrices.reading, category: 'tts', note: '语音朗读', role: role.name },
        () => speech.speak(role.account, words, voice, textOf(role.agent?.tts_style)),
      )
      .catch(ignoreModelFailure)
    return paid && [{ text, sound: paid.result }]
  }

  /** QQ lets a bot write unasked only seldom, and only to somebody who has written to it. */
  const takesProactive = ({ kind, is_paused, received, forwarded_at }: Channel) =>
    !is_paused &&
    !isNight(now()) &&
    (kind === 'wechat' || (received > 0 && localDay(forwarded_at) !== localDay(now())))

  return {
    noteUnanswered,

    /** The service's own words, which don't count as a reply. False when they didn't go out. */
    tell: (channel: Channel, text: string) => send(channel, [{ text }]),

    async reply(asked: Channel, role: StoredCharacter, text: string) {
      const channel = current(asked)
      if (!channel) return
      const voice = speaks(channel, role) ? await spoken(channel, role, text) : undefined
      await deliver(channel, voice ?? written(channel, role, text))
    },

    /** Copies a proactive message to the channels on which this character answers. */
    async forward(role: StoredCharacter, text: string) {
      for (const channel of records.boundTo(role.id).filter(takesProactive)) {
        records.change(channel.id, { forwarded_at: now() })
        await deliver(channel, written(channel, role, text))
      }
    },
  }
}
