import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import type { AppSettings } from '../../contract/settings.ts'
import { cssUrl } from '../kit/addresses.ts'
import { agentStore } from '../shell/stores/agentStore.ts'

/** Backgrounds that a setting names in place of a picture. */
export const chatGradientPresets: Record<string, string> = {
  'gradient-sunset': 'linear-gradient(135deg, #ff9a9e 0%, #fad0c4 50%, #fbc2eb 100%)',
  'gradient-ocean': 'linear-gradient(135deg, #a1c4fd 0%, #c2e9fb 100%)',
  'gradient-forest': 'linear-gradient(135deg, #d4fc79 0%, #96e6a1 100%)',
  'gradient-twilight': 'linear-gradient(135deg, #667eea 0%, #764ba2 100%)',
  'gradient-warm': 'linear-gradient(135deg, #f093fb 0%, #f5576c 100%)',
  'gradient-sakura': 'linear-gradient(135deg, #fbc2eb 0%, #a6c1ee 100%)',
  'gradient-aurora': 'linear-gradient(135deg, #0c3483 0%, #a2b6df 50%, #6b8cce 100%)',
  'gradient-mint': 'linear-gradient(135deg, #43e97b 0%, #38f9d7 100%)',
}

const isGradient = (value: string) => /^(?:linear-gradient|radial-gradient|repeating-|conic-)/.test(value)

/** The CSS image of a stored background; empty when it names none. */
export function backgroundImage(value: string): string {
  if (value.startsWith('gradient-')) return chatGradientPresets[value] ?? ''
  if (isGradient(value)) return value
  const picture = cssUrl(value)
  return picture === 'none' ? '' : picture
}

function setRootVariable(name: string, value: string | undefined) {
  const { style } = document.documentElement
  if (value) style.setProperty(name, value)
  else style.removeProperty(name)
}

/** The user's own look of the bubbles; what isn't set is the theme's. */
export function applyBubbleSettings(settings: AppSettings) {
  setRootVariable('--bubble-radius', `${settings.bubble_radius ?? 18}px`)
  setRootVariable('--bubble-user-bg', settings.bubble_user_color)
  setRootVariable('--bubble-bot-bg', settings.bubble_bot_color)
}

/** The background of one conversation: the character's own, else the user's for it or for all chats, else the theme's. */
export function useChatBackground(slug: string) {
  const settings = shallowRef<AppSettings>({})
  const applyChatBackground = (fresh: AppSettings) => {
    settings.value = fresh
  }

  const background = computed(() => {
    const agent = agentStore.agents.find(({ id, name }) => id === slug || name === slug)
    const { chat_background_per_role: own, chat_background: all } = settings.value
    return backgroundImage(agent?.chatBackground || own?.[slug] || all || '')
  })
  const hasOwnBackground = computed(() => background.value !== '')
  const show = (image: string) => {
    setRootVariable('--active-page-bg', image)
  }
  watch(background, show)
  onScopeDispose(() => show(''))
  return { hasOwnBackground, applyChatBackground }
}
