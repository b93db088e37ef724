import { shallowRef } from 'vue'
import { showToast } from '../../shell/notices/notices.ts'
import { starFromText } from '../cards/cardTexts.ts'
import { privateChatClient } from '../privateChatClient.ts'
import { historyExchange } from './historyExchange.ts'
import { historyStorage } from './historyStorage.ts'
import {
  attachMusicCards,
  liftImages,
  messagesOf,
  type NewMessage,
  newMessageId,
  type PrivateMessage,
  stampMissingTimes,
} from './privateMessage.ts'

declare global {
  interface Window {
    /** The open chat has got the messages that the service delivered while it was closed. */
    __backendHistoryLoaded?: boolean
  }
}

function createHistory(agentId: string) {
  const storage = historyStorage(agentId)
  const messages = shallowRef<PrivateMessage[]>([])
  /** The stored text as of the last read or write, to detect changes by backups or the home screen. */
  let storedText: string | undefined
  let isUnsaved = false
  let agentName = ''
  const listeners = new Set<(message: PrivateMessage) => void>()

  function withCards(list: PrivateMessage[]) {
    return attachMusicCards(list).map((message) => {
      const star =
        message.role === 'user' && !message.star && starFromText(message.content, agentId, agentName)
      return star ? { ...message, star } : message
    })
  }

  function change(list: PrivateMessage[]) {
    messages.value = list
    // It went with its agent, and what still arrives doesn't bring it back
    if (storedText !== undefined && storage.text() === undefined) return
    const outcome = storage.write(list)
    storedText = storage.text()
    if (outcome === 'failed' && !isUnsaved) showToast('本机存储空间不足，新的聊天记录暂时无法保存', 'error')
    isUnsaved = outcome === 'failed'
  }

  const service = historyExchange({
    agentId,
    storage,
    messages,
    change,
    add: (list, received) =>
      [...list, ...withCards(stampMissingTimes(received, nextTime()))].sort(
        (one, other) => one.id - other.id,
      ),
  })

  function readStored() {
    const text = storage.text()
    if (text === storedText) return
    storedText = text
    const stored = liftImages(messagesOf(storage.parse(text)))
    const lacksTimes = stored.some(({ ts }) => !ts)
    const list = withCards(lacksTimes ? stampMissingTimes(stored, Date.now()) : stored)
    if (lacksTimes) change(list)
    else messages.value = list
  }

  /** Always later than the last message, also one that was cleared: the order of the ids is that of the list. */
  const nextTime = () =>
    Math.max(
      Date.now(),
      (messages.value.at(-1)?.ts ?? 0) + 1,
      Math.floor(storage.removals().cleared / 1000) + 1,
    )

  function noteRemoved(ids: number[]) {
    const removals = storage.removals()
    storage.setRemovals({ ...removals, removed: [...removals.removed, ...ids] })
    service.tellSoon()
  }

  /** Of a reply that broke off the whole version comes later: without these bubbles. */
  function noteRemovedWords(bubbles: PrivateMessage[]) {
    const removals = storage.removals()
    const words = bubbles
      .filter(({ content }) => content)
      .map(({ id, content }) => ({
        after: messages.value.findLast((message) => message.role === 'user' && message.id < id)?.id ?? 0,
        words: content,
      }))
    storage.setRemovals({ ...removals, words: [...removals.words, ...words] })
  }

  /** Ends the arrival of a reply, and gives those of its bubbles that are still there. */
  function takeArrived(bubbles: PrivateMessage[]) {
    const ids = new Set(bubbles.map(({ id }) => id))
    for (const id of ids) service.arriving.delete(id)
    return new Set(messages.value.filter(({ id }) => ids.has(id)))
  }

  return {
    /** Oldest first. A change replaces the list and the changed message. */
    messages,
    nextTime,
    isReplyDue: service.isReplyDue,
    /** Bubbles of a reply stand there already, and its end is on the way. */
    isArriving: () => service.arriving.size > 0,
    has: (wanted: number | undefined) => messages.value.some(({ id }) => id === wanted),

    /** Shows the stored list at once, and makes it one with the service's when that has come. */
    async loadPrivateHistory(name: string) {
      agentName = name
      readStored()
      await service.compare()
    },

    async loadPushedMessages() {
      try {
        const pushed = service.messagesFrom(await privateChatClient.pushedMessages(agentId))
        service.receive(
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

    /**
     * A message that the service has written too names the service's own in `instead`; the list is empty while the reply
     * is still arriving. `replyArrived` or `replyBrokeOff` ends that.
     */
    append(...added: NewMessage[]): PrivateMessage[] {
      const first = nextTime()
      const known = new Set(messages.value.map(({ id }) => id))
      const complete = attachMusicCards(
        added
          .filter(({ instead = [] }) => !instead.some((id) => known.has(id)))
          .map((message, place) => {
            const ts = message.ts ?? first + place
            return { ...message, ts, id: service.newId(ts) }
          }),
      )
      if (complete.length === 0) return complete
      for (const { id, instead } of complete) if (instead?.length === 0) service.arriving.add(id)
      change([...messages.value, ...complete])
      service.tellSoon(complete)
      for (const message of complete) for (const listener of listeners) listener(message)
      return complete
    },

    /** The service keeps the reply as `written`, if at all; the bubbles on the screen take its place. */
    replyArrived(bubbles: PrivateMessage[], written: number[] = []) {
      const arrived = takeArrived(bubbles)
      const own = new Set(written)
      const instead = written.length ? written : undefined
      if (messages.value.some(({ id }) => own.has(id)))
        change(messages.value.filter((message) => !arrived.has(message)))
      else if (arrived.size)
        change(messages.value.map((message) => (arrived.has(message) ? { ...message, instead } : message)))
      else if (instead) noteRemoved(instead) // The user took the message back meanwhile
      service.tellSoon([...arrived])
    },

    /** What came of the reply stays until the service gives all of it, unless a repeat brings it from its beginning. */
    replyBrokeOff(bubbles: PrivateMessage[], isRepeated: boolean) {
      const arrived = takeArrived(bubbles)
      const kept = new Set([...arrived].map(({ id }) => id))
      if (!isRepeated) noteRemovedWords(bubbles.filter(({ id }) => !kept.has(id)))
      if (isRepeated && arrived.size) change(messages.value.filter((message) => !arrived.has(message)))
      service.compareSoon()
    },

    /** Tells of every message that is said from now on, never of loaded ones. Gives the function that ends this. */
    onAppend(listener: (message: PrivateMessage) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    update(id: number, fields: Partial<NewMessage>) {
      change(messages.value.map((message) => (message.id === id ? { ...message, ...fields } : message)))
      service.tellSoon(messages.value.filter((message) => message.id === id))
    },

    /** Nothing more comes for this message, so that it need not be sent again. */
    settle(id: number | undefined) {
      if (messages.value.some((message) => message.id === id && message.isAwaited))
        change(
          messages.value.map((message) =>
            message.id === id ? { ...message, isAwaited: undefined } : message,
          ),
        )
    },

    /** On all devices. */
    remove(gone: PrivateMessage[]) {
      if (gone.length === 0) return
      const ids = new Set(gone.map(({ id }) => id))
      // The service's version of the reply still holds the words
      const own = new Set(gone.flatMap(({ instead = [] }) => instead))
      change(
        messages.value
          .filter(({ id }) => !ids.has(id))
          .map((message) =>
            message.instead?.some((id) => own.has(id)) ? { ...message, instead: undefined } : message,
          ),
      )
      noteRemovedWords(gone.filter(({ id, instead }) => instead?.length === 0 && !service.arriving.has(id)))
      noteRemoved([...ids, ...own])
    },

    /** For what the service hasn't heard of since an earlier visit. The chat need not be loaded. */
    tellRemoved: () => service.tellSoon(),

    clear() {
      const cleared = newMessageId(nextTime())
      messages.value = []
      storage.erase()
      storedText = undefined
      storage.setRemovals({ removed: [], cleared, words: [] })
      service.tellSoon()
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
