/*
 * Runs a voice call as a cycle of listening, thinking and speaking. An utterance from the detector
 * is recognised and handed to the host, which answers through the operations, either with a whole
 * text or with a stream cut into sentences. The sentence player speaks them and, once its queue is
 * empty, returns the call to listening. State changes go through enter, which opens or closes the
 * microphone to match. Since hanging up can happen during any request, callEnded is checked after
 * the waits.
 */
import { onMounted, onScopeDispose, ref } from 'vue'
import { NO_RECOGNITION } from '../../../../contract/chat/speech.ts'
import { encodeWavPcm16 } from '../../../../contract/chat/wav.ts'
import { recordOf, textOf } from '../../../../contract/fields.ts'
import { clockTime } from '../../../kit/time.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { apiClient } from '../../../shell/requests/apiClient.ts'
import { refreshCredits } from '../../../shell/stores/userStore.ts'
import { base64Of } from '../base64.ts'
import { fetchSpeech, type Speaker } from '../fetchSpeech.ts'
import { NeedsHttps } from '../microphone.ts'
import { withoutMedia } from '../spokenText.ts'
import { cleanCallText, splitSpeechSegments, splitStreamSentences, withinTurn } from './callText.ts'
import { createDetector, DETECTOR_RATE, type Detector } from './detector.ts'
import { sentencePlayer } from './sentencePlayer.ts'

export type CallState = 'preparing' | 'listening' | 'thinking' | 'speaking'

export interface TranscriptLine {
  me: boolean
  text: string
  time: string
}

interface CallHost {
  speaker: () => Speaker
  onUserText: (text: string) => void
  /** Called when the microphone can't be used, so the call can't go on. */
  onUnavailable: () => void
}

/** A live call: listens, has each utterance recognised, and speaks what the host answers. */
export function useVoiceCall(host: CallHost) {
  const state = ref<CallState>('preparing')
  const micMuted = ref(false)
  const speakerMuted = ref(false)
  const transcript = ref<TranscriptLine[]>([])
  let callEnded = false
  let detector: Detector | undefined
  let session = ''
  /** The reply is neither written into the transcript nor billed. */
  let isQuiet = false
  // The end of the stream so far that can't be spoken yet, such as half a sentence or a link still
  // growing.
  let streamBuffer = ''

  const player = sentencePlayer({
    synthesizeSegment: (text) =>
      fetchSpeech(host.speaker(), text, {
        fields: isQuiet ? {} : { voice_session: session },
        cachesClones: true,
        noCreditsText: '积分不足，无法语音对话',
        isWanted: () => !callEnded,
      }),
    isMuted: () => speakerMuted.value,
    // Also reached when the speaker is muted, as the player then gives up its queue. The credits
    // are fetched again because the speech may have cost some.
    onDrained() {
      enter('listening')
      void refreshCredits()
    },
  })

  /** The microphone is open only while the call listens and isn't muted. */
  function enter(next: CallState) {
    state.value = next
    if (next === 'listening' && !micMuted.value) detector?.start()
    else detector?.pause()
  }

  const addLine = (me: boolean, text: string) =>
    transcript.value.push({ me, text, time: clockTime(Date.now()) })

  function giveUp(failure: unknown) {
    if (callEnded) return
    console.warn('[call] listening', failure)
    showToast(failure instanceof NeedsHttps ? failure.message : '实时语音暂时不可用，请稍后重试', 'info')
    host.onUnavailable()
  }

  async function startListening() {
    detector = await createDetector((samples) => {
      // Pausing the detector is queued, so an utterance can still arrive after the state has
      // changed; it is dropped here.
      if (!callEnded && state.value === 'listening' && !micMuted.value) void recognizeUtterance(samples)
    }, giveUp)
    // An end() during loading had no detector to destroy, so it is repeated now. Otherwise a state
    // that the host has already moved on, such as "speaking", is kept and applied to the new
    // detector.
    if (callEnded) end()
    else enter(state.value === 'preparing' ? 'listening' : state.value)
  }

  async function recognizeUtterance(samples: Float32Array) {
    if (!samples.length) return
    player.stopPlayback()
    enter('thinking')
    // Made anew for each utterance, so the sentences of one reply are requested under the same
    // session.
    session = `vs_${Date.now()}_${Math.floor(Math.random() * 1_000_000)}`
    try {
      const wav = await base64Of(new Blob([encodeWavPcm16(samples, DETECTOR_RATE)]))
      const reply = recordOf(await apiClient.mimoAsr(wav, 'audio/wav', 'auto'))
      if (callEnded) return
      const text = textOf(reply.text).trim()
      if (text) {
        addLine(true, text.replace(/[\r\n]+/g, ' '))
        // Leaves the call in "thinking" with the microphone closed: the host must now answer or
        // call retryListen.
        return host.onUserText(text)
      }
      // Without a recognition engine, asking the user to repeat wouldn't help
      if (reply.code === NO_RECOGNITION) showToast(textOf(reply.error), 'error')
      else showToast('没听清，请再说一次', 'info')
    } catch (failure) {
      console.warn('[call] recognition', failure)
      if (callEnded) return
      showToast('语音识别失败，请重试', 'error')
    }
    enter('listening')
  }

  function say(sentences: string[]) {
    // A chunk without a complete sentence must not switch the call to "speaking", since no
    // playback would follow.
    if (callEnded || !sentences.length) return
    enter('speaking')
    player.add(sentences)
  }

  function beginReply(quiet: boolean) {
    isQuiet = quiet
    streamBuffer = ''
    // Stopping replaces the queue without reporting it as drained, so the old reply can't reopen
    // the microphone under the new one.
    player.stopPlayback()
  }

  function retryListen() {
    // While the call is preparing this does nothing, so the host can't skip to "listening" before
    // there is a detector.
    if (callEnded || (state.value !== 'thinking' && state.value !== 'speaking')) return
    player.stopPlayback()
    enter('listening')
  }

  function speakText(text: string, quiet = false) {
    if (callEnded || !text) return
    const cleaned = cleanCallText(text)
    if (!cleaned) return retryListen()
    if (!quiet) addLine(false, cleaned)
    beginReply(quiet)
    say(withinTurn(splitSpeechSegments(cleaned)))
  }

  function startStream() {
    if (callEnded) return
    beginReply(false)
    // The state stays as it is until the first complete sentence, so the microphone is closed here
    // separately.
    detector?.pause()
  }

  function streamText(chunk: string) {
    // With chunks "你好。今" and "天见", the first gives "你好。" to the player and keeps "今", which the
    // second extends to "今天见".
    const { complete, rest } = splitStreamSentences(streamBuffer + chunk)
    streamBuffer = rest
    say(complete)
  }

  function streamDone() {
    // No more text will come, so the remainder is spoken even without a closing mark. If earlier
    // sentences are still playing, the drained queue resumes listening.
    const rest = withoutMedia(streamBuffer).trim()
    streamBuffer = ''
    if (rest) say([rest])
    else if (state.value === 'thinking') retryListen() // The reply held nothing to speak
  }

  function end() {
    // Set first, so that pending requests see it when they return. end() may run again when the
    // scope is disposed; by then there is no detector left to release.
    callEnded = true
    player.stopPlayback()
    detector?.pause()
    detector?.destroy()
    detector = undefined
  }

  onMounted(() => void startListening().catch(giveUp))
  onScopeDispose(end)
  return {
    state,
    micMuted,
    speakerMuted,
    transcript,
    end,
    interrupt() {
      if (state.value === 'speaking') retryListen()
    },
    toggleMicrophone() {
      micMuted.value = !micMuted.value
      // Entering the same state again applies the new setting: the microphone opens at once only
      // if the call is listening.
      enter(state.value)
    },
    toggleSpeaker() {
      speakerMuted.value = !speakerMuted.value
      // Silences the sentence being played, which still runs to its end; the player then drops
      // those waiting.
      player.applyMute()
    },
    /** What the hosting chat drives the call with. */
    operations: { speakText, startStream, streamText, streamDone, retryListen, getState: () => state.value },
  }
}

export type CallOperations = ReturnType<typeof useVoiceCall>['operations']
