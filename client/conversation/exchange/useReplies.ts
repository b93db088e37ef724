import {
  chatTsToMillis,
  type SkillMessage,
  type SkillSendReply,
  skillMessagesOf,
} from '../../../contract/chat/chat.ts'
import { sleep } from '../../kit/time.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { albumstore } from '../../shell/stores/album.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { waitForPictures } from '../chatkit/window/waitForPictures.ts'
import { type ChatEntry, entryOf, isServiceStamp } from '../entries.ts'
import type { ChatState } from '../useChatState.ts'
import { makeVoiceReply } from '../voice/voiceReply.ts'
import { adoptStamps, greetingIn, lastReplyStamp, newReplies } from './history.ts'
import { bubblesOf, liftImageMarkup, splitImageMessages, withoutVoiceMarks } from './replyText.ts'

const PAUSE_MS = 1200
const PAUSE_MORE_MS = 800

const pause = () => sleep(PAUSE_MS + Math.random() * PAUSE_MORE_MS)

const cleaned = (message: SkillMessage) =>
  liftImageMarkup({ ...message, content: withoutVoiceMarks(message.content) })

/** Puts replies into the list, one after another as a person sends them. */
export function useReplies(chat: ChatState) {
  /** Replies queued for display, so that another response doesn't add them again. */
  let arriving: SkillMessage[] = []
  let last: Promise<unknown> = Promise.resolve()

  /** The history as the service has it now; undefined when it can't be had. */
  const readHistory = async () =>
    skillMessagesOf(await apiClient.getChatHistory(chat.slug).catch(() => undefined))

  /** Whether a failed message did reach the service and only the response was lost; undefined when nobody can tell. */
  async function hasArrived(own: ChatEntry): Promise<boolean | undefined> {
    const history = await readHistory()
    if (history) adoptStamps(chat.messages.value, history)
    return history && !own._isLocal
  }

  /** The replies of a fresh history that aren't shown yet. */
  function unseenReplies(history: SkillMessage[], own?: ChatEntry) {
    adoptStamps(chat.messages.value, history, own)
    return newReplies(history, [...chat.messages.value, ...arriving], own)
  }

  /** The replies taken from the response itself, for when the history can't be read. */
  function repliesOf({ reply, assistant_ts }: SkillSendReply): SkillMessage[] {
    const whole = cleaned({ role: 'assistant', content: reply, ts: assistant_ts })
    const shown = chat.messages.value.at(-1)
    if (shown?.role === 'assistant' && shown.content === whole.content) return []
    const { role, ts } = whole
    const bubbles = bubblesOf(whole.content, chat.isNoSplit.value === true)
    const last = bubbles.length - 1
    return bubbles.map((content, place) => (place === last ? { ...whole, content } : { role, ts, content }))
  }

  async function speak(replies: SkillMessage[], stamp: SkillSendReply['assistant_ts']) {
    const spoken = [...replies]
    try {
      for (const [place, reply] of replies.entries()) {
        if (reply.voice && !chat.isLeft()) spoken[place] = await makeVoiceReply(chat.slug, reply, '', stamp)
      }
    } catch {
      // Without a voice the reply is shown as text
    }
    return spoken
  }

  /** Before what the user has sent `since` a moment, else at the end. */
  function add(reply: ChatEntry, since: number) {
    const { value: shown } = chat.messages
    const next = shown.findIndex(
      ({ role, ts, _drawnAs = ts }) => role === 'user' && chatTsToMillis(_drawnAs) >= since,
    )
    if (next < 0) chat.append(reply)
    else chat.replace(shown.toSpliced(next, 0, reply))
  }

  async function deliver(
    replies: SkillMessage[],
    stamp: SkillSendReply['assistant_ts'],
    loadsBefore: number,
    since: number,
    own?: ChatEntry,
  ) {
    // A message taken back meanwhile, or a cleared chat, takes its replies along
    const isTakenBack = () =>
      own && !chat.messages.value.some(({ role, ts }) => role === own.role && ts === own.ts)
    const pictures = replies.flatMap(({ images = [] }) => images)
    await waitForPictures(pictures)
    const entries = splitImageMessages(await speak(replies, stamp))
    for (const [place, entry] of entries.entries()) {
      if (place > 0) await pause()
      if (chat.isLeft() || isTakenBack()) break
      // A reload in between has brought it already
      const shown = chat.loads.value > loadsBefore && chat.messages.value.find(({ ts }) => ts === entry.ts)
      const reply = shown || entryOf({ ...entry, _isLocal: !isServiceStamp(entry.ts) })
      chat.joined.readNewReply?.(reply)
      if (shown) continue
      add(reply, since)
      chat.scrollToLatest()
    }
    keepPictures(pictures)
  }

  function keepPictures(pictures: string[]) {
    const sourceName = chat.character.name
    albumstore.add(pictures.map((imageUrl) => ({ imageUrl, sourceType: 'rerev', sourceName })))
  }

  /** Queues replies, so that those of different responses never interleave. */
  function queue(
    replies: SkillMessage[],
    stamp?: SkillSendReply['assistant_ts'],
    since = Infinity,
    own?: ChatEntry,
  ) {
    arriving = [...arriving, ...replies]
    const loadsBefore = chat.loads.value
    const delivered = last.then(() => deliver(replies, stamp, loadsBefore, since, own))
    last = delivered
      .catch(() => {}) // The caller gets the rejection; the queue goes on
      .then(() => {
        arriving = arriving.filter((reply) => !replies.includes(reply))
      })
    return delivered
  }

  /** Shows the reply to a send; resolves once its last bubble is shown. */
  async function takeReply(answer: SkillSendReply, own: ChatEntry) {
    const history = await readHistory()
    const replies = history?.length ? unseenReplies(history, own).map(cleaned) : repliesOf(answer)
    await queue(replies, answer.assistant_ts ?? (history && lastReplyStamp(history)), Infinity, own)
    void refreshCredits()
  }

  /**
   * Shows a greeting, taken from the history if the service stored it there. What the user has sent since it was asked for
   * stands after it, as in the history.
   */
  async function takeGreeting(content: string, askedAt: number) {
    const history = (await readHistory()) ?? []
    const kept = greetingIn(history, [...chat.messages.value, ...arriving], content).map(cleaned)
    const greeting = kept.length ? kept : [{ role: 'assistant' as const, content, ts: Date.now() }]
    await queue(greeting, undefined, Math.floor(askedAt / 1000) * 1000) // The stamps may count whole seconds
  }

  return { readHistory, hasArrived, unseenReplies, takeReply, takeGreeting }
}

export type Replies = ReturnType<typeof useReplies>
