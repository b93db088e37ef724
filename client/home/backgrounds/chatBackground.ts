import { cssUrl } from '../../kit/addresses.ts'

/** Empty for none, a CSS gradient, the name of a preset, or the address of a picture. */
export type ChatBackground = string

/** Backgrounds that a setting names in place of a picture. */
const chatGradientPresets: Record<string, string> = {
  'gradient-sunset': 'linear-gradient(135deg, #ff9a9e 0%, #fad0c4 50%, #fbc2eb 100%)',
  'gradient-ocean': 'linear-gradient(135deg, #a1c4fd 0%, #c2e9fb 100%)',
  'gradient-forest': 'linear-gradient(135deg, #d4fc79 0%, #96e6a1 100%)',
  'gradient-twilight': 'linear-gradient(135deg, #667eea 0%, #764ba2 100%)',
  'gradient-warm': 'linear-gradient(135deg, #f093fb 0%, #f5576c 100%)',
  'gradient-sakura': 'linear-gradient(135deg, #fbc2eb 0%, #a6c1ee 100%)',
  'gradient-aurora': 'linear-gradient(135deg, #0c3483 0%, #a2b6df 50%, #6b8cce 100%)',
  'gradient-mint': 'linear-gradient(135deg, #43e97b 0%, #38f9d7 100%)',
}

/** The forms that a reader draws besides pictures: the preset names, or CSS gradients with these beginnings. */
interface BackgroundForms {
  presets?: boolean
  gradients?: readonly string[]
}

export const backgroundForms = {
  skillChat: { presets: true },
  /** Also the picker's preview. */
  privateChat: { gradients: ['linear-gradient', 'radial-gradient', 'repeating-', 'conic-'] },
  /** Also the rows of the agent list. */
  groupChat: { gradients: ['linear-gradient', 'radial-gradient'] },
} satisfies Record<string, BackgroundForms>

/** Values also come with downloaded characters: a gradient must not load an address or add a declaration. */
const isPlainGradient = (value: string) => !/url|image|src|[\\;{}"']/i.test(value)

/** A stored background as a value for the style property `background-image`; empty when it gives none. */
export function chatBackgroundCss(value: ChatBackground | null | undefined, forms: BackgroundForms): string {
  if (!value) return ''
  if (forms.presets && value.startsWith('gradient-')) return chatGradientPresets[value] ?? ''
  if (forms.gradients?.some((beginning) => value.startsWith(beginning)))
    return isPlainGradient(value) ? value : ''
  const picture = cssUrl(value)
  return picture === 'none' ? '' : picture
}
