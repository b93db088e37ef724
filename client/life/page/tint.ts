/*
 * Turns a computed CSS background into the colours of a bar over it, and picks the key of the
 * background itself. The first colour that is opaque enough is split into channels, whose
 * brightness decides between light and dark ink. A colour that can't be read is measured as if it
 * were paper.
 */
import type { AppSettings } from '../../../contract/account/settings.ts'
import { hexOf } from '../../kit/colours.ts'

const PAPER = { token: '#F4EFE3', channels: [244, 239, 227] }
const LEAST_OPACITY = 0.35
const DARK_BELOW = 0.52

const valuesOf = (token: string) =>
  token
    .slice(token.indexOf('(') + 1, -1)
    .split(',')
    .map(Number)

function firstColour(background: string): string {
  const tokens = background.match(/#[\da-f]{3,8}|rgba?\([^()]*\)/gi) ?? []
  // In the gradient rgba(0, 0, 0, 0.2), #FFFFFF the first colour is passed over, as 0.2 is below
  // 0.35. A missing fourth value counts as 1, and a hex colour is taken whatever its alpha.
  return (
    tokens.find((token) => token.startsWith('#') || !((valuesOf(token)[3] ?? 1) < LEAST_OPACITY)) ??
    PAPER.token
  )
}

function channelsOf(token: string): number[] | undefined {
  if (!token.startsWith('#')) {
    const values = valuesOf(token).filter(Number.isFinite)
    return values.length >= 3 ? values.slice(0, 3) : undefined
  }
  // Short forms double each digit, so #abc becomes aabbcc. Seven digits fit no form and give
  // undefined.
  const digits = token.length <= 5 ? token.slice(1).replace(/./g, '$&$&') : token.slice(1)
  if (digits.length !== 6 && digits.length !== 8) return undefined
  return [0, 2, 4].map((place) => Number.parseInt(digits.slice(place, place + 2), 16))
}

/** The top bar's colours for a computed background. `status` is missing when the colour can't be read. */
export function tintOf(background: string) {
  const bg = firstColour(background)
  const channels = channelsOf(bg)
  const [red = 0, green = 0, blue = 0] = channels ?? PAPER.channels
  // For #336699 the weighted sum is about 94.8, and 94.8 / 255 = 0.37 is below 0.52, so it counts
  // as dark.
  const isDark = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 < DARK_BELOW
  return {
    bg,
    ink: isDark ? '#F1EDE3' : '#1A201B',
    soft: isDark ? 'rgba(241, 237, 227, .10)' : 'rgba(26, 32, 27, .06)',
    status: channels && hexOf(channels),
  }
}

const presets = ['sunset', 'ocean', 'forest', 'twilight', 'warm', 'sakura', 'aurora', 'mint']
const worlds = ['xianxia', 'fantasy', 'modern', 'wuxia']

export function backgroundKey(settings: AppSettings, id: string, world = ''): string {
  const name = settings.life_background_per_role?.[id] || settings.life_background
  const preset = presets.map((one) => `gradient-${one}`).find((one) => one === name)
  // A preset counts only in custom mode; otherwise the character's world decides, and an unknown
  // world gives 'other'.
  if (settings.life_background_mode === 'custom' && preset) return preset
  return worlds.includes(world) ? world : 'other'
}
