/*
 * Turns the stored settings into the chat's two reply modes and keeps the page's background
 * variables in step with the agent and the settings. Until the settings have been read they are an
 * empty object, so at first a background can come from the agent alone. The switches work on the
 * same refs that the loading fills.
 */
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { applyBubbleSettings } from '../conversation/chatkit/bubbleLook.ts'
import { backgroundForms, chatBackgroundCss } from '../home/backgrounds/chatBackground.ts'
import { setRootVariable } from '../kit/rootVariable.ts'
import { type AppSettings, readSettings } from '../shell/settings.ts'
import { noSplitSwitch, settingsSwitch } from '../shell/settingsSwitch.ts'
import { applyTheme } from '../shell/theme/theme.ts'
import type { ChatState } from './useChatState.ts'

/** What the user's settings mean for this chat: the two reply modes and the background. */
export function useModes({ chatKey, agent, splitsActions, isOneBubble, isClosed }: ChatState) {
  const settings = shallowRef<AppSettings>({})

  async function loadModes() {
    try {
      settings.value = await readSettings()
      splitsActions.value = settings.value.split_action_messages === true
      isOneBubble.value = Boolean(settings.value.chat_nosplit_agents?.[chatKey])
      // The read may end after the chat has closed, and then its bubble look must not reach the
      // page.
      if (!isClosed()) applyBubbleSettings(settings.value)
    } catch (failure) {
      console.warn('The chat settings could not be read', failure)
    }
  }

  const background = computed(() =>
    chatBackgroundCss(
      agent.value.chatBackground || settings.value.chat_background_per_role?.[chatKey],
      backgroundForms.privateChat,
    ),
  )
  function showBackground(image: string) {
    setRootVariable('--chat-bg-image', image)
    setRootVariable('--active-page-bg', image)
  }
  function applyChatBackground(image: string) {
    showBackground(image)
    // The theme comes after the variables are emptied, so that they can't wipe what it sets.
    if (!image) applyTheme()
  }
  watch(background, applyChatBackground, { immediate: true })
  // Root variables outlive the chat, so they are emptied by hand.
  onScopeDispose(() => showBackground(''))

  return {
    loadModes,
    toggleSplitAction: settingsSwitch(splitsActions, (stored, isOn) => ({
      ...stored,
      split_action_messages: isOn,
    })),
    toggleNoSplit: noSplitSwitch(isOneBubble, 'chat_nosplit_agents', () => chatKey),
    hasOwnBackground: computed(() => background.value !== ''),
  }
}
