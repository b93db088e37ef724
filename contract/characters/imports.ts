/*
 * Turns untyped data about imported chats into typed records: an analysis, the conversations in an
 * export, the outcome of a commit, and archives with their messages. The readers take fields
 * through shared helpers instead of casting the whole value. `headOf` supplies the part that
 * conversations and archives have in common, and `archiveDetailOf` passes its messages through
 * `archivedMessageOf`. Nothing is kept between calls.
 */
import { fieldsOf, idOf, listOf, numberOf, optionalText, recordOf, textOf } from '../fields.ts'

/** Stands between the texts of two files in the text that is analysed. */
export const FILE_SEPARATOR = '\n\n---\n\n'

/** Exports come in UTF-8, and from older phones and computers in GB 18030 or UTF-16. */
export function textEncodingsOf([first, second]: Uint8Array) {
  // A byte order mark settles the encoding, so one candidate is enough: FF FE is little-endian, FE
  // FF big-endian.
  if (first === 0xff && second === 0xfe) return ['utf-16le']
  if (first === 0xfe && second === 0xff) return ['utf-16be']
  // Candidates in the order to try. UTF-8 comes first because strict decoding rejects most GB
  // 18030 text, while GB 18030 would often accept UTF-8 bytes and garble them. Input of fewer than
  // two bytes also ends here.
  return ['utf-8', 'gb18030']
}

/** What an analysis makes of a chat. */
export interface AnalysisResult {
  memory: string
  persona: string
  summary: string
  /** Under which names the person speaks whom the character is made of; none in a text without speakers. */
  speakers?: string[]
  image_analysis?: { summary: string; recommendation: string }
}

export interface AnalysisProgress {
  total: number
  current: number
  message: string
  phase: string
}

/** One conversation found in an export. */
export interface ParsedConversation {
  idx: number
  title: string
  source: string
  message_count: number
  created_at?: string
}

export interface CommitResult {
  imported: number
  skipped: number
  failed: number
  created: { name: string }[]
}

export interface ChatArchive {
  id: string
  title: string
  source: string
  message_count: number
  imported_at?: string
}

export interface ArchivedMessage {
  role: 'user' | 'assistant'
  content: string
  thinking?: string
}

export interface ChatArchiveDetail {
  id: string
  title: string
  source: string
  total_messages: number
  created_at?: string
  assistant_name?: string
  messages: ArchivedMessage[]
}

export function analysisResultOf(value: unknown): AnalysisResult {
  const { memory, persona, summary, speakers, image_analysis } = recordOf(value)
  // Without image fields the result has no `image_analysis` object, which keeps "no images
  // analysed" apart from an analysis with empty texts.
  const images = fieldsOf(image_analysis)
  return {
    memory: textOf(memory),
    persona: textOf(persona),
    summary: textOf(summary),
    speakers: listOf(speakers)
      .map((name) => textOf(name))
      .filter(Boolean),
    image_analysis: images && {
      summary: textOf(images.summary),
      recommendation: textOf(images.recommendation),
    },
  }
}

/**
 * Spread first by its callers, which then add their own id or index and time.
 */
const headOf = (value: unknown) => {
  const { title, source, message_count } = recordOf(value)
  return { title: textOf(title), source: textOf(source), message_count: numberOf(message_count) }
}

export function parsedConversationOf(value: unknown): ParsedConversation {
  const { idx, created_at } = recordOf(value)
  return { ...headOf(value), idx: numberOf(idx), created_at: optionalText(created_at) }
}

export function commitResultOf(value: unknown): CommitResult {
  const { imported, skipped, failed, created } = recordOf(value)
  return {
    imported: numberOf(imported),
    skipped: numberOf(skipped),
    failed: numberOf(failed),
    created: listOf(created, (one) => ({ name: textOf(recordOf(one).name) })),
  }
}

export function chatArchiveOf(value: unknown): ChatArchive {
  const { id, imported_at } = recordOf(value)
  return { ...headOf(value), id: idOf(id), imported_at: optionalText(imported_at) }
}

/**
 * Any role but "user" becomes "assistant", so "system" or a missing role is shown on the
 * character's side.
 */
function archivedMessageOf(value: unknown): ArchivedMessage {
  const { role, content, thinking } = recordOf(value)
  return {
    role: role === 'user' ? role : 'assistant',
    content: textOf(content),
    thinking: optionalText(thinking),
  }
}

/**
 * Doesn't use `headOf`, since the count is named `total_messages` here, not `message_count`.
 */
export function archiveDetailOf(value: unknown): ChatArchiveDetail {
  const archive = recordOf(value)
  return {
    id: idOf(archive.id),
    title: textOf(archive.title),
    source: textOf(archive.source),
    total_messages: numberOf(archive.total_messages),
    created_at: optionalText(archive.created_at),
    assistant_name: optionalText(archive.assistant_name),
    messages: listOf(archive.messages, archivedMessageOf),
  }
}
