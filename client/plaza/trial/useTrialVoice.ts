/*
 * Plays recorded greetings from their address and trial lines as generated speech, and tells which
 * line is loading or playing. Both ways end in play, which holds the current sound in playing.
 * Since a network request precedes each sound, a start takes a token from useLatest and gives up
 * after the wait if a newer start has replaced it.
 */
import { onScopeDispose, reactive, shallowRef } from 'vue'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { playSound } from '../../media/voice/playback.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { playableRoleVoice, plazaAssetUrl } from '../data/roles.ts'
import type { PlazaTrialMessage } from '../data/storedRecords.ts'
import { speechOf } from './lineSpeech.ts'

const AUTOPLAY_MS = 400

const keyOf = (role: PlazaRole, index: number) => `${role.id}:${index}`

/** Everything that is heard in the plaza: recorded greetings and spoken trial lines, one at a time. */
export function useTrialVoice() {
  const playing = shallowRef<{ key: string; isGreeting: boolean; stop: () => void }>()
  // Lines whose speech is being fetched; a second tap on one of them is ignored until the answer
  // is there.
  const busyKeys = reactive(new Set<string>())
  const latestSound = useLatest()
  // Separate from latestSound, so that stopGreeting can call off a greeting on its way without
  // calling off a spoken line.
  const latestGreeting = useLatest()
  const autoplay = useTimeout()

  const isPlaying = () => playing.value !== undefined
  const stop = () => playing.value?.stop()
  onScopeDispose(stop)

  async function play(sound: Blob | string, key: string) {
    const playback = playSound(sound)
    // Greetings come as an address and speech as a Blob, so the type tells them apart.
    const own = { key, isGreeting: typeof sound === 'string', stop: playback.stop }
    playing.value = own
    const outcome = await playback.finished
    // Another sound may have taken over during the wait; only the one that is still current may
    // clear the state.
    if (playing.value === own) playing.value = undefined
    return outcome
  }

  async function playGreetingAudio(role: PlazaRole, isAutomatic = false) {
    if (!role.greeting_audio) return
    // A greeting must be the newest sound of all and also the newest greeting, so either token can
    // stop it.
    const checks = [latestSound.begin(), latestGreeting.begin()]
    const address = plazaAssetUrl(role.greeting_audio)
    // With no-cors the status cannot be read. This only shows whether the server could be reached;
    // a missing file comes to light in play.
    const answered = await fetch(address, { method: 'HEAD', mode: 'no-cors' }).catch(() => undefined)
    if (!checks.every((isLatest) => isLatest())) return
    if (!answered) return showToast('音频地址不可用，请检查网络', 'error')
    autoplay.stop()
    const outcome = await play(address, keyOf(role, 0))
    // Browsers refuse sound before the first tap, which is no fault of the network
    if (outcome === 'failed' || (outcome === 'refused' && !isAutomatic))
      showToast('音频播放失败，请检查网络', 'error')
  }

  async function speakTrialLine(role: PlazaRole, { text, isHint }: PlazaTrialMessage, index: number) {
    const key = keyOf(role, index)
    if (!text || isHint || busyKeys.has(key)) return
    // Noted before the stop: a tap on the line that is playing only silences it and does not start
    // it again.
    const wasPlaying = playing.value?.key === key
    stop()
    autoplay.stop()
    if (wasPlaying) return
    // The first line has a recording if the author gave one, and needs no generated speech then.
    if (index === 0 && role.greeting_audio) return playGreetingAudio(role)
    const voice = playableRoleVoice(role)
    if (!voice) return showToast('该角色没有可用音色', 'error')

    const isLatest = latestSound.begin()
    busyKeys.add(key)
    const speech = await speechOf(text, voice).catch((failure) => {
      // A failure is reported only if the user has not moved on to another sound.
      if (isLatest()) showToast(failureText(failure, '试听失败，请稍后重试'), 'error')
    })
    busyKeys.delete(key)
    // Speech that arrives too late is dropped here, though speechOf may have cached it for the
    // next time.
    if (!speech || !isLatest()) return
    const outcome = await play(speech, key)
    if (outcome === 'failed' || outcome === 'refused') showToast('音频播放失败，请稍后重试', 'error')
  }

  return {
    isPlaying,
    isPlayingLine: (role: PlazaRole, index: number) => playing.value?.key === keyOf(role, index),
    isBusyWith: (role: PlazaRole, index: number) => busyKeys.has(keyOf(role, index)),
    speakTrialLine,
    playRoleGreeting: (role: PlazaRole) => playGreetingAudio(role),
    /** Also one that is about to start. A spoken line goes on to its end. */
    stopGreeting() {
      autoplay.stop()
      latestGreeting.cancel()
      if (!playing.value?.isGreeting) return
      stop()
      // Cleared at once instead of when the playback reports its end, so a greeting scheduled
      // right afterwards does not find the old one still playing.
      playing.value = undefined
    },
    scheduleGreetingAutoplay(role: PlazaRole) {
      // Checked now and again when the delay is over, since a sound may start in between.
      if (role.greeting_audio && !isPlaying())
        autoplay.start(AUTOPLAY_MS, () => isPlaying() || playGreetingAudio(role, true))
    },
  }
}

export type TrialVoice = ReturnType<typeof useTrialVoice>
