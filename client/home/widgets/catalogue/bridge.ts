import type { SharedTrack } from '../../../media/music/sharedAudio.ts'
import type { Placed } from '../../launcher/windowFunctions.ts'

/** All that a page in the catalogue's frame can ask of the client around it. */
export interface WidgetsBridge {
  /** The client itself tells the user why a widget wasn't placed. */
  pinWidget(wish?: { size?: string; page?: string | number; name?: string }): Placed
  /** How many icons came back; undefined when it couldn't be done. */
  restoreDesktop(): number | undefined
  toast(text: string): void
  getWeather(): Promise<{ weather: string; temperature: number | '—'; windpower: number }>
  getCountdownDate(): string
  getPuzzleCover(): string
  getSharedAudio(): HTMLAudioElement | null
  getSharedCurrentTrack(): SharedTrack | null
}

declare global {
  interface Window {
    __widgetsBridge?: Partial<WidgetsBridge>
  }
}

/** Undefined when the page is opened by itself. */
export const host = () => window.parent.__widgetsBridge
