import { shallowRef } from 'vue'
import { numberOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { starFromText } from '../cards/cardTexts.ts'
import { privateChatClient } from '../privateChatClient.ts'
import { historyStorage } from './historyStorage.ts'
import {
  attachMusicCards,
  liftImages,
  messagesOf,
  missingFrom,
  type NewMessage,
  nextMessageId,
  type PrivateMessage,
  stampMissingTimes,
  storedFormOf,
} from './privateMessage.ts'

declare global {
  interface Window {
    /** The agents whose history was handed to the service in this page load. */
    __agentHistoryImported?: Record<string, 1>
    /** The open chat has got the messages that the service delivered while it was closed. */
    __backendHistoryLoaded?: boolean
  }
}

/** How many of the last messages are compared with the service's copy one by one. */
const COMPARED_END = 200

function createHistory(agentId: string) {
  const storage = historyStorage(agentId)
  const messages = shallowRef<PrivateMessage[]>([])
  /** The stored text as of the last read or write, to detect changes by backups or the home screen. */
  let storedText: string | undefined
  let isUnsaved = false
  /** Removed since the last request for the service's messages, whose answer may still hold them. */
  let justRemoved = new Set<number>()
  let agentName = ''
  const listeners = new Set<(message: PrivateMessage) => void>()

  function withCards(list: PrivateMessage[]) {
    return attachMusicCards(list).map((message) => {
      const star =
        message.role === 'user' && !message.star && starFromText(message.content, agentId, agentName)
      return star ? { ...message, star } : message
    })
  }

  async function handOver() {
    window.__agentHistoryImported = { ...window.__agentHistoryImported, [agentId]: 1 }
    const removed = storage.removed()
    try {
      await privateChatClient.importHistory(
        agentId,
        messages.value.map(storedFormOf),
        removed.length ? removed : undefined,
      )
      const confirmed = new Set(removed)
      storage.setRemoved(storage.removed().filter((ts) => !confirmed.has(ts)))
    } catch {
      // The next page load hands it over again
    }
  }

  function savePrivateHistory() {
    const outcome = storage.write(messages.value)
    storedText = storage.text()
    if (outcome === 'failed' && !isUnsaved) showToast('本机存储空间不足，新的聊天记录暂时无法保存', 'error')
    isUnsaved = outcome === 'failed'
    if (outcome === 'whole' && !window.__agentHistoryImported?.[agentId]) void handOver()
  }

  function change(list: PrivateMessage[]) {
    messages.value = list
    savePrivateHistory()
  }

  function readStored() {
    const text = storage.text()
    if (text === storedText) return
    storedText = text
    const stored = liftImages(messagesOf(storage.parse(text)))
    const lacksTimes = stored.some(({ ts }) => !ts)
    messages.value = withCards(lacksTimes ? stampMissingTimes(stored, Date.now()) : stored)
    if (lacksTimes) savePrivateHistory()
  }

  function merge(received: PrivateMessage[]) {
    if (received.length === 0) return
    const removed = new Set([...justRemoved, ...storage.removed()])
    const missing = missingFrom(
      messages.value,
      received.filter(({ ts }) => !removed.has(ts)),
    )
    if (missing.length) {
      const added = withCards(stampMissingTimes(missing, nextTime()))
      change([...messages.value, ...added].sort((a, b) => a.ts - b.ts))
    }
  }

  /** What to ask of the service's copy: all of it for an empty chat, only the end for a long one. */
  function wantedRange() {
    const list = messages.value
    if (list.length + justRemoved.size === 0) return { whole: 1 as const }
    const from = list.at(-COMPARED_END)?.ts
    return from ? { from, held: list.findIndex(({ ts }) => ts >= from) } : {}
  }

  /** Always later than the last message, since messages are identified by their time. */
  const nextTime = () => Math.max(Date.now(), (messages.value.at(-1)?.ts ?? 0) + 1)

  function noteRemoved(gone: PrivateMessage[]) {
    const times = gone.map(({ ts }) => ts)
    justRemoved = new Set([...justRemoved, ...times])
    storage.setRemoved([...storage.removed(), ...times])
    void handOver()
  }

  return {
    /** Oldest first. A change replaces the list and the changed message. */
    messages,
    nextTime,

    /** Shows the stored list at once, and merges the service's copy into it when that has come. */
    async loadPrivateHistory(name: string) {
      agentName = name
      justRemoved = new Set(storage.removed())
      readStored()
      const copy = await privateChatClient.history(agentId, wantedRange()).catch(() => undefined)
      const received = messagesOf(copy?.messages)
      merge(received)
      const copied = received.length + numberOf(copy?.skipped, 0)
      const isCopyBehind = copied > 0 && copied < messages.value.length
      if (isCopyBehind && !window.__agentHistoryImported?.[agentId]) savePrivateHistory()
    },

    async loadPushedMessages() {
      try {
        const pushed = messagesOf(await privateChatClient.pushedMessages(agentId))
        merge(
          pushed
            .map(
              (item): PrivateMessage => ({
                ...item,
                role: 'assistant',
                content: item.content.trim(),
                proactive: true,
              }),
            )
            .filter(({ content, images }) => content || images?.length),
        )
      } catch (failure) {
        console.warn('The delivered messages could not be loaded', failure)
      }
    },

    append(...added: NewMessage[]): PrivateMessage[] {
      const first = nextTime()
      const stamped = added.map((message, place) => ({ ts: first + place, ...message, id: nextMessageId() }))
      const complete = attachMusicCards(stamped)
      if (complete.length) change([...messages.value, ...complete])
      for (const message of complete) for (const listener of listeners) listener(message)
      return complete
    },

    /** Tells of every message that is said from now on, never of loaded ones. Gives the function that ends this. */
    onAppend(listener: (message: PrivateMessage) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    update: (id: number, fields: Partial<NewMessage>) =>
      change(messages.value.map((message) => (message.id === id ? { ...message, ...fields } : message))),

    /** Also from the service's copy, which would bring them back at the next opening. */
    remove(gone: PrivateMessage[]) {
      if (gone.length === 0) return
      const ids = new Set(gone.map(({ id }) => id))
      messages.value = messages.value.filter(({ id }) => !ids.has(id))
      noteRemoved(gone)
      savePrivateHistory()
    },

    clear() {
      const gone = messages.value
      messages.value = []
      storage.erase()
      storedText = undefined
      noteRemoved(gone)
    },
  }
}

export type PrivateHistory = ReturnType<typeof createHistory>

const histories = new Map<string, PrivateHistory>()

/** One for each agent, outside the screens: a reply that ends after its screen has closed lands in the same list. */
export function privateHistoryOf(agentId: string): PrivateHistory {
  const history = histories.get(agentId) ?? createHistory(agentId)
  histories.set(agentId, history)
  return history
}
