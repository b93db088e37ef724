/*
 * Imports chats in two steps. Parsing turns an upload or pasted text into conversations, puts them
 * in an in-memory job and answers with the job's id and a numbered list. Committing sends that id
 * back with the chosen numbers, and the conversations go to commitConversations. Both routes share
 * the jobs map, and a job answers to the account that opened it. The other routes list, page and
 * delete stored archives without touching the jobs.
 */
import { randomUUID } from 'node:crypto'
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import type {
  ChatArchive,
  ChatArchiveDetail,
  CommitResult,
  ParsedConversation,
} from '../../../contract/characters/imports.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedForm, checkedQuery, formFile, wholeNumber } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { RowId } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { chatArchives } from '../../store/chats/chatArchives.ts'
import { commitConversations } from './commit.ts'
import { type Conversation, unreadable } from './readers/conversation.ts'
import { readFile, readPasted } from './readers/readFile.ts'

/** A parsed export waits in memory only: what the user doesn't choose is never stored. */
const JOB_KEPT_MS = 60 * 60_000
/**
 * Counted for each account over jobs without a commit result: opening a fourth drops the oldest of
 * them.
 */
const MOST_OPEN_JOBS = 3
/** What all parsed exports together may take, in bytes. The newest one is kept whatever it takes. */
const MOST_KEPT = 120 * 1024 * 1024
/**
 * Limits a parse and the ids of a commit alike, so whatever was listed can also be chosen in one
 * go.
 */
const MOST_CONVERSATIONS = 10_000
const LONGEST_TITLE = 100

const Upload = v.object({ file: formFile })
const Pasted = v.object({ text: v.pipe(v.string(), v.trim()), filename: v.optional(v.string(), 'paste.txt') })
/**
 * The ids are positions in the parsed list, and may repeat here since the commit removes
 * duplicates. The names are keyed by the same positions.
 */
const Commit = v.object({
  job_id: v.string(),
  ids: v.pipe(v.array(v.pipe(v.number(), v.integer())), v.minLength(1), v.maxLength(MOST_CONVERSATIONS)),
  mode: v.picklist(['archive', 'character']),
  names: v.optional(v.record(v.string(), v.string()), {}),
})
const Page = v.object({ id: RowId, offset: wholeNumber(0, 0, 1e9), limit: wholeNumber(100, 1, 500) })
const Named = v.object({ id: RowId })

interface Job {
  account: number
  conversations: Conversation[]
  /**
   * Measured once, at parsing. It isn't lowered when the conversations are let go, but it counts
   * only while the job has no result.
   */
  size: number
  /** The first commit, whose result every repeat gets. */
  result?: Promise<CommitResult>
  /** What the first commit was asked for. */
  asked?: string
}

/** Roughly, in memory. */
const sizeOf = (conversations: Conversation[]) =>
  conversations.reduce(
    (sum, { messages }) => messages.reduce((size, { content }) => size + 150 + 2 * content.length, sum),
    0,
  )

const noArchive = () => new Refusal(404, '没有这份档案')
/**
 * Null, undefined and 0 all give undefined, which leaves the field out of the JSON.
 */
const timeOf = (moment?: number | null) => (moment ? new Date(moment).toISOString() : undefined)
/**
 * A blank title falls back to the first 20 UTF-16 units of the first message, and to an empty
 * string where there is no message.
 */
const titleOf = ({ title, messages }: Conversation) =>
  title.trim().slice(0, LONGEST_TITLE) || (messages[0]?.content ?? '').slice(0, 20).replace(/\s+/g, ' ')

async function readRequest(c: Context) {
  if (c.req.header('content-type')?.startsWith('multipart/')) {
    const { file } = await checkedForm(c, Upload, { error: '请选择要导入的文件' })
    return readFile(file.name, file.bytes)
  }
  const { text, filename } = await checkedBody(c, Pasted, { large: true })
  // Cut from the front, so that a long name keeps its extension.
  return readPasted(filename.slice(-200), text)
}

/** Conversations held with other assistants, and their archives: /api/chat-import/. */
export function chatImport(service: Service) {
  const archives = service.store.use(chatArchives)
  // The map's insertion order is the jobs' age, which openJob relies on to drop the oldest first.
  const jobs = new Map<string, Job>()
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)

  function openJob(account: number, conversations: Conversation[]) {
    const id = randomUUID()
    jobs.set(id, { account, conversations, size: sizeOf(conversations) })
    // Committed jobs go after the hour too, and repeats then get the 404. Without unref the timer
    // would keep the process from exiting.
    setTimeout(() => jobs.delete(id), JOB_KEPT_MS).unref()
    const open = [...jobs].filter(([, job]) => job.account === account && !job.result)
    for (const [oldId] of open.slice(0, -MOST_OPEN_JOBS)) jobs.delete(oldId)
    let kept = 0
    // Goes from the newest job to the oldest, over all accounts. With uncommitted jobs of 50, 40
    // and 60 MB the sums are 50, 90 and 150, so the third is dropped. Its size stays in the sum,
    // so older uncommitted ones go as well.
    for (const [oldId, { size, result }] of [...jobs].reverse()) {
      kept += result ? 0 : size
      if (kept > MOST_KEPT && oldId !== id && !result) jobs.delete(oldId)
    }
    return id
  }

  routes.post('/parse', async (c) => {
    const { conversations, prose } = await readRequest(c)
    if (prose !== undefined) throw unreadable('没有认出对话，请用「我：」「AI：」这样的标记写明说话人')
    if (conversations.length > MOST_CONVERSATIONS)
      throw unreadable(`对话太多了，一次最多 ${MOST_CONVERSATIONS} 段`)
    const listed = conversations.map(
      (conversation, idx): ParsedConversation => ({
        idx,
        title: titleOf(conversation),
        source: conversation.source,
        message_count: conversation.messages.length,
        created_at: timeOf(conversation.createdAt),
      }),
    )
    c.header('cache-control', 'no-store') // Not stored for repeats: the job doesn't survive a restart
    return c.json({ job_id: openJob(c.get('account'), conversations), conversations: listed })
  })

  routes.post('/commit', async (c) => {
    const { job_id, ids, mode, names } = await checkedBody(c, Commit, { large: true })
    const job = jobs.get(job_id)
    // An unknown id has no account, so it gets the same answer as another account's job.
    if (job?.account !== c.get('account')) throw new Refusal(404, '解析结果已过期，请重新解析')
    // Names are not compared: a repeat with other names gets the first result. The ids are
    // compared as sent, so [0] and [0, 0] differ.
    const asked = JSON.stringify([mode, ids])
    if (job.result && job.asked !== asked)
      throw new Refusal(409, '这些对话已经导入过了，要换一种方式请重新解析')
    // Also waits for a commit that is still running, instead of starting a second one.
    if (job.result) return c.json(await job.result)

    const chosen = [...new Set(ids)].map((idx) => {
      const conversation = job.conversations[idx]
      if (!conversation) throw new Refusal(400, '没有这段对话')
      return { ...conversation, title: names[idx]?.trim().slice(0, LONGEST_TITLE) || titleOf(conversation) }
    })
    job.asked = asked
    // Nothing is awaited between the check for a result and this assignment, so two simultaneous
    // requests can't both start a commit.
    job.result = commitConversations(service, job.account, chosen, mode === 'character')
    try {
      const result = await job.result
      // Frees the memory. Later requests stop at the result and don't reach the emptied list.
      job.conversations = []
      return c.json(result)
    } catch (failure) {
      job.result = undefined // May be tried again
      throw failure
    }
  })

  routes.get('/list', (c) => {
    const items = archives.list(c.get('account')).map(
      ({ id, title, source, message_count, imported_at }): ChatArchive => ({
        id: String(id),
        title,
        source,
        message_count,
        imported_at: timeOf(imported_at),
      }),
    )
    return c.json({ items })
  })

  routes.get('/detail', (c) => {
    const { id, offset, limit } = checkedQuery(c, Page)
    const archive = archives.find(c.get('account'), id)
    if (!archive) throw noArchive()
    return c.json({
      id: String(id),
      title: archive.title,
      source: archive.source,
      total_messages: archive.message_count,
      created_at: timeOf(archive.created_at ?? archive.imported_at),
      assistant_name: archive.assistant_name,
      messages: archives.messages(id, offset, limit),
    } satisfies ChatArchiveDetail)
  })

  routes.delete('/detail', async (c) => {
    const { id } = await checkedBody(c, Named)
    if (!archives.remove(c.get('account'), id)) throw noArchive()
    return c.json({ success: true })
  })
  return routes
}
