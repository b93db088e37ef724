// Plays a story's ambient music on one looping audio element, which lives as long as the application.
import { oneOf, recordOf, textsOf } from '../../../contract/fields.ts'
import { type AmbientSceneKey, ambientSceneKeys } from '../../../contract/play/story.ts'
import { clamp } from '../../kit/numbers.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { type AmbientTrack, ambientHash, ambientTracks, trackIdsOf } from './ambientScenes.ts'

const HISTORY_KEY = 'st_amb_hist_v1'
const VOLUME = 0.24
const FADE_STEP_MS = 50

/**
 * Created by the first start. Until then a snapshot is null and a fade has nothing to change.
 */
let ambientAudio: HTMLAudioElement | undefined
/** Raised by every start and stop: only the newest request may change anything. */
let ambientGeneration = 0
/**
 * Changes only when a track really begins or on a stop, not while candidates are still being
 * tried.
 */
let current: AmbientTrack | null = null
let isStarted = false
let fade: ReturnType<typeof setInterval> | undefined
/**
 * The element has one lasting error listener, and each attempt puts its own handler here.
 */
let onLoadError: (() => void) | undefined

function element() {
  if (!ambientAudio) {
    ambientAudio = Object.assign(new Audio(), { loop: true, preload: 'none', volume: 0 })
    ambientAudio.addEventListener('error', () => onLoadError?.())
  }
  return ambientAudio
}

/**
 * All fades share one timer, so a new fade cancels the earlier one together with its `close`. From
 * 0 to 0.24 in 1400 ms, the volume is 0.12 after 700 ms.
 */
function fadeAmbientTo(target: number, ms: number, close?: () => void) {
  const audio = ambientAudio
  if (!audio) return close?.()
  clearInterval(fade)
  const from = audio.volume
  const startedAt = Date.now()
  fade = setInterval(() => {
    // Measured by the clock rather than by counting ticks, so delayed ticks don't lengthen the
    // fade.
    const part = Math.min(1, (Date.now() - startedAt) / ms)
    audio.volume = clamp(from + (target - from) * part, 0, 1)
    if (part < 1) return
    clearInterval(fade)
    close?.()
  }, FADE_STEP_MS)
}

/** For each scene its last two tracks, the latest first. */
type AmbientHistory = Partial<Record<AmbientSceneKey, string[]>>

function readHistory(): AmbientHistory {
  const stored = Object.entries(recordOf(deviceStorage.json(HISTORY_KEY)))
  return Object.fromEntries(stored.map(([scene, ids]) => [scene, textsOf(ids)]))
}

function remember(scene: AmbientSceneKey, id: string) {
  const history = readHistory()
  // A repeated id moves to the front instead of appearing twice: 104 after ['101', '102'] leaves
  // ['104', '101'].
  const latest = [id, ...(history[scene] ?? []).filter((other) => other !== id)].slice(0, 2)
  deviceStorage.setJson(HISTORY_KEY, { ...history, [scene]: latest })
}

const rotated = (ids: string[], start: number) => [...ids.slice(start), ...ids.slice(0, start)]

/** The scene's tracks, beginning with the preferred one, else with one that wasn't heard lately. */
function candidates(scene: AmbientSceneKey, seed: string | number, preferred: string) {
  const ids = trackIdsOf(scene)
  if (ids.includes(preferred)) return rotated(ids, ids.indexOf(preferred))
  const heard = readHistory()[scene] ?? []
  const bySeed = rotated(ids, ambientHash(seed) % ids.length)
  const firstUnheard = bySeed.findIndex((id) => !heard.includes(id))
  // Heard tracks stay in the queue as a last resort. With 101 and 102 heard and a seed hash of 0,
  // the order is 103, 104, 105, 101, 102. If all were heard, -1 becomes 0 and the seed's order
  // stands.
  return rotated(bySeed, Math.max(0, firstUnheard))
}

/** True once a track plays; false when none loads, when a gesture is needed first, or when a newer request came. */
export function playAmbient(
  sceneKey: string,
  seed: string | number,
  preferredId?: string | number,
): Promise<boolean> {
  const generation = ++ambientGeneration
  // A fade left over from a stop would otherwise go on and pause the new track at its end.
  clearInterval(fade)
  ambientAudio?.pause()
  const scene = oneOf(sceneKey, ambientSceneKeys) ?? 'default'
  // Each attempt shifts one id off this queue, so a track is tried at most once per request and
  // the search ends.
  const waiting = candidates(scene, seed, String(preferredId ?? ''))

  return new Promise((answer) => {
    function tryNext() {
      if (generation !== ambientGeneration) return answer(false)
      const track = ambientTracks.get(waiting.shift() ?? '')
      if (!track) {
        isStarted = false
        return answer(false)
      }
      // A failure is signalled twice, by the element and by the play request
      let hasFailed = false
      const moveOn = () => {
        // Without this guard the second signal of one failure would skip a track that was never
        // tried.
        if (hasFailed) return
        hasFailed = true
        tryNext()
      }
      const begin = () => {
        // The play request may be fulfilled only after a newer start or stop has taken over the
        // shared element.
        if (generation !== ambientGeneration) return answer(false)
        if (hasFailed) return
        current = track
        isStarted = true
        remember(scene, track.id)
        fadeAmbientTo(VOLUME, 1400)
        answer(true)
      }
      const audio = element()
      // Set before the source changes, so that an error of the new source reaches this attempt.
      onLoadError = moveOn
      audio.src = track.url
      // The previous track may have left the element at full level, and the fade starts from
      // whatever volume it finds.
      audio.volume = 0
      audio.load()
      audio
        .play()
        .then(begin, (failure: Error) => (failure.name === 'NotAllowedError' ? answer(false) : moveOn()))
    }
    // Runs before `playAmbient` returns, so the first play request still falls within the caller's
    // gesture.
    tryNext()
  })
}

export function stopAmbient() {
  // Makes starts that are still pending answer false instead of sounding after the stop.
  ambientGeneration++
  isStarted = false
  current = null
  fadeAmbientTo(0, 480, () => ambientAudio?.pause())
}

/**
 * Both parts are needed: during the fade-out the element still runs though the music counts as
 * stopped, and the platform can pause an element that was started.
 */
export const isAmbientPlaying = () => isStarted && ambientAudio?.paused === false

export function restoreAmbientLevel() {
  // The check keeps this from cancelling the fade-out of a stop, which would leave the element
  // running.
  if (isAmbientPlaying()) fadeAmbientTo(VOLUME, 260)
}

export const currentAmbientTrack = () => current

/**
 * A duration is NaN until the metadata has loaded and can be infinite for a stream; both become 0.
 */
const rounded = (value: number, decimals: number) =>
  Number.isFinite(value) ? Number(value.toFixed(decimals)) : 0

export function ambientSnapshot() {
  if (!ambientAudio) return null
  const { paused, currentTime, volume, readyState, error, currentSrc, src, duration } = ambientAudio
  return {
    paused,
    ct: rounded(currentTime, 2),
    vol: rounded(volume, 3),
    rs: readyState,
    err: error?.code ?? 0,
    src: currentSrc || src,
    dur: rounded(duration, 1),
  }
}
