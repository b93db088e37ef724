import { LONGEST_READING } from '../../../contract/chat/speech.ts'

const LONGEST_SENTENCE = 120
const SHORTEST_CLAUSE = 60

// Each pattern gives up at the next opening bracket, so that a text full of unclosed ones is read only once
const markup = [
  /!\[[^[\]]*\]\([^()]*\)/g,
  /!?\[(?:IMG|VOICE|music:|(?:STICKER|PHOTO|表情)[:：])[^[\]]*\]/g,
  /(?<=\])\((?:https?:\/)?\/[^()]*\)/g,
]
const link = /(?:https?:\/\/|\/api\/)[!-~]+/g

export const withoutMarkup = (text: string) =>
  markup.reduce((rest, pattern) => rest.replace(pattern, ''), text)

/** Without pictures, picture markers, songs and links, whose addresses would be spelled out letter by letter. */
export const withoutMedia = (text: string) => withoutMarkup(text).replace(link, '')

export const withoutEmoji = (text: string) =>
  text.replace(/\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200d|\ufe0f/gu, '')

const cleanSpeechText = (text: string) =>
  withoutEmoji(text)
    .replace(/[*#`_>]+/g, '')
    .replace(/[~～]+/g, '，')
    .replace(/[。.]{4,}/g, '……')
    .replace(/[，。！？；：]{2,}/g, (run) => run.slice(-1))
    .replace(/\s{2,}/g, ' ')
    .trim()

/** Cuts after every sentence mark that has text behind it. The pieces keep their marks and blanks. */
export const cutAfterSentences = (text: string) => text.split(/(?<=[。！？!?…\n])/)

function clausesOf(sentence: string): string[] {
  if (sentence.length <= LONGEST_SENTENCE) return [sentence]
  const pieces = ['']
  for (const clause of sentence.split(/(?<=[，,；;])/)) {
    const last = pieces.pop() ?? ''
    pieces.push(...(last.length >= SHORTEST_CLAUSE ? [last, clause] : [last + clause]))
  }
  return pieces
}

/** The first 500 characters, sentence by sentence; a very long sentence is cut at its commas. */
export const splitSentences = (text: string) =>
  cutAfterSentences(text.slice(0, LONGEST_READING))
    .map((sentence) => sentence.trim())
    .filter(Boolean)
    .flatMap(clausesOf)

export const splitChatSpeech = (text: string) => splitSentences(cleanSpeechText(withoutMedia(text)))
