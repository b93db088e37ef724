/** A colour theme: style variables by name. */
export interface ThemeRecord {
  /**
   * Stored as the user's choice and looked up again at the next start, so a renamed preset falls
   * back to the default look. `lookOf` also treats 'custom' and 'moonlight' differently from the
   * rest.
   */
  id: string
  name: string
  emoji: string
  /**
   * Names keep their leading '--', since they are set on the root element as they stand. `lookOf`
   * judges '--bg' by the first character after the '#', so it should be a hex colour: '#1a1a2e'
   * counts as dark, '#ffe4e9' as light.
   */
  vars: Record<string, string>
}

interface Colours {
  /** The page gradient from top to bottom; the first colour is used where only one fits. */
  page: [string, string, string]
  /**
   * Screens also receive it as '--primary' and '--primary-dark', which `lookOf` derives from it.
   */
  accent: string
  accentLight: string
  text: string
  textSoft: string
  card: string
  /**
   * By day it also colours the general borders, lines and hovered surfaces.
   */
  cardEdge: string
  dock: string
  /**
   * The top bar within the page. The phone's own status bar doesn't follow it, but depends on the
   * first page colour.
   */
  bar: string
  barEdge: string
  barText: string
  tool: string
  input: string
  ownBubble: string
  otherBubble: string
}

function preset(id: string, name: string, emoji: string, colours: Colours): ThemeRecord {
  // The top colour serves three times: as '--bg', as '--bg-color' and as the start of the
  // gradient.
  const [top, middle, bottom] = colours.page
  return {
    id,
    name,
    emoji,
    vars: {
      '--bg': top,
      '--bg-gradient': `linear-gradient(180deg, ${top} 0%, ${middle} 40%, ${bottom} 100%)`,
      '--bg-color': top,
      '--accent': colours.accent,
      '--accent-light': colours.accentLight,
      '--text-primary': colours.text,
      '--text-secondary': colours.textSoft,
      '--card-bg': colours.card,
      '--card-border': colours.cardEdge,
      '--dock-bg': colours.dock,
      '--topbar-bg': colours.bar,
      '--topbar-border': colours.barEdge,
      '--topbar-text': colours.barText,
      '--tool-btn': colours.tool,
      '--input-bg': colours.input,
      '--msg-bubble-own': colours.ownBubble,
      '--msg-bubble-other': colours.otherBubble,
    },
  }
}

/** The look that any unknown id falls back to. */
export const defaultTheme = preset('default', '默认', '🌸', {
  page: ['#ffffff', '#ffffff', '#ffffff'],
  accent: '#F7A8B8',
  accentLight: '#fce4ec',
  text: '#333333',
  textSoft: '#999999',
  card: '#ffffff',
  cardEdge: '#eeeeee',
  dock: 'rgba(255,255,255,0.9)',
  bar: '#fff',
  barEdge: '#eee',
  barText: '#333',
  tool: '#666',
  input: '#fff',
  ownBubble: '#f7f7f7',
  otherBubble: '#fff',
})

/** A pastel theme: a pale page in one colour, with white cards. */
function pastel(
  id: string,
  name: string,
  emoji: string,
  own: Pick<Colours, 'page' | 'accent' | 'text' | 'textSoft' | 'cardEdge'>,
): ThemeRecord {
  // The bottom colour is needed only for the gradient and travels on with `own`. The middle one
  // doubles as light accent and bar edge, '#ffd6de' for sakura.
  const [top, middle] = own.page
  return preset(id, name, emoji, {
    ...own,
    accentLight: middle,
    card: 'rgba(255,255,255,0.6)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: middle,
    barText: own.text,
    tool: own.textSoft,
    input: '#fff',
    ownBubble: top,
    otherBubble: '#fff',
  })
}

/** A night-sky theme, dark at any hour. */
function sky(
  id: string,
  name: string,
  emoji: string,
  own: Omit<Colours, 'bar' | 'barText' | 'tool' | 'ownBubble' | 'otherBubble'>,
): ThemeRecord {
  // The bar takes the middle page colour, '#16213e' for moonlight. The first page colour must
  // begin with '#0', '#1' or '#2'; otherwise `lookOf` takes the theme for a light one and lays the
  // night palette over it.
  return preset(id, name, emoji, {
    ...own,
    bar: own.page[1],
    barText: own.text,
    tool: own.textSoft,
    ownBubble: own.accentLight,
    otherBubble: own.input,
  })
}

/**
 * Ids must be unique, since a lookup takes the first match. The default entry must be the very
 * object exported above: `lookOf` compares by identity, and a copy would be given a tint by day. A
 * light page should begin with '#f' or '#e', because any other first character brings dark phone
 * bars.
 */
export const themePresets: ThemeRecord[] = [
  defaultTheme,
  pastel('sakura', '樱花', '🌺', {
    page: ['#ffe4e9', '#ffd6de', '#ffc8d4'],
    accent: '#ff6b8a',
    text: '#5a3030',
    textSoft: '#c08080',
    cardEdge: 'rgba(255,200,210,0.5)',
  }),
  pastel('lavender', '薰衣草', '💜', {
    page: ['#f0e6ff', '#e8daf5', '#dfcef0'],
    accent: '#9b6bbf',
    text: '#3a2a5a',
    textSoft: '#8a7a9a',
    cardEdge: 'rgba(200,180,220,0.5)',
  }),
  pastel('mint', '薄荷', '🍃', {
    page: ['#e0f5ec', '#d0f0e0', '#c0ebd4'],
    accent: '#4aad8a',
    text: '#2a4a3a',
    textSoft: '#7a9a8a',
    cardEdge: 'rgba(180,220,200,0.5)',
  }),
  sky('moonlight', '月光', '🌙', {
    page: ['#1a1a2e', '#16213e', '#0f3460'],
    accent: '#7b9ed4',
    accentLight: '#2a3a5e',
    text: '#e0d8f0',
    textSoft: '#8a90a0',
    card: 'rgba(30,30,50,0.7)',
    cardEdge: 'rgba(100,120,160,0.3)',
    dock: 'rgba(20,20,40,0.85)',
    barEdge: '#2a2a4a',
    input: '#1e1e3e',
  }),
  pastel('ocean', '海洋', '🌊', {
    page: ['#e3f2fd', '#d0e8fa', '#bbdefb'],
    accent: '#3a8fd4',
    text: '#1a3a5a',
    textSoft: '#6a8aaa',
    cardEdge: 'rgba(160,200,230,0.5)',
  }),
  pastel('peach', '蜜桃', '🍑', {
    page: ['#fff3e0', '#ffe8d1', '#ffdcc0'],
    accent: '#f0905a',
    text: '#5a3a1a',
    textSoft: '#b08a60',
    cardEdge: 'rgba(240,200,160,0.5)',
  }),
  sky('galaxy', '星际', '🌌', {
    page: ['#101026', '#1a1a3e', '#2a1a4a'],
    accent: '#9b7bd4',
    accentLight: '#2a2a5e',
    text: '#e8e0f8',
    textSoft: '#9090b0',
    card: 'rgba(30,30,60,0.7)',
    cardEdge: 'rgba(130,110,180,0.3)',
    dock: 'rgba(20,20,50,0.85)',
    barEdge: '#3a2a5e',
    input: '#20204a',
  }),
]
