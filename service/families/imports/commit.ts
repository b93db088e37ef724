/*
 * Turns chosen conversations into archives and, if asked, characters, with fewAtOnce running the
 * work on each. A conversation's character is made first, then its messages are hashed and, unless
 * the account has that digest, written page by page. The tasks share one result, in which they
 * count what was imported, skipped or failed. A ModelFailure costs just its own conversation,
 * while other errors are thrown on.
 */
import { createHash } from 'node:crypto'
import type { ArchivedMessage, CommitResult } from '../../../contract/characters/imports.ts'
import { deriveSlug, freeSlug } from '../../../contract/characters/slugs.ts'
import { ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import { endedCharacters } from '../../store/archive/endedCharacters.ts'
import { characterRows } from '../../store/characters/characterRows.ts'
import { skills } from '../../store/characters/skills.ts'
import { ARCHIVE_PAGE, chatArchives } from '../../store/chats/chatArchives.ts'
import { firstCharacters } from '../../text.ts'
import { chatAnalyst, fewAtOnce } from './analysis.ts'
import { breathe } from './breathe.ts'
import { ASSISTANT, type Conversation, type Message, SELF } from './readers/conversation.ts'
import { transcriptOf } from './transcript.ts'

/** One commit may make many characters, so each gets a shorter analysis than the wizard's. */
const CHUNKS_FOR_EACH = 4
const LONGEST_NAME = 30

/** Where nobody is marked as the user, it is whoever speaks first to somebody else. */
function sidesOf(messages: Message[]) {
  const has = (name: string) => messages.some(({ speaker }) => speaker === name)
  // An assistant who speaks first is passed over. If nobody but the assistant speaks, there is no
  // user.
  const user = has(SELF) ? SELF : messages.find(({ speaker }) => speaker !== ASSISTANT)?.speaker
  // With 小夏 and AI speaking and no 我, the user is 小夏 and the assistant AI. A chat with the user
  // alone gives an empty name.
  return { user, assistant: messages.find(({ speaker }) => speaker !== user)?.speaker ?? '' }
}

/** An archive knows two sides only, so whoever else speaks is named in the words. */
const wordsOf = ({ speaker, content }: Message, sides: (string | undefined)[]) =>
  sides.includes(speaker) || !speaker ? content : `${speaker}：${content}`

/** Keeps conversations as archives, and with `makesCharacters` also makes a character of each. */
export async function commitConversations(
  service: Service,
  account: number,
  conversations: Conversation[],
  makesCharacters: boolean,
): Promise<CommitResult> {
  const { store, now } = service
  const archives = store.use(chatArchives)
  const result: CommitResult = { imported: 0, skipped: 0, failed: 0, created: [] }
  let failure: ModelFailure | undefined

  async function archive({ title, source, createdAt, messages }: Conversation) {
    const hash = createHash('sha256')
    for (const { speaker, content } of messages) {
      // The zero characters mark where each part ends, so "ab" with "c" differs from "a" with
      // "bc". Title, source and times stay out: a renamed chat still counts as the same.
      hash.update(`${speaker}\0${content}\0`)
      await breathe()
    }
    const digest = hash.digest('hex')
    if (archives.has(account, digest)) return false
    const { user, assistant } = sidesOf(messages)
    // Anyone who isn't the user gets the assistant's role, third speakers included.
    const archived = (message: Message): ArchivedMessage => ({
      role: message.speaker === user ? 'user' : 'assistant',
      content: wordsOf(message, [user, assistant]),
      thinking: message.thinking,
    })
    const id = archives.begin(account, {
      digest,
      title,
      source,
      assistant_name: assistant,
      message_count: messages.length,
      created_at: createdAt ?? null,
      imported_at: now(),
    })
    try {
      for (let start = 0; start < messages.length; start += ARCHIVE_PAGE) {
        // The start moves in steps of ARCHIVE_PAGE, so the division gives whole page numbers 0, 1,
        // 2 and so on.
        archives.addPage(id, start / ARCHIVE_PAGE, messages.slice(start, start + ARCHIVE_PAGE).map(archived))
        await breathe()
      }
      archives.finish(id)
    } catch (thrown) {
      // Takes back the half-written archive before the error goes on, so a retry doesn't meet its
      // digest.
      archives.remove(account, id)
      throw thrown
    }
    return true
  }

  async function makeCharacter({ title, messages }: Conversation) {
    const name = firstCharacters(title, LONGEST_NAME)
    const { persona, memory, summary } = await chatAnalyst(service, account).analyse(
      { name, basic_info: '', impression: '' },
      await transcriptOf(messages),
      { mostChunks: CHUNKS_FOR_EACH },
    )
    // A device that still shows a deleted character would take one with its slug for it
    const isTaken = (slug: string) =>
      store.use(characterRows).idOf(account, slug) !== undefined ||
      store.use(endedCharacters).find(account, slug) !== undefined
    // Nothing is awaited from here until the character is added, so another conversation of the
    // same commit can't take the slug in between.
    const slug = freeSlug(deriveSlug(name, now()), isTaken)
    store.use(skills).add(account, slug, { name, persona, memory, signature: summary.slice(0, 200) }, now())
    result.created.push({ name })
  }

  await fewAtOnce(conversations, async (conversation) => {
    try {
      // Comes first so that a failing model leaves no archive behind. A character is made even
      // where the archive then turns out to exist.
      if (makesCharacters) await makeCharacter(conversation)
      const outcome = (await archive(conversation)) ? 'imported' : 'skipped'
      result[outcome]++
    } catch (thrown) {
      if (!(thrown instanceof ModelFailure)) throw thrown
      failure = thrown
      result.failed++
    }
  })
  // If every conversation failed, the error itself is thrown and the caller can let the job be
  // tried again. After a partial success the failures are just counted.
  if (failure && result.failed === conversations.length) throw failure
  return result
}
