/*
 * Builds one conversation: the chat state comes first, the composables for replies, paging,
 * greeting, sending and the header work on it, and the merged result is provided to the child
 * components. Loading is the centre. It runs on mount, is handed to the first words and to sending
 * so that they can repeat it, and ends by starting the greeting timer and the poll for a pending
 * reply.
 */
import { type InjectionKey, nextTick, onMounted, provide } from 'vue'
import type { AppSettings } from '../../contract/account/settings.ts'
import { listedSkillsOf, skillOf } from '../../contract/characters/skill.ts'
import { skillMessagesOf } from '../../contract/chat/chat.ts'
import { injected } from '../kit/injected.ts'
import { useLatest } from '../kit/useLatest.ts'
import { useReturn } from '../kit/useReturn.ts'
import { useTimeout } from '../kit/useTimeout.ts'
import { apiClient } from '../shell/requests/apiClient.ts'
import { at } from '../shell/requests/requestTable.ts'
import { send } from '../shell/requests/send.ts'
import { readSettings } from '../shell/settings.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import { loadUserModels, refreshCredits } from '../shell/stores/userStore.ts'
import { applyBubbleSettings } from './chatkit/bubbleLook.ts'
import { useKeyboardOpen } from './chatkit/input/useKeyboardOpen.ts'
import { useChatBackground } from './chatLook.ts'
import { useComposer } from './composer/useComposer.ts'
import { mergeHistory } from './exchange/history.ts'
import { liftImageMarkup } from './exchange/replyText.ts'
import { unsentEntries } from './exchange/unsent.ts'
import { useFirstWords } from './exchange/useFirstWords.ts'
import { useOlderMessages } from './exchange/useOlderMessages.ts'
import { usePendingReply } from './exchange/usePendingReply.ts'
import { useReplies } from './exchange/useReplies.ts'
import { useSending } from './exchange/useSending.ts'
import { useChatHeader } from './useChatHeader.ts'
import { useChatState } from './useChatState.ts'

const GREET_AFTER_MS = 800

const nothing = () => undefined

/** The state and actions of the conversation screen. Child components get them through `useChat`. */
export function useConversation(slug: string) {
  const chat = useChatState(slug)
  const replies = useReplies(chat)
  const { pollPendingReply } = usePendingReply(chat, replies)
  const { resetPaging, ...paging } = useOlderMessages(chat)
  const { hasOwnBackground, applyChatBackground } = useChatBackground(slug)
  const { requestContextGreeting, checkFollowup } = useFirstWords(chat, replies, loadConversation)
  const greeting = useTimeout()
  const latest = useLatest()

  async function loadConversation() {
    // Loads can overlap. A run that is no longer the newest stops after its requests, so late
    // answers can't overwrite fresher ones.
    const isLatest = latest.begin()
    void agentStore.loadAgents()
    // Each request turns its own failure into undefined; otherwise one failure would reject all
    // three and nothing would be shown.
    const [settings, meta, answer] = await Promise.all([
      readSettings().catch(nothing),
      apiClient.getMeta(slug).catch(nothing),
      apiClient.getChatHistory(slug).catch(nothing),
    ])
    if (!isLatest()) return
    if (settings) applySettings(settings)
    takeCharacter(meta)

    const history = skillMessagesOf(answer)
    // An undefined answer means that the request failed, which says nothing about the character.
    // Only an answer without a history is worth asking for the list of characters.
    chat.isUnknownCharacter.value = !history && answer !== undefined && (await isUnknown())
    if (!chat.isUnknownCharacter.value) prepareReplies()
    if (history) {
      chat.historyList.value = history
      const unsent = unsentEntries(slug, chat.messages.value)
      // What is on the screen goes into the merge along with the stored unsent entries, because
      // the service's history lacks messages that failed to send.
      chat.replace(mergeHistory([...chat.messages.value, ...unsent], history.map(liftImageMarkup)))
      chat.pendingText.value = ''
    }
    resetPaging()
    chat.loads.value++
    // The new rows must be in the page before the list can scroll to its end.
    await nextTick()
    chat.scrollToLatest()

    // The greeting needs the history to tell whether the conversation has been quiet
    if (history) greeting.start(GREET_AFTER_MS, requestContextGreeting)
    if (!chat.isUnknownCharacter.value) void pollPendingReply()
  }

  /** The service has characters, but not this one: it was deleted, or the address is wrong. */
  async function isUnknown() {
    const listed = listedSkillsOf(await apiClient.listSkills().catch(nothing))
    // An empty list proves nothing, so the character then counts as known.
    return listed.length > 0 && !listed.some((skill) => skill.slug === slug)
  }

  /** Lets the service warm up its suggestions. */
  function prepareReplies() {
    send(['makes', 'POST', at`/api/chat/${slug}/suggest`], { timeout: 30_000 }).catch(nothing)
  }

  function applySettings(settings: AppSettings) {
    // A missing size and a size of 0 both become 14.
    chat.fontSize.value = settings.font_size || 14
    // The comparison makes a missing entry false, so undefined keeps its meaning of settings not
    // yet read.
    chat.isNoSplit.value = settings.chat_nosplit_agents?.[slug] === true
    applyBubbleSettings(settings)
    applyChatBackground(settings)
    if ('Notification' in window && Notification.permission === 'default') {
      // Old browsers return nothing from requestPermission, and the wrapping lets the catch work
      // there as well.
      Promise.resolve(Notification.requestPermission()).catch(nothing)
    }
  }

  function takeCharacter(meta: unknown) {
    const known = skillOf(meta, slug)
    if (!known && chat.character.name) return // A failed reload keeps the list as it is
    const { name = slug, gender = '', avatar = '', avatarImage } = known ?? {}
    // Fills the existing reactive object instead of replacing it, since the header and others hold
    // on to it. Without a known character the slug becomes the name.
    Object.assign(chat.character, { name, gender, avatar: avatarImage || avatar })
    chat.skillVoice.value = known?.voice
  }

  const loadAutoRead = () => void autoReadStore.hydrateFromBackend(slug)
  onMounted(() => {
    void loadConversation()
    void loadUserModels()
    void refreshCredits()
    loadAutoRead()
  })
  useReturn(loadAutoRead)

  const sending = useSending(chat, replies, loadConversation)
  function submitInput() {
    if (sending.submitInput()) chat.input.value?.keepWriting()
  }

  // Later entries win, so submitInput has to stand after the spread of sending; before it, the
  // screen would get the plain one that doesn't keep the input ready for writing.
  const conversation = {
    ...chat,
    hasOwnBackground,
    ...paging,
    ...sending,
    ...useComposer(chat, sending),
    isKeyboardOpen: useKeyboardOpen(chat.scrollToLatest),
    submitInput,
    ...useChatHeader(chat),
    loadConversation,
    pollPendingReply,
    checkFollowup,
  }
  provide(key, conversation)
  return conversation
}

export type Conversation = ReturnType<typeof useConversation>

/**
 * Declared below its use in useConversation, which works because that function reads it only when
 * called, after the module has been evaluated.
 */
const key: InjectionKey<Conversation> = Symbol('conversation')

/** The open conversation, for the pieces of its screen. */
export const useChat = (): Conversation => injected(key)
