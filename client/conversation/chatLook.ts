/*
 * Works out the background of the open chat from the agent store and the settings that the caller
 * hands in, and writes changes of it to a root CSS variable. The variable belongs to the whole
 * page, so it is emptied when the scope ends.
 */
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import type { AppSettings } from '../../contract/account/settings.ts'
import { backgroundForms, chatBackgroundCss } from '../home/backgrounds/chatBackground.ts'
import { setRootVariable } from '../kit/rootVariable.ts'
import { agentStore } from '../shell/stores/agentStore.ts'

/** The background of one conversation: the character's own, else the user's for it or for all chats, else the theme's. */
export function useChatBackground(slug: string) {
  // Until the caller applies settings, only the character's own background can be found.
  const settings = shallowRef<AppSettings>({})
  const applyChatBackground = (fresh: AppSettings) => {
    settings.value = fresh
  }

  const background = computed(() => {
    const agent = agentStore.agents.find(({ id, name }) => id === slug || name === slug)
    const { chat_background_per_role: own, chat_background: all } = settings.value
    return chatBackgroundCss(agent?.chatBackground || own?.[slug] || all, backgroundForms.skillChat)
  })
  const hasOwnBackground = computed(() => background.value !== '')
  const show = (image: string) => {
    setRootVariable('--active-page-bg', image)
  }
  watch(background, show)
  // Without this, the chat's image would stay behind on the page that follows.
  onScopeDispose(() => show(''))
  return { hasOwnBackground, applyChatBackground }
}
