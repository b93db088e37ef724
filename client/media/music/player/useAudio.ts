import { onScopeDispose, ref } from 'vue'
import type { Song } from '../../../../contract/play/music.ts'
import { playAddress } from '../musicClient.ts'
import { playSharedAudio, sharedAudioElement } from '../sharedAudio.ts'

interface AudioHooks {
  played: () => void
  progressed: (seconds: number) => void
  ended: () => void
  failed: () => void
}

/** Controls the shared audio element for the player, from its first song until the page closes. */
export function useAudio(hooks: AudioHooks) {
  const audio = sharedAudioElement ?? new Audio()
  const isPlaying = ref(false)
  const position = ref(0)
  const mediaLength = ref(0)
  let loaded: Song | undefined
  let isPausedByUser = false

  function fail() {
    isPlaying.value = false
    hooks.failed()
  }

  function play() {
    audio.play().catch((failure: unknown) => {
      // A start that the next song or a pause interrupts is no failure
      if (loaded && (failure as Error | undefined)?.name !== 'AbortError') fail()
    })
  }

  const listeners = Object.entries({
    play() {
      isPlaying.value = true
      hooks.played()
    },
    pause() {
      isPlaying.value = false
    },
    ended: hooks.ended,
    error: fail,
    loadedmetadata() {
      mediaLength.value = Number.isFinite(audio.duration) ? audio.duration : 0
    },
    canplay() {
      if (audio.paused && !isPausedByUser) play()
    },
    timeupdate() {
      if (Number.isFinite(audio.currentTime)) position.value = audio.currentTime
      hooks.progressed(audio.currentTime)
    },
  })

  function load(song: Song) {
    if (!loaded) for (const [name, listener] of listeners) audio.addEventListener(name, listener)
    loaded = song
    isPausedByUser = false
    position.value = 0
    mediaLength.value = 0
    audio.preload = 'auto'
    playSharedAudio(playAddress(song))
    play() // Starting the shared element fails silently; this call reports a refusal
  }

  function togglePlay() {
    if (!loaded) return
    // An element whose source failed never plays again without a new load
    if (audio.error) return load(loaded)
    isPausedByUser = !audio.paused
    if (isPausedByUser) audio.pause()
    else play()
  }

  function seekTo(fraction: number) {
    const length = audio.duration || loaded?.duration
    if (!loaded || loaded.live || !length || !Number.isFinite(length)) return
    position.value = Math.max(0, Math.min(length - 0.2, length * fraction))
    audio.currentTime = position.value
  }

  function restart() {
    audio.currentTime = 0
    play()
  }

  onScopeDispose(() => {
    if (!loaded) return
    loaded = undefined
    for (const [name, listener] of listeners) audio.removeEventListener(name, listener)
    audio.pause()
    audio.volume = 1
    // Else a radio stream would go on loading
    audio.removeAttribute('src')
    audio.load()
  })

  return {
    isPlaying,
    position,
    mediaLength,
    load,
    togglePlay,
    seekTo,
    restart,
    pause: () => audio.pause(),
    setVolume(volume: number) {
      audio.volume = volume
    },
  }
}
