import { cssUrl } from '../../kit/addresses.ts'
import { defaultTheme, type ThemeRecord } from './presets.ts'

export type DayNight = 'day' | 'night'

export interface LookInput {
  theme: ThemeRecord
  mode: DayNight
  /** The page picture of the stored custom theme. It counts whichever theme is chosen. */
  picture?: string
  /** A gradient or the address of a picture. */
  chatBackground?: string
  /** The open page wants dark bars whatever the theme is. */
  darkBars?: boolean
  /** The open page's own bar colour. */
  barColour?: string | null
}

/** All that the engine writes into the document and tells the phone. */
interface Look {
  variables: Record<string, string>
  isDark: boolean
  /** Set when the theme's own colours replace the default day and night palettes. */
  tint?: 'light' | 'dark'
  chatImage: string
  hasBackdrop: boolean
  bars: { status: string; navigation: string; light: boolean }
}

/** Replaces a light theme's colours at night. Matches the night palette in the style sheet. */
const nightPalette = {
  '--bg': '#0B0D0B',
  '--bg-color': '#0B0D0B',
  '--topbar-bg': '#0B0D0B',
  '--bg-gradient': 'linear-gradient(180deg, #0B0D0B 0%, #0B0D0B 100%)',
  '--topbar-border': 'rgba(241, 237, 227, .11)',
  '--card-border': 'rgba(241, 237, 227, .11)',
  '--card-bg': '#171917',
  '--input-bg': '#171917',
  '--dock-bg': '#171917',
  '--text-primary': '#F1EDE3',
  '--topbar-text': '#F1EDE3',
  '--text-secondary': '#A8AEA7',
  '--tool-btn': '#A8AEA7',
  '--msg-bubble-own': '#1D201D',
  '--msg-bubble-other': '#1D201D',
  '--accent': '#D8FF72',
  '--accent-light': 'rgba(216, 255, 114, .14)',
}

/** The user's own theme is a dark one when its text is light. */
function customThemeIsDark({ id, vars }: ThemeRecord): boolean {
  if (id !== 'custom') return false
  const ink = vars['--text-primary'] ?? '#000'
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(ink.slice(at, at + 2), 16))
  return 0.299 * red + 0.587 * green + 0.114 * blue > 180
}

/** Variables that follow from the theme's own, for the many names that screens know them by. */
function derivedVariables(own: Record<string, string>, isNight: boolean): Record<string, string> {
  const night = (colour: string, otherwise = '') => (isNight ? colour : otherwise)
  const value = (name: string) => own[name] ?? ''
  const groups: [string[], string][] = [
    [['--text', '--main'], value('--text-primary')],
    [['--text-muted', '--muted', '--weak', '--text-tertiary'], night('#7E857D', value('--text-secondary'))],
    [['--body'], night('#D2CCC0', value('--text-secondary'))],
    [
      ['--surface', '--surface-2', '--surface-alt', '--surface-secondary', '--card-2'],
      night('#1D201D', value('--card-bg')),
    ],
    [['--card'], value('--card-bg')],
    [['--surface-hover'], night('#1D201D', value('--card-border'))],
    [['--border', '--line'], value('--card-border')],
    [['--line-strong'], night('rgba(241,237,227,.19)', value('--card-border'))],
    [['--primary', '--primary-dark'], value('--accent')],
    [['--primary-light', '--primary-hover', '--accent-bg', '--accent-soft'], value('--accent-light')],
    [['--accent-glow'], night('rgba(216,255,114,0.10)', 'rgba(0,0,0,0.04)')],
    [['--bg-secondary', '--bg-tertiary'], value('--bg-color')],
    [['--page'], night('#0B0D0B', value('--bg-color') || value('--bg'))],
    [['--danger', '--error'], night('#CB705C', '#e05555')],
    [['--action'], night('#D8FF72', '#3F5A2A')],
    [['--action-ink'], night('#15200F', '#F7F1E6')],
  ]
  return Object.fromEntries(groups.flatMap(([names, colour]) => names.map((name) => [name, colour])))
}

function chatImageOf(background?: string): string {
  if (!background) return 'none'
  return /^(linear-gradient|radial-gradient|repeating-|conic-)/.test(background)
    ? background
    : cssUrl(background)
}

export function lookOf({ theme, mode, picture, chatBackground, darkBars, barColour }: LookInput): Look {
  const page = theme.vars['--bg'] ?? ''
  const isLight = !/^#[012]/.test(page)
  const isOverridden = mode === 'night' && !picture && isLight
  const own = isOverridden ? { ...theme.vars, ...nightPalette } : theme.vars
  const hasDarkBars = Boolean(darkBars) || isOverridden || !/^#[fe]/.test(page)
  const isHouseLook = isOverridden || (theme === defaultTheme && mode === 'day')

  let pageBackground = 'var(--bg-gradient)'
  if (isOverridden) pageBackground = nightPalette['--bg-gradient']
  if (picture) pageBackground = 'var(--bg-image) center/cover no-repeat fixed'

  return {
    variables: {
      ...own,
      ...derivedVariables(own, isOverridden),
      '--bg-image': cssUrl(picture),
      '--page-bg': pageBackground,
      '--chat-bg-image': chatImageOf(chatBackground),
    },
    isDark: (mode === 'night' && !picture) || theme.id === 'moonlight' || customThemeIsDark(theme),
    tint: isHouseLook ? undefined : isLight ? 'light' : 'dark',
    chatImage: chatImageOf(chatBackground),
    hasBackdrop: Boolean(chatBackground || picture),
    bars: {
      status: barColour || (hasDarkBars ? '#0B0D0B' : '#ffffff'),
      navigation: barColour || (hasDarkBars ? '#0B0D0B' : '#F4EFE3'),
      light: !hasDarkBars,
    },
  }
}
