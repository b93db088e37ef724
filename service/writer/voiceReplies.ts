import { LONGEST_VOICE_REPLY } from '../../contract/chat/speech.ts'

const VOICE_MARK = '[VOICE]'

/** Tells a model how to send a voice message. */
export const voiceMessageSection = {
  title: '语音消息',
  text: `偶尔想让对方听到你的声音，或对方想听时，在那条消息开头写 ${VOICE_MARK}，它会以语音发出（${LONGEST_VOICE_REPLY} 字以内）。`,
}

export const callSection = {
  title: '语音通话',
  text: '你们正在打电话，你写的每个字都会被念出来。只说口语短句，不写链接和动作描写。',
}

const asksForVoice = (text: string) =>
  /(?:发|来|用|回)[个条段句一]{0,2}语音|听听?你的?声音|听你说说?话|[说念唱]给我听/.test(text) &&
  !/(?:别|不要|不用|不想)再?(?:给我)?[发来用回听说念唱]/.test(text)

/** Pictures, songs and stage directions would be lost in a voice message. */
const isSpeakable = (text: string) =>
  text.length <= LONGEST_VOICE_REPLY && /\p{L}/u.test(text) && !/[[（(*]|https?:/.test(text)

/**
 * The bubbles of a reply without their voice marks, each saying whether it goes out as a voice message: those that the
 * model marked, else the first one when the user spoke or asked to hear the character.
 */
export function withVoiceFlags(bubbles: string[], said: { text: string; isSpoken: boolean }) {
  const flagged = bubbles
    .map((bubble) => ({ text: bubble.replaceAll(VOICE_MARK, '').trim(), voice: bubble.includes(VOICE_MARK) }))
    .filter(({ text }) => text)
  if (flagged.some(({ voice }) => voice) || !(said.isSpoken || asksForVoice(said.text))) return flagged
  const first = flagged.find(({ text }) => isSpeakable(text))
  return flagged.map((bubble) => ({ ...bubble, voice: bubble === first }))
}
