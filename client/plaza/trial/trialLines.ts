/*
 * Converts between the lines a trial shows and the forms the chat service uses: history going out,
 * a streamed body coming back. Hints are lines of the ai role too, marked with isHint, so the
 * functions that count lines or build the history must leave them out.
 */
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { safetyOf } from '../../../contract/chat/chat.ts'
import type { HistoryLine } from '../../../contract/chat/privateChat.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { stickerMark } from '../../conversation/chatkit/markup/builtinStickerTable.ts'
import type { PlazaTrialMessage } from '../data/storedRecords.ts'

export const trialOpeners = ['你在做什么？', '陪我聊会儿', '讲讲你的故事']
/** Stands for a greeting that is still being written. */
export const NO_GREETING = '…'

export function trialGreetingFallback({ intro }: PlazaRole): string {
  // 爱猫。也爱狗 gives 爱猫. An intro that is empty or opens with a sentence mark gives an empty first
  // part, and so NO_GREETING.
  const [sentence = ''] = intro.trim().split(/[。！？!?\r\n]/)
  return sentence.slice(0, 20) || NO_GREETING
}

export const greetingLine = (id: string, text: string): PlazaTrialMessage => ({
  role: 'ai',
  text,
  __key: `greet-${id}`,
})
export const hintLine = (text: string): PlazaTrialMessage => ({
  role: 'ai',
  text: `（${text}）`,
  isHint: true,
})

function replyLine(reply: string): PlazaTrialMessage {
  const text = reply.replace(stickerMark, '（$1）') // A trial shows words only
  // A random number can have few digits in base 36: 0.5 is "0.i", which leaves "i" and is padded
  // to "i000".
  const tail = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  return { role: 'ai', text, __key: `msg-${Date.now()}-${tail}` }
}

/**
 * A first line counts even without a key; further down only the key marks a greeting.
 */
export const isGreetingLine = (line: PlazaTrialMessage, index: number) =>
  line.role === 'ai' && !line.isHint && (index === 0 || Boolean(line.__key?.startsWith('greet-')))

export const countUserLines = (lines: PlazaTrialMessage[]) =>
  lines.filter(({ role, isHint }) => role === 'me' && !isHint).length

/**
 * Hints and empty lines are no part of what was said, so the model does not see them.
 */
export const historyOf = (lines: PlazaTrialMessage[]): HistoryLine[] =>
  lines
    .filter(({ isHint, text }) => !isHint && text)
    .map(({ role, text }) => ({ role: role === 'me' ? 'user' : 'assistant', content: text }))

/**
 * Each line is parsed on its own, so one that is not JSON yields an empty record and the rest of
 * the reply survives.
 */
function eventOf(line: string) {
  try {
    return recordOf(JSON.parse(line.trim().replace(/^data: /, '')))
  } catch {
    return {} // The end mark, an empty line or a damaged one
  }
}

/** The lines that a reply's body adds to the trial: what the role said, if anything, then the service's notices. */
export function linesOfReply(body: string): PlazaTrialMessage[] {
  let text = ''
  let error = ''
  const notices: string[] = []
  // Pieces of content are joined in order: 你 and 好 become one line 你好. Notices are gathered apart,
  // and of several errors the last one stays.
  for (const event of body.split('\n').map(eventOf)) {
    if (event.type === 'content_intercepted') notices.push(textOf(event.message))
    else if (event.type === 'safety_intervention') notices.push(safetyText(event))
    else if (textOf(event.content)) text += textOf(event.content)
    else error = textOf(event.error) || error
  }
  const hints = notices.filter(Boolean).map(hintLine)
  if (text) return [replyLine(text), ...hints]
  // An error is shown only when there is neither text nor a notice; a partly received reply is
  // kept without it.
  return hints.length > 0 ? hints : [hintLine(error || '这次没有收到回复，可能是网络波动，再试一次吧')]
}

function safetyText(event: Record<string, unknown>) {
  // Without safety data both parts are missing, and the result is an empty string that the caller
  // filters out.
  const { text, hotlines = [] } = safetyOf(event) ?? {}
  return [text, ...hotlines.map(({ name, tel }) => `${name} ${tel}`)].filter(Boolean).join('\n')
}
