import { type Component, defineAsyncComponent } from 'vue'

const loaders: Record<string, () => Promise<Component>> = {
  digital: () => import('./DigitalClock.vue'),
  analog: () => import('./AnalogClock.vue'),
  weatherclock: () => import('./WeatherClock.vue'),
  transparent: () => import('./TransparentClock.vue'),
  bigclock: () => import('./BigClock.vue'),
  weather: () => import('./WeatherWidget.vue'),
  calendar: () => import('./CalendarWidget.vue'),
  steps: () => import('./StepsWidget.vue'),
  search: () => import('./SearchWidget.vue'),
  countdown: () => import('./CountdownWidget.vue'),
  album: () => import('./AlbumWidget.vue'),
  coin: () => import('./CoinWidget.vue'),
  water: () => import('./WaterWidget.vue'),
  poem: () => import('./PoemWidget.vue'),
  history: () => import('./HistoryWidget.vue'),
  almanac: () => import('./AlmanacWidget.vue'),
  worldclock: () => import('./WorldClock.vue'),
  note: () => import('./NoteWidget.vue'),
  anniv: () => import('./AnniversaryWidget.vue'),
  iconpack: () => import('./IconPackWidget.vue'),
  wallpaper: () => import('./WallpaperWidget.vue'),
}
export const kinds = new Map(
  Object.entries(loaders).map(([kind, load]) => [kind, defineAsyncComponent(load)]),
)
