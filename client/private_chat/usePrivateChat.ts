/*
 * Builds the state of one private chat from several composables around a shared `state` object,
 * merges them into one flat object and provides it to the components below. Opening the chat
 * starts the loads of history, relationship, agents, modes and credits without awaiting them, so
 * they may finish in varying order, some after the chat has closed. A watcher copies what the
 * shell needs into `chatInfo`. `providePrivateChat` has to run during a component's setup, since
 * `provide` and `useRoute` depend on it.
 */
import { type InjectionKey, provide, watchEffect } from 'vue'
import { useRoute } from 'vue-router'
import type { Agent } from '../../contract/characters/agent.ts'
import { injected } from '../kit/injected.ts'
import { useReturn } from '../kit/useReturn.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import { chatInfo } from '../shell/stores/chatInfo.ts'
import { refreshCredits } from '../shell/stores/userStore.ts'
import { useCards } from './cards/useCards.ts'
import { useFollowingEnd } from './list/useFollowingEnd.ts'
import { useSending } from './reply/useSending.ts'
import { useAgentTools } from './tools/useAgentTools.ts'
import { useMessageActions } from './tools/useMessageActions.ts'
import { useUnprompted } from './unprompted/useUnprompted.ts'
import { useChatState } from './useChatState.ts'
import { useModes } from './useModes.ts'

function createChat(arrived: Agent) {
  const state = useChatState(arrived)
  const sending = useSending(state)
  // The spreads share one namespace: if two pieces return the same key, the later one silently
  // wins.
  return {
    ...state,
    ...sending,
    ...useModes(state),
    ...useAgentTools(state),
    ...useMessageActions(state, sending.sendPrivateMessage),
    ...useUnprompted(state, useRoute().query.noGreet !== '1'),
    ...useCards(state),
  }
}

export type PrivateChat = ReturnType<typeof createChat>

const chatKey: InjectionKey<PrivateChat> = Symbol('private chat')

/** For the shell, which keeps the record after the chat has closed. */
function fillChatInfo(chat: PrivateChat) {
  const { name, avatarImage, emoji = '' } = chat.agent.value
  // The two `...Active` flags are copied as plain values, so the watcher has to build the object
  // anew whenever one of them or the agent changes. The emoji goes into `avatar` only when there
  // is no picture.
  chatInfo.value = {
    name: name || '智能体',
    slug: chat.chatKey,
    type: 'agent',
    avatar: avatarImage ? '' : emoji,
    avatarImage: avatarImage ?? '',
    emoji,
    tools: {
      autoRead: true,
      // Looked up at the tap, since `usePrivateVoice` adds `openVoiceCall` to `joined` only after
      // the chat has been created; until then a tap does nothing.
      voiceCall: () => chat.joined.openVoiceCall?.(),
      clearChat: () => void chat.clearPrivateChat(),
      showMemory: () => {
        chat.isMemoryOpen.value = !chat.isMemoryOpen.value
      },
      toggleSplitAction: chat.toggleSplitAction,
      toggleNoSplit: chat.toggleNoSplit,
      splitActionActive: chat.splitsActions.value,
      noSplitActive: chat.isOneBubble.value,
    },
  }
}

/** Opens the chat with an agent, and provides it to the pieces of the screen. */
export function providePrivateChat(arrived: Agent) {
  const chat = createChat(arrived)
  const { history } = chat
  provide(chatKey, chat)

  void history.loadPrivateHistory(chat.agent.value.name)
  useReturn(() => {
    void chat.catchUp() // The agent knows of the talk elsewhere what this list holds
    void autoReadStore.hydrateFromBackend(agentStore.getAgentById(chat.chatKey)?.id)
  })
  void chat.loadRelationship(chat.chatKey)
  void history.loadPushedMessages().then(() => {
    if (!chat.isClosed()) window.__backendHistoryLoaded = true
  })
  // Loading the agents also completes a partial record. A stub has no auto-read setting in the service.
  void agentStore.findAgent(chat.chatKey).then((stored) => {
    if (stored?.unread) stored.unread = 0 // The home screen doesn't load the list again
    return autoReadStore.hydrateFromBackend(stored?.id)
  })
  // The proactive switch is loaded after the modes have arrived; if that load rejects, it is
  // skipped.
  void chat.loadModes().then(chat.loadProactiveSwitch)
  void refreshCredits()

  watchEffect(() => fillChatInfo(chat))
  // The global outlives the chat, hence the check: a call after closing does nothing, and the next
  // chat opened puts its own function here.
  window.__openLifePanel = () => {
    if (!chat.isClosed()) chat.joined.openLifePanel?.()
  }
  useFollowingEnd(chat)
  return chat
}

declare global {
  interface Window {
    __openLifePanel?: () => void
  }
}

/**
 * Vue's `provide` reaches descendants only, so the component that opens the chat works with the
 * return value of `providePrivateChat` instead.
 */
export const usePrivateChat = (): PrivateChat => injected(chatKey)
