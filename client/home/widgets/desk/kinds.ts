/*
 * Maps a widget kind to an async component, so that a widget's code is loaded only when it is
 * first rendered. A kind without an entry, such as music or photo, gives undefined.
 */
import { type Component, defineAsyncComponent } from 'vue'

/**
 * The import paths are written out in full because a bundler has to find them without running the
 * code.
 */
const loaders: Record<string, () => Promise<Component>> = {
  digital: () => import('./clocks/DigitalClock.vue'),
  analog: () => import('./clocks/AnalogClock.vue'),
  weatherclock: () => import('./clocks/WeatherClock.vue'),
  transparent: () => import('./clocks/TransparentClock.vue'),
  bigclock: () => import('./clocks/BigClock.vue'),
  weather: () => import('./WeatherWidget.vue'),
  calendar: () => import('./days/CalendarWidget.vue'),
  steps: () => import('./StepsWidget.vue'),
  search: () => import('./SearchWidget.vue'),
  countdown: () => import('./days/CountdownWidget.vue'),
  album: () => import('./AlbumWidget.vue'),
  coin: () => import('./CoinWidget.vue'),
  water: () => import('./WaterWidget.vue'),
  poem: () => import('./days/PoemWidget.vue'),
  history: () => import('./days/HistoryWidget.vue'),
  almanac: () => import('./days/AlmanacWidget.vue'),
  worldclock: () => import('./clocks/WorldClock.vue'),
  note: () => import('./NoteWidget.vue'),
  anniv: () => import('./days/AnniversaryWidget.vue'),
  iconpack: () => import('./IconPackWidget.vue'),
  wallpaper: () => import('./clocks/WallpaperWidget.vue'),
}
/**
 * Wrapped once, when the module loads: a wrapper made at each render would be a new component to
 * Vue, which would mount the widget afresh.
 */
export const kinds = new Map(
  Object.entries(loaders).map(([kind, load]) => [kind, defineAsyncComponent(load)]),
)
