/*
 * Connects the open story to the ambient player. The switch is remembered on the device for each
 * story, while the scene and track follow from the story's own data. Story music and wizard
 * previews share one player and one token for the latest request, so each start outdates the one
 * before. Leaving the story, hiding the page and disposing the scope all lead to the same `stop`.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { StoryPageState } from '../page/pageState.ts'
import {
  ambientSnapshot,
  currentAmbientTrack,
  isAmbientPlaying,
  playAmbient,
  stopAmbient,
} from './ambientPlayer.ts'
import { type AmbientPick, pickAmbientScene } from './ambientScenes.ts'

declare global {
  interface Window {
    /** For diagnosing problems with the ambient music. */
    __ambState?: () => object
  }
}

const PREVIEW_MS = 9000

/** The open story's music switch, and the preview in the world wizard. */
export function useStoryAmbient(state: StoryPageState) {
  const isAmbientOn = ref(false)
  const latest = useLatest()
  const previewEnd = useTimeout()
  const seed = () => state.story?.ambient_seed || state.story?.id || ''
  const key = () => `st_amb_${state.story?.id}` as const
  const ambientChoice = computed(() =>
    pickAmbientScene(
      { ...state.story?.world, ambient_scene: state.story?.ambient_scene },
      { title: state.story?.title, seed: seed() },
    ),
  )

  function stop() {
    latest.cancel()
    previewEnd.stop()
    stopAmbient()
  }

  /** Without a gesture the platform may refuse sound: the switch then stays on, and the next press tries again. */
  async function play(isByGesture: boolean) {
    // The timer of a preview would otherwise stop the story's music when its time ran out.
    previewEnd.stop()
    const isLatest = latest.begin()
    const { scene, track } = ambientChoice.value
    const hasStarted = await playAmbient(scene, seed(), track?.id)
    // A request that was overtaken, or a switch turned off meanwhile, must neither change the
    // switch nor show a message.
    if (hasStarted || !isLatest() || !isAmbientOn.value) return
    // No error on the element points to a refusal rather than a broken source, so the next press
    // gets a try. Repeated registrations don't pile up, because the listener is the same function
    // each time.
    if (!isByGesture && !ambientSnapshot()?.err)
      return document.addEventListener('pointerdown', playOnPress, { once: true })
    // Only the visible switch goes off. The stored one stays, so opening the story again makes a
    // new attempt.
    isAmbientOn.value = false
    showToast('这一卷的音源暂时连不上，等会儿再试', 'error')
  }

  function playOnPress() {
    // The switch may have been turned off, or the music started, between registration and press.
    if (isAmbientOn.value && !isAmbientPlaying()) void play(true)
  }

  // Leaves the stored switch alone, so leaving a story doesn't forget the choice; `toggleAmbient`
  // removes it first.
  function silenceAmbient() {
    isAmbientOn.value = false
    stop()
  }

  function readAmbientSwitch() {
    isAmbientOn.value = Boolean(deviceStorage.text(key()))
    if (isAmbientOn.value) void play(false)
  }

  function toggleAmbient() {
    if (!state.story) return
    if (isAmbientOn.value) {
      deviceStorage.remove(key())
      return silenceAmbient()
    }
    isAmbientOn.value = true
    deviceStorage.setText(key(), '1')
    void play(true)
  }

  /** `choice` is what `pickAmbientScene` makes of the wizard's form. */
  async function previewAmbient(choice: AmbientPick, form: { title: string; place: string }) {
    const isLatest = latest.begin()
    previewEnd.start(PREVIEW_MS, stopAmbient)
    const hasStarted = await playAmbient(
      choice.scene,
      form.title || form.place || 'preview',
      choice.track?.id,
    )
    // After a newer preview or a stop, this answer no longer concerns what is heard.
    if (!isLatest()) return
    if (hasStarted) showToast(`试听 9 秒 · ${choice.track?.name ?? choice.label}`)
    else showToast('在线音源没连上，换个网再试', 'error')
  }

  function followVisibility() {
    if (!state.story) return
    // `isAmbientOn` keeps its value while the page is hidden, which is how the music knows to
    // resume.
    if (document.hidden) stop()
    else if (isAmbientOn.value) void play(false)
  }

  // The `||` serves as a condition: any view other than 'story' silences the music.
  watch(
    () => state.view,
    (view) => view === 'story' || silenceAmbient(),
  )
  document.addEventListener('visibilitychange', followVisibility)
  window.__ambState = () => ({
    on: isAmbientOn.value,
    scene: ambientChoice.value.scene,
    label: ambientChoice.value.label,
    running: isAmbientPlaying(),
    track: currentAmbientTrack()?.name ?? '',
    audio: ambientSnapshot(),
  })
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', followVisibility)
    // The `once` option removes the listener only after a press, so one still waiting has to be
    // taken off here.
    document.removeEventListener('pointerdown', playOnPress)
    stop()
  })

  return { isAmbientOn, ambientChoice, silenceAmbient, readAmbientSwitch, toggleAmbient, previewAmbient }
}
