import type { AppSettings } from '../../../contract/settings.ts'
import { setRootVariable } from '../../kit/rootVariable.ts'

/** Red, green and blue (0 to 255) of six hexadecimal digits, with or without "#". */
export function channelsOf(colour: string): [number, number, number] | undefined {
  const digits = /^#?([\da-f]{6})$/i.exec(colour.trim())?.[1]
  if (!digits) return undefined
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** Dark text on a light bubble, white text on a dark one. */
export function textColourOn(colour: string): string {
  const [red, green, blue] = channelsOf(colour) ?? [255, 255, 255]
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 > 0.5 ? '#0A0A0A' : '#FFFFFF'
}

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
