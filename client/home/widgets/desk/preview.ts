import { type InjectionKey, inject, type Ref } from 'vue'
import type { WeatherTexts } from './useWeather.ts'

/** What the gallery shares with the widgets that it shows as previews. */
interface Preview {
  weather: Readonly<Ref<WeatherTexts>>
  /** Taps on the card of the icon styles. */
  iconTaps: Ref<number>
}

export const previewKey: InjectionKey<Preview> = Symbol('widget preview')

/** Undefined on the desk. */
export const usePreview = () => inject(previewKey, undefined)
