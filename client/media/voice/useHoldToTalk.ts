import { onScopeDispose, type Ref, reactive } from 'vue'
import { NO_RECOGNITION } from '../../../contract/chat/speech.ts'
import { optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { addToDraft } from '../../conversation/chatkit/input/useKeptDraft.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { recordError } from '../../shell/errorLog.ts'
import { askConfirm, showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import type { RecorderOptions, VoiceRecorder, VoiceRecording } from './recorder.ts'

/** What letting go does. */
export type Zone = 'send' | 'text' | 'cancel'

interface HoldToTalkSettings {
  /** The open chat. Words that are recognised after the user has left it wait there, and reach no other. */
  chat: () => string
  maxSec: number
  silenceSec: number
  /** The text box: words for editing, and those of a recording that stopped by itself, are appended to it. */
  draft: Ref<string>
  /** The button was released over "send". The draft stays as it is. */
  sendSpoken: (text: string, recording: VoiceRecording) => unknown
  /** Sends the draft after a recording stopped by itself. */
  submitDraft: () => unknown
  /** Switches to the keyboard and focuses the text box. */
  editDraft: () => unknown
  /** Without it, the user's stored choice. */
  sendsAfterAutoStop?: boolean
  /** A new press is ignored while the last recording is being recognised. */
  waitsForRecognition?: boolean
  startFailureKind?: 'info' | 'error'
  /** What was released over "send" goes out although the user leaves the screen before it is recognised. */
  sendsAfterLeaving?: boolean
}

interface Press {
  /** Missing while the recorder is being loaded. */
  recorder?: VoiceRecorder
}

const FEWEST_BYTES = 120
const SHORTEST_SILENT_MS = 400

function zoneAt(x: number): Zone {
  const share = x / (window.innerWidth || 360)
  if (share < 0.3) return 'text'
  return share > 0.7 ? 'cancel' : 'send'
}

/** Why a recording isn't worth recognising. */
function flawOf({ base64, hadSpeech, durationMs }: VoiceRecording) {
  if (Math.floor((base64.length * 3) / 4) < FEWEST_BYTES) return '没录到声音'
  return !hadSpeech && durationMs < SHORTEST_SILENT_MS ? '没听到声音' : undefined
}

/** The hold-to-talk input of a chat. `HoldToTalk.vue` draws it. Leaving the screen closes the microphone. */
export function useHoldToTalk(settings: HoldToTalkSettings) {
  const { draft, sendsAfterAutoStop = deviceStorage.text('rerev_voice_autosend') !== '0' } = settings
  const state = reactive({
    isRecording: false,
    isRecognising: false,
    zone: 'send' as Zone,
    seconds: 0,
    level: 0,
  })
  let press: Press | undefined
  let lastRecorder: VoiceRecorder | undefined
  let ticker: ReturnType<typeof setInterval> | undefined
  let isVoiceMode = false
  let isClosed = false

  async function loadRecorder(isWanted: () => boolean, options: RecorderOptions) {
    const { createVoiceRecorder } = await import('./recorder.ts')
    if (!isWanted()) return
    lastRecorder = createVoiceRecorder(options)
    return lastRecorder
  }

  function countFromZero() {
    clearInterval(ticker)
    state.seconds = 0
    state.level = 0
    ticker = setInterval(() => state.seconds++, 1000)
  }

  /** Every end of a press goes through here, so it is handled only once. */
  function endPress() {
    const ended = press && { recorder: press.recorder, zone: state.zone }
    press = undefined
    clearInterval(ticker)
    Object.assign(state, { isRecording: false, zone: 'send', level: 0 })
    return ended
  }

  async function startHoldToTalk() {
    if (press || (state.isRecognising && settings.waitsForRecognition)) return
    const own: Press = {}
    const isHeld = () => press === own
    press = own
    state.isRecording = true
    countFromZero()
    try {
      own.recorder = await loadRecorder(isHeld, {
        maxSec: settings.maxSec,
        silenceSec: settings.silenceSec,
        onVolume: (volume) => {
          state.level = Math.min(1, 3 * volume)
        },
        onAutoStop: (recording) => {
          if (isHeld()) void finishAutoStop(recording, endPress()?.zone)
        },
      })
      await own.recorder?.start()
      if (isHeld()) countFromZero()
    } catch (failure) {
      if (!isHeld()) return
      cancelHoldToTalk()
      const why = failureText(failure, '请在系统设置中允许「vu」使用麦克风后重试')
      showToast(`无法开始录音：${why}`, settings.startFailureKind ?? 'info')
    }
  }

  function slideTo(x: number) {
    if (press) state.zone = zoneAt(x)
  }

  async function releaseHoldToTalk() {
    const { recorder, zone } = endPress() ?? {}
    if (!recorder) return
    if (zone === 'cancel') {
      void recorder.cancel()
      return showToast('已删除', 'info')
    }
    const recording = await recorder.stop().catch((failure) => {
      showToast(`录音失败：${failureText(failure, '请再试一次')}`, 'error')
    })
    if (recording) await finishHoldToTalk(recording, zone)
  }

  function cancelHoldToTalk() {
    void endPress()?.recorder?.cancel()
  }

  /** Why the recording couldn't be recognised, or its words. */
  async function readWords({
    base64,
  }: VoiceRecording): Promise<{ text: string } | { why: string; isFinal?: boolean }> {
    try {
      const reply = recordOf(await apiClient.mimoAsr(base64, 'audio/wav', 'auto'))
      const text = textOf(reply.text).trim()
      if (text || reply.status === 'ok') return { text }
      return { why: optionalText(reply.error) ?? '识别失败', isFinal: reply.code === NO_RECOGNITION }
    } catch (failure) {
      return { why: failureText(failure, '网络错误') }
    }
  }

  /** What was said isn't lost with a failed try: the same recording can be recognised again. */
  async function wordsOf(recording: VoiceRecording): Promise<string | undefined> {
    const found = await readWords(recording)
    if ('text' in found) return found.text
    const failed = `语音识别失败：${found.why}`
    if (found.isFinal) {
      showToast(failed, 'error')
      return
    }
    recordError('voice', failed, location.hash)
    const isWanted = await askConfirm(`${failed}。刚才说的还在，再识别一次吗？`, {
      icon: '🎙️',
      title: '没有识别出来',
      confirm: '重试',
      cancel: '放弃',
    })
    return isWanted ? wordsOf(recording) : undefined
  }

  function keepFor(chat: string, text: string) {
    addToDraft(chat, text)
    showToast('你刚才说的还没发出，放在那个聊天的输入框里了', 'info')
  }

  /** Has the recording recognised and hands its words on, or tells the user why there are none. */
  async function recognise(
    recording: VoiceRecording,
    isToBeSent: boolean,
    advice: string,
    take: (text: string) => unknown,
  ) {
    const chat = settings.chat()
    const flaw = flawOf(recording)
    if (flaw) return showToast(`${flaw}，${advice}`, 'info')
    state.isRecognising = true
    try {
      const text = await wordsOf(recording)
      const hasLeft = isClosed || settings.chat() !== chat
      if (text && hasLeft && !(isToBeSent && settings.sendsAfterLeaving)) keepFor(chat, text)
      else if (text) await take(text)
      else if (text === '') showToast('没听清，请再说一次', 'info')
    } finally {
      state.isRecognising = false
    }
  }

  function offerForEditing(text: string) {
    draft.value += text
    settings.editDraft()
    showToast('已转文字，可编辑后发送', 'success')
  }

  const finishHoldToTalk = (recording: VoiceRecording, zone?: Zone) =>
    recognise(recording, zone !== 'text', '请再说一次', (text) =>
      zone === 'text' ? offerForEditing(text) : settings.sendSpoken(text, recording),
    )

  /** The finger is still down, so the zone it rests in decides what happens. */
  async function finishAutoStop(recording: VoiceRecording, zone?: Zone) {
    if (zone === 'cancel') return showToast('已删除', 'info')
    await recognise(recording, zone !== 'text' && sendsAfterAutoStop, '请靠近麦克风再说一次', (text) => {
      if (zone === 'text') return offerForEditing(text)
      draft.value += text
      if (sendsAfterAutoStop) settings.submitDraft()
      else showToast(`✅ 已识别：${text.slice(0, 20)}（可编辑后发送）`, 'success')
    })
  }

  /** Opens the microphone ahead, so that the first press records at once. A refusal is told at that press. */
  function enterVoiceMode() {
    isVoiceMode = true
    loadRecorder(() => isVoiceMode && !press, { maxSec: 30, silenceSec: 2 })
      .then((recorder) => recorder?.prepare())
      .catch(() => {})
  }

  function leaveVoiceMode() {
    isVoiceMode = false
    endPress()
    void lastRecorder?.release()
    lastRecorder = undefined
  }

  onScopeDispose(() => {
    isClosed = true
    leaveVoiceMode()
  })
  return {
    state,
    startHoldToTalk,
    slideTo,
    releaseHoldToTalk,
    cancelHoldToTalk,
    enterVoiceMode,
    leaveVoiceMode,
  }
}

export type HoldToTalkInput = ReturnType<typeof useHoldToTalk>
