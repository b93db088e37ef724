import type { Agent } from '../../../contract/characters/agent.ts'
import { cleanTtsText } from '../../conversation/chatkit/speechText.ts'
import { playComfortVoice } from '../../media/voice/comfortVoice.ts'
import { voiceOfFirst } from '../../media/voice/speakerVoice.ts'

const AUDIO_ID = 'pcComfortAudio'

/** Speaks the comforting words of a safety notice in the agent's voice, in place of earlier ones. */
export async function speakComfort(agent: Agent, words: string, isWanted: () => boolean) {
  const earlier = document.querySelector<HTMLAudioElement>(`#${AUDIO_ID}`)
  earlier?.pause()
  earlier?.remove()
  const text = cleanTtsText(words)
  const voice = voiceOfFirst([agent], { takesOlderForm: true })
  if (text) await playComfortVoice({ key: agent.id, voice }, text, isWanted, AUDIO_ID)
}
