import type { AppSettings } from '../../../contract/account/settings.ts'
import { brightnessOf } from '../../kit/colours.ts'
import { setRootVariable } from '../../kit/rootVariable.ts'

/** Dark text on a light bubble, white text on a dark one. */
export const textColourOn = (colour: string) => ((brightnessOf(colour) ?? 1) > 0.5 ? '#0A0A0A' : '#FFFFFF')

/** Writes the user's bubble settings to the CSS variables that all chats use; unset values fall back to the theme. */
export function applyBubbleSettings(settings: AppSettings) {
  const { bubble_user_color: user, bubble_bot_color: bot } = settings
  setRootVariable('--bubble-radius', `${settings.bubble_radius ?? 18}px`)
  setRootVariable('--bubble-user-bg', user)
  setRootVariable('--bubble-user-text', user && textColourOn(user))
  setRootVariable('--bubble-bot-bg', bot)
  setRootVariable('--bubble-bot-text', bot && textColourOn(bot))
  setRootVariable('--app-font-size', `${settings.font_size || 14}px`)
}
