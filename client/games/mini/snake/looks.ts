// How each skin draws the board. The colours of the page around it are in page.css.

export interface SnakeLook {
  style: 'flat' | 'glow' | 'block'
  head: string
  /** The body's colours from head to tail. */
  body: [string, string, string]
  eyes: string
  highlight?: string
  dots?: string
  glow?: string
  border?: string
}

export interface Look {
  ground: { mode: 'grad'; colours: string[] } | { mode: 'solid'; colour: string }
  grid: { style: 'lines' | 'dots'; colour: string }
  edge?: 'neon' | 'plain'
  vignette?: string
  snake: SnakeLook
  food: 'dot' | 'emoji' | 'block'
  particles: string[]
  popup: { colour: string; glow: number }
}

const minimal: Look = {
  ground: { mode: 'grad', colours: ['#ffffff', '#f4f7fa', '#edf1f5'] },
  grid: { style: 'lines', colour: 'rgba(20,32,48,.045)' },
  snake: {
    style: 'flat',
    head: '#256d5c',
    body: ['#256d5c', '#33806b', '#489b84'],
    eyes: '#0c1f1a',
    highlight: '#ffffff',
  },
  food: 'dot',
  particles: ['#dc3a44', '#f0a4a8'],
  popup: { colour: '#1b2430', glow: 0 },
}

const neon: Look = {
  ground: { mode: 'grad', colours: ['#0e2138', '#081627', '#040b15'] },
  grid: { style: 'lines', colour: 'rgba(120,200,255,.075)' },
  edge: 'neon',
  vignette: 'rgba(0,10,26,.55)',
  snake: {
    style: 'glow',
    head: '#4dffc3',
    body: ['#5cffd0', '#25d6b4', '#0a4fb8'],
    eyes: '#032030',
    highlight: 'rgba(240,255,255,.95)',
    dots: 'rgba(255,255,255,.32)',
    glow: 'rgba(77,255,195,.85)',
  },
  food: 'emoji',
  particles: ['#ff7d97', '#ffd166'],
  popup: { colour: '#ffe9a8', glow: 12 },
}

const pixel: Look = {
  ground: { mode: 'solid', colour: '#0b0e1a' },
  grid: { style: 'dots', colour: 'rgba(95,120,200,.10)' },
  edge: 'plain',
  vignette: 'rgba(0,0,0,.3)',
  snake: {
    style: 'block',
    head: '#8ef05a',
    body: ['#8ef05a', '#63c22b', '#3f8f1e'],
    eyes: '#0a0d19',
    border: '#0a0d19',
  },
  food: 'block',
  particles: ['#ffd23f', '#e63946', '#8ef05a'],
  popup: { colour: '#ffd23f', glow: 0 },
}

export const lookOf = (skin: string | undefined) =>
  skin === 'neon' ? neon : skin === 'pixel' ? pixel : minimal

/** The snake as it flashes when it dies. */
export const inRed = (look: SnakeLook): SnakeLook => ({
  ...look,
  head: look.style === 'flat' ? '#ef5a5a' : '#ff5470',
  body: ['#ff5470', '#c03434', '#8d0f28'],
  glow: 'rgba(255,84,112,.9)',
  dots: 'rgba(255,255,255,.2)',
})
