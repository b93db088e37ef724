// Conversations in parsed JSON or CSV. Exports are told apart by their shape, never by their file name.
import { type Fields, fieldsOf, listOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { breathe } from '../breathe.ts'
import {
  ASSISTANT,
  addMessage,
  type Conversation,
  type Message,
  momentOf,
  OTHER,
  SELF,
  speakerOf,
} from './conversation.ts'

/** The names under which exports keep each thing, in lower case and without separators; the first that is filled holds. */
const names = {
  content: ['content', 'text', 'message', 'msg', 'body', 'strcontent', '内容', '消息', '消息内容'],
  speaker: [
    'role',
    'sendername',
    'remark',
    'nickname',
    'sender',
    'speaker',
    'author',
    'from',
    'name',
    'talker',
    'user',
    '发送人',
    '发送者',
    '说话人',
    '昵称',
    '角色',
  ],
  isSelf: ['issender', 'issend', 'isself', 'isme', 'isuser', 'fromme'],
  time: [
    'createdat',
    'createtime',
    'insertedat',
    'timestamp',
    'timestampms',
    'datetime',
    'time',
    'date',
    'strtime',
    '时间',
    '日期',
    '发送时间',
  ],
  thinking: ['thinking', 'reasoningcontent', 'reasoning', 'thinkingcontent'],
  question: ['prompt', 'question', 'query'],
  answer: ['response', 'answer', 'reply'],
}
/**
 * Order counts: the first of these that holds a list or record is followed, and the others are
 * ignored.
 */
const listNames = [
  'messages',
  'message_list',
  'messageList',
  'history',
  'conversations',
  'conversation',
  'chats',
  'chat',
  'records',
  'list',
  'items',
  'data',
]
/**
 * Matched against the whole speaker, so a name that merely contains "tool" still speaks.
 */
const unspoken = /^(system|tool|function|developer|系统消息)$/i
/**
 * Bounds both the search for words and the search for conversations. What lies deeper is left out
 * without a refusal.
 */
const DEEPEST = 5

/**
 * "Sender_Name" and "sender-name" both become "sendername". The entries of `names` must be spelled
 * in this form or they never match.
 */
const plainName = (name: string) => name.toLowerCase().replace(/[_\s-]/g, '')

/** A spreadsheet saves true as "TRUE". */
const isYes = (value: unknown) => value === true || value === 1 || /^(1|true|yes|是)$/i.test(textOf(value))

/** Whether a table's first row names the column that holds the words. */
export const isHeaderRow = (cells: string[]) =>
  cells.some((cell) => [...names.content, ...names.question].includes(plainName(cell)))

/** The words of a text, of a list of parts, or of a record around either. */
function wordsOf(value: unknown, depth = 0): string {
  if (typeof value === 'string') return value
  if (!value || depth > DEEPEST) return ''
  if (!Array.isArray(value)) {
    const { text, parts, content, type } = recordOf(value)
    // Calls and results of tools are no words. A part of type "thinking" has none of the three
    // fields and gives '' too, which keeps it out of the answer.
    return textOf(type).startsWith('tool') ? '' : wordsOf(text ?? parts ?? content, depth + 1)
  }
  return value
    .map((part) => wordsOf(part, depth + 1))
    .filter(Boolean)
    .join('\n')
}

/** Some exports keep a message's text as JSON inside a string. */
function unwrapped(content: string) {
  // Only this exact beginning is tried, and a message that then fails to parse stays as it was
  // typed.
  if (!content.startsWith('{"text"')) return content
  try {
    return wordsOf(JSON.parse(content))
  } catch {
    return content
  }
}

/** A row of a flat list: one message, or a question with its answer. */
function messagesOfRow(value: unknown): Message[] {
  const row = new Map(Object.entries(recordOf(value)).map(([name, field]) => [plainName(name), field]))
  // Null and '' count as unfilled, but 0 and false are filled. A flag such as IsSender: 0 must get
  // through, as it says that the other side spoke.
  const pick = (kind: keyof typeof names) =>
    row.get(names[kind].find((name) => (row.get(name) ?? '') !== '') ?? '')
  // Unlike `pick`, this passes over a filled field that can't be read as a time and tries the next
  // name.
  const at = names.time.map((name) => momentOf(row.get(name))).find(Boolean)
  const content = unwrapped(wordsOf(pick('content'))).trim()
  // Without content the row may be a pair: { prompt, response } gives two messages with the same
  // time, and a side without words is dropped.
  if (!content) {
    const asked = { speaker: SELF, content: wordsOf(pick('question')), at }
    return [asked, { speaker: ASSISTANT, content: wordsOf(pick('answer')), at }].filter((one) => one.content)
  }
  const who = pick('speaker')
  const name = textOf(who) || textOf(recordOf(who).role) || textOf(recordOf(who).name)
  const isSelf = pick('isSelf')
  let speaker = speakerOf(name)
  // A usertype outranks the flag, and the flag outranks the name. With IsSender 1 the speaker is
  // SELF even if the row names 林夏; with 0 the name stays, or OTHER where there is none.
  if (row.has('usertype')) speaker = Number(row.get('usertype')) === 1 ? SELF : ASSISTANT
  else if (isSelf !== undefined) speaker = isYes(isSelf) ? SELF : speaker || OTHER
  if (!speaker || unspoken.test(speaker)) return []
  // Taken from the raw content, because `wordsOf` has already dropped the thinking parts. A
  // thinking field of the row's own comes first.
  const thoughts = listOf(row.get('content'), (part) => textOf(recordOf(part).thinking) || undefined)
  return [{ speaker, content, at, thinking: wordsOf(pick('thinking') ?? thoughts) || undefined }]
}

/**
 * Takes parsed lists as well as the stream of CSV records, which is drawn one row at a time.
 */
export async function messagesOfRows(rows: Iterable<unknown> | AsyncIterable<unknown>): Promise<Message[]> {
  const messages: Message[] = []
  for await (const row of rows) {
    for (const message of messagesOfRow(row)) addMessage(messages, message)
    await breathe()
  }
  return messages
}

/** An export that keeps every edit and retry as a tree: the messages on the branch that was shown last. */
async function shownBranch(mapping: Fields, current: unknown): Promise<Fields[]> {
  const nodeOf = (id: unknown) => fieldsOf(mapping[String(id)])
  // With a known current node the way leads up through the parents. Otherwise it starts at a node
  // whose parent isn't in the mapping and takes the last child each time.
  const isBackwards = Boolean(nodeOf(current))
  const root = () => Object.values(mapping).find((node) => !nodeOf(recordOf(node).parent))
  const branch = new Set<Fields>()
  let node = isBackwards ? nodeOf(current) : fieldsOf(root())
  // The set keeps the order of the walk and also ends it if the links run in a circle.
  while (node && !branch.has(node)) {
    branch.add(node)
    node = nodeOf(isBackwards ? node.parent : listOf(node.children).at(-1))
    await breathe()
  }
  const messages = [...branch].map(({ message }) => recordOf(message))
  return isBackwards ? messages.reverse() : messages
}

/** What a node of such a tree says and thinks, in order. */
function piecesOf(message: Fields): { kind: string; text: string }[] {
  if (Array.isArray(message.fragments)) {
    return message.fragments
      .map(recordOf)
      .map(({ type, content }) => ({ kind: textOf(type), text: textOf(content) }))
  }
  const { content_type, thoughts, parts } = recordOf(message.content)
  // Must come before the check of the role, since a node of thoughts may name no author.
  if (content_type === 'thoughts') return [{ kind: 'THINK', text: wordsOf(thoughts) }]
  const isForTool = (message.recipient ?? 'all') !== 'all'
  if (isForTool || recordOf(message.metadata).is_visually_hidden_from_conversation) return []
  const { role } = recordOf(message.author)
  if (role !== 'user' && role !== 'assistant') return []
  return [{ kind: role === 'user' ? 'REQUEST' : 'RESPONSE', text: wordsOf(parts) }]
}

async function readTree(mapping: Fields, current: unknown) {
  const messages: Message[] = []
  let source = 'chatgpt'
  // Thinking may stand in a node before its answer, so it is held across nodes. The next answer
  // takes it, and a question clears it so that it can't slip to a later answer. Empty text changes
  // nothing.
  let thinking: string | undefined
  for (const message of await shownBranch(mapping, current)) {
    if (message.fragments) source = 'deepseek'
    const at = momentOf(message.create_time ?? message.inserted_at)
    for (const { kind, text } of piecesOf(message)) {
      const content = text.trim()
      if (!content) continue
      if (kind === 'THINK') thinking = content
      if (kind === 'REQUEST') messages.push({ speaker: SELF, content, at })
      if (kind === 'RESPONSE') messages.push({ speaker: ASSISTANT, content, at, thinking })
      if (kind === 'REQUEST' || kind === 'RESPONSE') thinking = undefined
    }
    await breathe()
  }
  return { source, messages }
}

const innerOf = (record: Fields) =>
  listNames.map((name) => record[name]).find((value) => value && typeof value === 'object')

/**
 * Lets a caller tell a list of conversations from a list of messages by one item: { role, content
 * } is none, { messages: [] } is one.
 */
export function isConversation(value: unknown) {
  const record = recordOf(value)
  return (
    Array.isArray(value) || Boolean(record.mapping ?? record.chat_messages) || Array.isArray(innerOf(record))
  )
}

/** Every conversation in a value, however it is wrapped. `head` is the record around a list. */
export async function conversationsIn(value: unknown, head: Fields = {}, depth = 0): Promise<Conversation[]> {
  if (!value || depth > DEEPEST) return []
  await breathe()
  const made = (about: Fields, source: string, messages: Message[]): Conversation[] => {
    // Without a time of its own, a conversation takes that of its first message.
    const createdAt = momentOf(about.created_at ?? about.create_time ?? about.inserted_at) ?? messages[0]?.at
    return messages.length ? [{ title: textOf(about.title ?? about.name), source, createdAt, messages }] : []
  }
  if (Array.isArray(value)) {
    // The first item decides for the whole list. If it is a plain row, all items are read as
    // messages of one conversation, titled by `head`.
    if (!isConversation(value[0])) return made(head, 'generic', await messagesOfRows(value))
    const found: Conversation[][] = []
    for (const item of value) found.push(await conversationsIn(item, {}, depth + 1))
    return found.flat()
  }
  const record = recordOf(value)
  const mapping = fieldsOf(record.mapping)
  if (mapping) {
    const { source, messages } = await readTree(mapping, record.current_node)
    return made(record, source, messages)
  }
  if (Array.isArray(record.chat_messages))
    return made(record, 'claude', await messagesOfRows(record.chat_messages))
  // The record goes along as `head`, so { title, messages: [...] } keeps its title. If nothing is
  // wrapped inside, the next call gets undefined and returns an empty list.
  return conversationsIn(innerOf(record), record, depth + 1)
}
