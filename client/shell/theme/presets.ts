/** A colour theme: style variables by name. */
export interface ThemeRecord {
  id: string
  name: string
  emoji: string
  vars: Record<string, string>
}

interface Colours {
  /** The page from top to bottom; the first one stands for the whole. */
  page: [string, string, string]
  accent: string
  accentLight: string
  text: string
  textSoft: string
  card: string
  cardEdge: string
  dock: string
  bar: string
  barEdge: string
  barText: string
  tool: string
  input: string
  ownBubble: string
  otherBubble: string
}

function preset(id: string, name: string, emoji: string, colours: Colours): ThemeRecord {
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

export const themePresets: ThemeRecord[] = [
  defaultTheme,
  preset('sakura', '樱花', '🌺', {
    page: ['#ffe4e9', '#ffd6de', '#ffc8d4'],
    accent: '#ff6b8a',
    accentLight: '#ffd6de',
    text: '#5a3030',
    textSoft: '#c08080',
    card: 'rgba(255,255,255,0.6)',
    cardEdge: 'rgba(255,200,210,0.5)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: '#ffd6de',
    barText: '#5a3030',
    tool: '#c08080',
    input: '#fff',
    ownBubble: '#ffe4e9',
    otherBubble: '#fff',
  }),
  preset('lavender', '薰衣草', '💜', {
    page: ['#f0e6ff', '#e8daf5', '#dfcef0'],
    accent: '#9b6bbf',
    accentLight: '#e8daf5',
    text: '#3a2a5a',
    textSoft: '#8a7a9a',
    card: 'rgba(255,255,255,0.6)',
    cardEdge: 'rgba(200,180,220,0.5)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: '#e8daf5',
    barText: '#3a2a5a',
    tool: '#8a7a9a',
    input: '#fff',
    ownBubble: '#f0e6ff',
    otherBubble: '#fff',
  }),
  preset('mint', '薄荷', '🍃', {
    page: ['#e0f5ec', '#d0f0e0', '#c0ebd4'],
    accent: '#4aad8a',
    accentLight: '#d0f0e0',
    text: '#2a4a3a',
    textSoft: '#7a9a8a',
    card: 'rgba(255,255,255,0.6)',
    cardEdge: 'rgba(180,220,200,0.5)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: '#d0f0e0',
    barText: '#2a4a3a',
    tool: '#7a9a8a',
    input: '#fff',
    ownBubble: '#e0f5ec',
    otherBubble: '#fff',
  }),
  preset('moonlight', '月光', '🌙', {
    page: ['#1a1a2e', '#16213e', '#0f3460'],
    accent: '#7b9ed4',
    accentLight: '#2a3a5e',
    text: '#e0d8f0',
    textSoft: '#8a90a0',
    card: 'rgba(30,30,50,0.7)',
    cardEdge: 'rgba(100,120,160,0.3)',
    dock: 'rgba(20,20,40,0.85)',
    bar: '#16213e',
    barEdge: '#2a2a4a',
    barText: '#e0d8f0',
    tool: '#8a90a0',
    input: '#1e1e3e',
    ownBubble: '#2a3a5e',
    otherBubble: '#1e1e3e',
  }),
  preset('ocean', '海洋', '🌊', {
    page: ['#e3f2fd', '#d0e8fa', '#bbdefb'],
    accent: '#3a8fd4',
    accentLight: '#d0e8fa',
    text: '#1a3a5a',
    textSoft: '#6a8aaa',
    card: 'rgba(255,255,255,0.6)',
    cardEdge: 'rgba(160,200,230,0.5)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: '#d0e8fa',
    barText: '#1a3a5a',
    tool: '#6a8aaa',
    input: '#fff',
    ownBubble: '#e3f2fd',
    otherBubble: '#fff',
  }),
  preset('peach', '蜜桃', '🍑', {
    page: ['#fff3e0', '#ffe8d1', '#ffdcc0'],
    accent: '#f0905a',
    accentLight: '#ffe8d1',
    text: '#5a3a1a',
    textSoft: '#b08a60',
    card: 'rgba(255,255,255,0.6)',
    cardEdge: 'rgba(240,200,160,0.5)',
    dock: 'rgba(255,255,255,0.75)',
    bar: '#fff',
    barEdge: '#ffe8d1',
    barText: '#5a3a1a',
    tool: '#b08a60',
    input: '#fff',
    ownBubble: '#fff3e0',
    otherBubble: '#fff',
  }),
  preset('galaxy', '星际', '🌌', {
    page: ['#101026', '#1a1a3e', '#2a1a4a'],
    accent: '#9b7bd4',
    accentLight: '#2a2a5e',
    text: '#e8e0f8',
    textSoft: '#9090b0',
    card: 'rgba(30,30,60,0.7)',
    cardEdge: 'rgba(130,110,180,0.3)',
    dock: 'rgba(20,20,50,0.85)',
    bar: '#1a1a3e',
    barEdge: '#3a2a5e',
    barText: '#e8e0f8',
    tool: '#9090b0',
    input: '#20204a',
    ownBubble: '#2a2a5e',
    otherBubble: '#20204a',
  }),
]
