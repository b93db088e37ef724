import { fetchSpeech, type Speaker } from './fetchSpeech.ts'
import { playSound } from './playback.ts'

const LONGEST_COMFORT = 120

/** Speaks the comforting words of a safety intervention. They are free, and once begun they outlast the screen. */
export async function playComfortVoice(
  speaker: Speaker,
  words: string,
  isWanted = () => true,
  id = 'comfortAudio',
) {
  const text = words.slice(0, LONGEST_COMFORT)
  const sound = await fetchSpeech(speaker, text, { fields: { kind: 'safety' }, cachesClones: true })
  if (!sound || !isWanted()) return
  const { audio, finished } = playSound(sound)
  audio.id = id
  document.body.append(audio)
  await finished
  audio.remove()
}
