import { watch } from 'vue'
import type { SafetyIntervention } from '../../../contract/chat.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { fetchSpeech, type Speaker } from './fetchSpeech.ts'
import { playSound } from './playback.ts'

const COMFORT_AFTER_MS = 150
const LONGEST_COMFORT = 120

/** Speaks the comforting words of a safety intervention. They are free, and once begun they outlast the screen. */
export async function playComfortVoice(speaker: Speaker, words: string, isWanted = () => true) {
  const text = words.slice(0, LONGEST_COMFORT)
  const sound = await fetchSpeech(speaker, text, { fields: { kind: 'safety' }, cachesClones: true })
  if (!sound || !isWanted()) return
  const { audio, finished } = playSound(sound)
  audio.id = 'comfortAudio'
  document.body.append(audio)
  await finished
  audio.remove()
}

/** Plays the comfort voice shortly after an intervention appears, unless its level is "low". */
export function useComfortVoice(intervention: () => SafetyIntervention | undefined, speaker: () => Speaker) {
  const timer = useTimeout()
  watch(intervention, (shown, _before, onCleanup) => {
    const words = shown?.level === 'low' ? undefined : shown?.ai_reply
    if (!words) return
    let isShown = true
    onCleanup(() => {
      isShown = false
    })
    timer.start(COMFORT_AFTER_MS, () => playComfortVoice(speaker(), words, () => isShown))
  })
}
