import { onScopeDispose, ref } from 'vue'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { type Playback, playSound } from '../voice/playback.ts'

type Sound = Blob | string

/** Plays one voice of a list at a time, until the screen closes. */
export function usePreviewPlayer() {
  const playingId = ref('')
  const isPaused = ref(false)
  const latest = useLatest()
  let playback: Playback | undefined

  function stop() {
    latest.cancel()
    playback?.stop()
    playback = undefined
    playingId.value = ''
    isPaused.value = false
  }

  /** Plays from the start. `find` gives nothing when it has told the user why. */
  async function playStudioAudio(id: string, find: () => Promise<Sound | null | undefined> | Sound) {
    stop()
    const isLatest = latest.begin()
    playingId.value = id
    try {
      const sound = await find()
      if (!sound || !isLatest()) return
      playback = playSound(sound)
      await playback.finished
    } catch (failure) {
      if (isLatest()) showToast(`试听失败：${failureText(failure, '网络错误')}`, 'error')
    } finally {
      if (isLatest()) stop()
    }
  }

  /** Like `playStudioAudio`, but pauses or resumes the voice that is in the player. */
  function toggle(id: string, find: Parameters<typeof playStudioAudio>[1]) {
    if (playingId.value !== id) return void playStudioAudio(id, find)
    if (!playback) return // Still being fetched
    isPaused.value = !isPaused.value
    if (isPaused.value) playback.audio.pause()
    else playback.audio.play().catch(playback.stop)
  }

  onScopeDispose(stop)
  return {
    playingId,
    isSounding: (id: string) => playingId.value === id && !isPaused.value,
    playStudioAudio,
    toggle,
    stop,
  }
}
