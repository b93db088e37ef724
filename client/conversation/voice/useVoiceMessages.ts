/*
 * Keeps track of the voice message that is playing and shares its address through
 * chat.playingAudio. How a playback ends decides what follows: the next message of the chain, an
 * error toast, or a new synthesis of the lost sound, which is then played. Apart from that, a
 * change of chat.loads starts a pass that gives flagged replies a voice.
 */
import { watch } from 'vue'
import { safeAddress } from '../../kit/addresses.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { type Playback, playSound } from '../../media/voice/playback.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { ChatEntry } from '../entries.ts'
import type { ChatState } from '../useChatState.ts'
import { isVoiceMessage, makeVoiceReply, storeSpeech } from './voiceReply.ts'

const CHAIN_PAUSE_MS = 350
const MOST_PER_LOAD = 5

const isWrittenByUser = ({ role, content, images }: ChatEntry) =>
  role === 'user' && Boolean(content || images?.length)

/** The voice message that plays by itself after this one: the chain ends where the user has said something. */
function nextInChain(messages: ChatEntry[], played: ChatEntry) {
  // A message that has left the list gives -1, and the check on `place` then ends the chain;
  // without it the search would begin at the first message.
  const place = messages.indexOf(played)
  const next = messages.find((one, at) => at > place && (isWrittenByUser(one) || isVoiceMessage(one)))
  return place >= 0 && next && !isWrittenByUser(next) ? next : undefined
}

/** Stored voice messages: plays them, makes lost ones again, and gives old flagged replies their voice. */
export function useVoiceMessages(chat: ChatState) {
  const chain = useTimeout()
  let playing: { message: ChatEntry; playback: Playback } | undefined

  async function playVoiceMessage(message: ChatEntry) {
    const address = safeAddress(message.audio, 'sound')
    if (!address) return
    chain.stop()
    if (playing?.message === message) return playing.playback.stop()
    const own = { message, playback: playSound(address) }
    playing = own
    chat.playingAudio.value = address
    const outcome = await own.playback.finished
    // Another message was started meanwhile: its address and its chain must stay untouched.
    if (playing !== own) return
    playing = undefined
    chat.playingAudio.value = ''
    if (chat.isLeft()) return

    const next = outcome === 'ended' && nextInChain(chat.messages.value, message)
    if (next) chain.start(CHAIN_PAUSE_MS, () => playVoiceMessage(next))
    if (outcome === 'refused') showToast('语音播放失败', 'error')
    if (outcome === 'failed') await recover(message)
  }

  // The call would hear the message and take it for the user's words
  watch(chat.isCalling, (isCalling) => {
    if (!isCalling) return
    chain.stop()
    playing?.playback.stop()
  })

  /** A restored backup brings the messages without their audio. */
  async function recover(message: ChatEntry) {
    if (message.role === 'user') {
      message._showText = true
      return showToast('这条是你自己的语音，原声没有随备份同步，已显示转写文字', 'info')
    }
    const text = message.asr?.trim() || message.content.trim()
    if (message._regenTried || !text) return showToast('语音播放失败', 'error')
    // Set before the request, so that a second failure of this message ends in the toast and not
    // in another synthesis.
    message._regenTried = true
    showToast('语音没随备份同步，正在重新合成…', 'info')
    const stored = await storeSpeech(chat.slug, text, '', message.ts).catch(console.warn)
    if (chat.isLeft()) return
    if (!stored) return showToast('语音播放失败', 'error')
    // Changed in place, since playVoiceMessage reads the new address from this same entry.
    Object.assign(message, stored)
    // The user may have started another message during the synthesis.
    if (!playing) await playVoiceMessage(message)
  }

  // Timestamps of replies already attempted, failed ones too, so that a later load doesn't ask for
  // them again.
  const tried = new Set<ChatEntry['ts']>()
  let isSynthesizing = false

  async function synthesizeHistoryVoices() {
    if (isSynthesizing || !chat.slug) return
    isSynthesizing = true
    const unspoken = chat.messages.value.filter(
      ({ role, voice, type, audio, ts }) =>
        role === 'assistant' && voice && type !== 'voice' && !audio && ts && !tried.has(ts),
    )
    for (const message of unspoken.slice(-MOST_PER_LOAD)) {
      if (chat.isLeft()) break
      tried.add(message.ts)
      // A failure gives undefined, which Object.assign ignores, so the entry stays as it was.
      Object.assign(
        message,
        await makeVoiceReply(chat.slug, message, 'history', message.ts).catch(console.warn),
      )
    }
    isSynthesizing = false
  }
  watch(chat.loads, synthesizeHistoryVoices, { immediate: true })

  return { playVoiceMessage }
}
