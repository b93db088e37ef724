import { parseChatTs, skillMessagesOf } from '../../../contract/chat/chat.ts'
import { recordOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { at, checked } from '../../shell/requests/requestTable.ts'
import { mayRemove } from '../chatkit/mayRemove.ts'
import { forgotten } from '../chatkit/memory/forgetting.ts'
import type { ChatEntry } from '../entries.ts'
import { adoptStamps } from '../exchange/history.ts'
import { dropUnsent } from '../exchange/unsent.ts'
import type { ChatState } from '../useChatState.ts'

const RECALL_WITHIN_MS = 120_000

type Chat = Pick<ChatState, 'slug' | 'messages' | 'remove'>

const postDelete = checked(recordOf, (slug: string, { ts, role }: ChatEntry) => [
  'makes',
  'POST',
  at`/api/chat/${slug}/delete`,
  { ts, role },
])
/** A path of its own: a service that can't do it must not delete the whole message instead. */
const postPictureDelete = checked(recordOf, (slug: string, { ts, role }: ChatEntry, picture: string) => [
  'makes',
  'POST',
  at`/api/chat/${slug}/delete/picture`,
  { ts, role, picture },
])
const postForget = checked(recordOf, (slug: string, text: string, assistant_text: string) => [
  'makes',
  'POST',
  at`/api/chat/${slug}/memory/remove`,
  { text, assistant_text },
])

export function canRecall({ ts }: ChatEntry, now = Date.now()) {
  const sentAt = parseChatTs(ts)
  return sentAt !== undefined && now - sentAt.getTime() < RECALL_WITHIN_MS
}

/** Bubbles split from one stored message share its timestamp. */
const isSameMessage = (one: ChatEntry, other: ChatEntry) =>
  one === other || (one.ts !== undefined && one.ts === other.ts && one.role === other.role)

/** Gives locally added entries the service's timestamps. False when the history couldn't be read. */
async function learnStamps(chat: Chat) {
  const history = skillMessagesOf(await apiClient.getChatHistory(chat.slug).catch(() => undefined))
  if (!history) return false
  // Without the known messages the match may also lie before the first of them, as the first message of a chat does
  const known = new Set(chat.messages.value.filter(({ _isLocal }) => !_isLocal).map(({ ts }) => ts))
  adoptStamps(
    chat.messages.value,
    history.filter(({ ts }) => !known.has(ts)),
  )
  return true
}

/** A message that another device has deleted goes here, too. */
const unlessGone = (entry: ChatEntry) => (failure: unknown) => {
  if (entry._isLocal || !(failure instanceof Refusal && failure.status === 404)) throw failure
}

/** Deletes the entries one after another and gives those that are gone. The others stay, with one toast. */
async function deleteEntries(chat: Chat, entries: ChatEntry[], refused: string) {
  const areStampsKnown = entries.some(({ _isLocal }) => _isLocal) && (await learnStamps(chat))
  const gone: ChatEntry[] = []
  let problem = ''
  for (const entry of entries) {
    if (entries.find((other) => isSameMessage(other, entry)) !== entry) continue
    try {
      const isOnlyHere = entry._isLocal && !entry._isSending && areStampsKnown
      if (!isOnlyHere) await postDelete(chat.slug, entry).catch(unlessGone(entry))
      const shown = chat.messages.value.filter((other) => isSameMessage(other, entry))
      gone.push(...(shown.length ? shown : [entry]))
    } catch (failure) {
      console.error('[chat] delete', failure)
      problem ||= failureText(failure, refused)
    }
  }
  chat.remove(...gone)
  dropUnsent(chat.slug, ...gone)
  if (problem) showToast(problem, 'error')
  return gone
}

/** False when the service can't delete it alone. */
async function deletePicture(chat: Chat, message: ChatEntry, picture: string) {
  try {
    await postPictureDelete(chat.slug, message, picture)
    chat.remove(message)
  } catch (failure) {
    if (failure instanceof Refusal && failure.status === 404) return false
    showToast(failureText(failure, '删除失败'), 'error')
  }
  return true
}

/** Each picture of a message has a bubble of its own, except that the first one shares it with the words. */
export async function deleteMessage(chat: Chat, message: ChatEntry) {
  const bubbles = chat.messages.value.filter((other) => isSameMessage(other, message))
  const [picture, ...others] = message.images ?? []
  const isAlone = picture && !others.length && !message.content && bubbles.length > 1 && !message._isLocal
  if (isAlone && (await deletePicture(chat, message, picture))) return
  const pictures = bubbles.flatMap(({ images = [] }) => images)
  const hasWords = bubbles.some(({ content }) => content.trim())
  if (!(await mayRemove(pictures.length, hasWords))) return
  await deleteEntries(chat, [message], '删除失败')
}

function repliesTo(messages: ChatEntry[], message: ChatEntry) {
  const place = messages.findLastIndex((other) => isSameMessage(other, message))
  if (message.role !== 'user' || place < 0) return []
  const later = messages.slice(place + 1)
  const end = later.findIndex(({ role }) => role !== 'assistant')
  return end < 0 ? later : later.slice(0, end)
}

/** The replies that the service has written, of which the screen shows one after another. */
async function unshownReplies(chat: Chat, message: ChatEntry, shown: ChatEntry[]) {
  if (message.role !== 'user') return []
  const history = skillMessagesOf(await apiClient.getChatHistory(chat.slug).catch(() => undefined)) ?? []
  adoptStamps(chat.messages.value, history)
  return repliesTo(history, message).filter((reply) => !shown.some((other) => isSameMessage(other, reply)))
}

/** A user's message takes its replies with it, and the character forgets the exchange. */
export async function recallMessage(chat: Chat, message: ChatEntry) {
  const shown = repliesTo(chat.messages.value, message)
  const unshown = await unshownReplies(chat, message, shown)
  const gone = await deleteEntries(chat, [message, ...shown, ...unshown], '撤回失败')
  // The character has never heard of a message that was here alone
  if (message.role !== 'user' || message._isLocal || !gone.length) return
  const replies = gone.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  await forgotten(postForget(chat.slug, message.content, replies.join('\n')))
}
