import { Refusal } from '../../../guards/refusal.ts'

export interface Message {
  speaker: string
  content: string
  thinking?: string
  /** Epoch milliseconds. */
  at?: number
}

export interface Conversation {
  /** Empty when the file gives none. */
  title: string
  source: string
  createdAt?: number
  messages: Message[]
}

/** A file's content: conversations, or plain text without marked speakers. */
export interface Reading {
  conversations: Conversation[]
  prose?: string
}

/** The speakers where a file names only the sides. */
export const SELF = '我'
export const ASSISTANT = 'AI'
export const OTHER = '对方'

const selfMarks = /^(我|用户|本人|自己|问|user|human|me|you|q|you said|你说|您说)$/i
const assistantMarks = /^(ai|助手|答|assistant|bot|model|a|gpt|chatgpt|claude|deepseek|豆包)( said| ?说)?$/i

/** A speaker's name, with the many words for the two sides reduced to one each. */
export function speakerOf(name: string): string {
  const trimmed = name.slice(0, 40).trim()
  if (selfMarks.test(trimmed)) return SELF
  return assistantMarks.test(trimmed) ? ASSISTANT : trimmed
}

const LATEST = Date.UTC(2200, 0)

/** A time in seconds, in milliseconds or in writing, as epoch milliseconds. */
export function momentOf(value: unknown): number | undefined {
  if (typeof value !== 'number' && (typeof value !== 'string' || value.length > 40)) return undefined
  const text = String(value)
  const count = Number(value)
  const [, year, month, day, hours = 0, minutes = 0] =
    /^(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})日?(?:\D{0,5}(\d{1,2}):(\d{2}))?/.exec(text) ?? []
  let moment = count > 1e8 ? Math.round(count < 1e11 ? count * 1000 : count) : Number.NaN
  if (/T.*(Z|[+-]\d\d:?\d\d)$/.test(text)) moment = Date.parse(text)
  else if (year) {
    const hour = Number(hours) + (/下午|晚上|PM/i.test(text) && Number(hours) < 12 ? 12 : 0)
    moment = new Date(Number(year), Number(month) - 1, Number(day), hour, Number(minutes)).getTime()
  }
  return moment > 0 && moment < LATEST ? moment : undefined
}

/** Ends the request with a message short enough for the file's slot in the wizard. */
export const unreadable = (reason: string) => new Refusal(400, reason)
export const tooMuch = () => unreadable('消息太多了，请分成几份再导入')

/** Ten years of busy chatting. A small ZIP can hold many times more than the memory does. */
const MOST_MESSAGES = 500_000

export function addMessage(messages: Message[], message: Message) {
  if (messages.push(message) > MOST_MESSAGES) throw tooMuch()
}

/** For conversations that are read one after another. */
export function assertFit(conversations: Conversation[]) {
  if (conversations.reduce((sum, { messages }) => sum + messages.length, 0) > MOST_MESSAGES) throw tooMuch()
}

export const cutShort = () => unreadable('文件不完整或已损坏')
