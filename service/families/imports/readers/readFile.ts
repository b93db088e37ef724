import { Refusal } from '../../../guards/refusal.ts'
import { workQueue } from '../../../workQueue.ts'
import { breathe } from '../breathe.ts'
import {
  assertFit,
  type Conversation,
  type Message,
  type Reading,
  tooMuch,
  unreadable,
} from './conversation.ts'
import { decodeText } from './decode.ts'
import { readPage } from './page.ts'
import { conversationsIn, isConversation } from './records.ts'
import { jsonReader } from './slicedJson.ts'
import { readTable } from './table.ts'
import { readTalk } from './talk.ts'
import { isZip, leavesFolder, unzip } from './zip.ts'

export const nothingFound = () => unreadable('文件里没有聊天记录')

const titleOf = (fileName: string) =>
  fileName === 'paste.txt' ? '' : (fileName.split(/[/\\]/).at(-1) ?? '').replace(/\.\w+$/, '')

const single = (fileName: string, source: string, messages: Message[]): Conversation[] =>
  messages.length ? [{ title: titleOf(fileName), source, createdAt: messages[0]?.at, messages }] : []

/** One value, or one on each line. Of a list of conversations only one at a time is in memory as JSON. */
async function readJson(pieces: Iterable<string>, isList: boolean) {
  const reader = jsonReader(pieces)
  const found: Conversation[][] = []
  const rows: unknown[] = []
  let areConversations: boolean | undefined
  while (reader.hasMore())
    for await (const item of reader.items()) {
      areConversations ??= isConversation(item)
      if (areConversations) {
        found.push(await conversationsIn(item, {}, 1))
        reader.forget()
      } else rows.push(item)
    }
  if (areConversations) return found.flat()
  return conversationsIn(isList || rows.length > 1 ? rows : rows[0])
}

/** For `.catch`, where one unreadable part among several is passed over. */
function ignoreRefusal(failure: unknown): undefined {
  if (!(failure instanceof Refusal)) throw failure
}

async function readPlain(fileName: string, text: string): Promise<Reading> {
  const conversations = single(fileName, 'text', await readTalk(text))
  return conversations.length ? { conversations } : { conversations, prose: text }
}

async function readHtml(fileName: string, html: string): Promise<Reading> {
  const { messages, text, scripts } = await readPage(html)
  for (const script of scripts) {
    const start = script.search(/\[\s{0,200}\{\s{0,200}"/)
    const data =
      start < 0
        ? undefined
        : await jsonReader([script.slice(start)])
            .next()
            .catch(ignoreRefusal)
    const conversations = await conversationsIn(data)
    if (conversations.length) return { conversations }
  }
  return messages.length > 1
    ? { conversations: single(fileName, 'generic', messages) }
    : readPlain(fileName, text.trim())
}

/** In characters. Unlike JSON, such a text is held and read in one piece. */
const LONGEST_TEXT = 40_000_000

function startOf(pieces: Iterable<string>) {
  for (const piece of pieces) if (piece.trim()) return piece.trimStart().slice(0, 200)
  throw nothingFound()
}

async function joined(pieces: Iterable<string>) {
  const held: string[] = []
  let length = 0
  for (const piece of pieces) {
    length += piece.length
    if (length > LONGEST_TEXT) throw tooMuch()
    held.push(piece)
    await breathe()
  }
  return held.join('').trim()
}

/** Goes by the content where that is plain, and else by the ending of the name. */
async function readText(fileName: string, pieces: Iterable<string>): Promise<Reading> {
  const start = startOf(pieces)
  if (/\.jsonl?$/i.test(fileName) || /^(\[\s*)?\{\s*"/.test(start))
    return { conversations: await readJson(pieces, start.startsWith('[')) }
  const text = await joined(pieces)
  if (/\.html?$/i.test(fileName) || /^<(!doctype html|html)/i.test(start)) return readHtml(fileName, text)
  if (/\.[ct]sv$/i.test(fileName))
    return { conversations: single(fileName, 'generic', await readTable(text)) }
  return readPlain(fileName, text)
}

/** An assistant's export holds its conversations twice, as data and as a page, beside files about the account. */
function chatFiles(names: string[]) {
  const readable = names.filter(
    (name) => /\.(jsonl?|txt|md|csv|html?)$/i.test(name) && !/(^|\/)(\.|__MACOSX)/.test(name),
  )
  const exported = readable.filter((name) => /(^|\/)conversations(-\d+)?\.jsonl?$/i.test(name))
  return exported.length ? exported : readable
}

async function readZip(zip: Uint8Array): Promise<Reading> {
  const found: Conversation[][] = []
  let firstFailure: unknown
  for await (const { name, bytes } of unzip(zip, chatFiles)) {
    try {
      found.push((await readText(name, await decodeText(bytes))).conversations)
    } catch (failure) {
      ignoreRefusal(failure)
      firstFailure ??= failure
    }
    assertFit(found.flat())
  }
  const conversations = found.flat()
  if (conversations.length === 0) throw firstFailure ?? unreadable('压缩包里没有聊天记录')
  return { conversations }
}

const oneByOne = workQueue()

/** Reads a pasted text like a file of that name. */
export const readPasted = (fileName: string, text: string) => oneByOne(() => readText(fileName, [text]))

/** Reads an uploaded file in slices, or refuses it with the reason. */
export async function readFile(fileName: string, bytes: Uint8Array): Promise<Reading> {
  if (leavesFolder(fileName)) throw unreadable('文件名不安全，请改名后再导入')
  if (bytes.length === 0) throw unreadable('文件是空的')
  return oneByOne(async () => {
    const reading = isZip(bytes) ? await readZip(bytes) : await readText(fileName, await decodeText(bytes))
    assertFit(reading.conversations)
    return reading
  })
}
