import type { Binding, BookDimensions } from './layout.ts'
import type { Covers, Direction, Layout, PageFace, SpreadView } from './positions.ts'
import type { Shading, TurningSheet } from './sheet.ts'

export type TurnSource = 'api' | 'keyboard' | 'drag'

export interface TurnInfo {
  direction: Direction
  from: number
  to: number
  /** Milliseconds of the settle animation. */
  duration: number
  jump: boolean
  hard: boolean
  source: TurnSource
}

export interface BookEvents {
  turnstart: TurnInfo
  turn: TurnInfo
  change: { position: number; view: SpreadView }
  layout: Layout
  resize: BookDimensions
  /** The book takes a new turn again, whether the last one was completed, returned or abandoned. */
  idle: undefined
}

export interface BookSettings extends Shading {
  covers: Covers
  binding: Binding
  /** "auto" is a spread while `spreadQuery` matches. */
  layout: Layout | 'auto'
  spreadQuery: string
  /** Page width over page height, as seen on screen. */
  pageRatio: number
  fit: 'width' | 'contain'
  /** Milliseconds of one whole turn. */
  duration: number
  /** The progress beyond which a slowly released drag completes the turn. */
  commitAt: number
  dragThreshold: number
  gestures: boolean
  /** The speed at release takes part in the outcome. */
  flick: boolean
  /** A mouse near the outer edge lifts the page. */
  peek: boolean
  /** Width of the page blocks at 100 sheets or more. */
  thickness: number
  /** The page blocks are handles that turn several sheets at once. */
  grabBlock: boolean
  /** A shut book moves to the middle of the spread. */
  center: boolean
  reducedMotion: boolean | 'auto'
  keyboard: boolean
  label: string
}

export interface TurnSound {
  play(turn: TurnInfo): void
}

export type FoldRenderer = (document: Document, shading: Shading) => TurningSheet | undefined

export interface BookOptions extends Partial<BookSettings> {
  sheets: number
  /** Paints a face. A function that it returns is called when the face is released. */
  render: (element: HTMLElement, face: PageFace) => unknown
  hard?: (sheet: number) => boolean
  /** Where the book starts. */
  position?: number
  sound?: TurnSound
  /** Replaces the built-in soft sheet. */
  foldRenderer?: FoldRenderer
  onTurnStart?: (turn: TurnInfo) => void
  onTurn?: (turn: TurnInfo) => void
  onLayoutChange?: (layout: Layout) => void
}

export const defaultBookOptions: BookSettings = {
  covers: 'inside',
  binding: 'left',
  layout: 'auto',
  spreadQuery: '(min-width: 640px)',
  pageRatio: 3 / 4,
  fit: 'width',
  duration: 680,
  commitAt: 0.4,
  dragThreshold: 10,
  gestures: true,
  flick: true,
  peek: true,
  thickness: 10,
  grabBlock: true,
  center: true,
  reducedMotion: 'auto',
  keyboard: true,
  label: 'Book',
  shadow: 0.4,
  gutter: 0.3,
  lift: 45,
}

/** The props that the component hands to its engine as they are. */
export const forwardedOptionNames = ['sheets', ...Object.keys(defaultBookOptions)] as (
  | 'sheets'
  | keyof BookSettings
)[]

/** A copy without the unset entries, so that spreading it overwrites no default. */
export function definedOnly<Options extends object>(options: Options): Options {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as Options
}
