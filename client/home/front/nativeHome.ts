import { deviceStorage } from '../../kit/storage.ts'
import { callNative, hasNative } from '../../shell/native/nativeBridge.ts'
import { type FavoriteEntry, favoritesStore } from '../../shell/stores/favourites.ts'
import { getLauncherState } from '../launcher/launcherStore.ts'
import type { LauncherState } from '../launcher/records.ts'
import { weatherGlyph } from '../weather.ts'

interface NativeHomePayload extends LauncherState {
  favorites: FavoriteEntry[]
  /** The background picture of the user's own theme; empty without one. */
  homeBg: string
  /** One emoji. */
  weather: string
}

/** Sends the native home screen the data that it shows. */
export function handOffNativeHome(condition?: string) {
  if (!hasNative('openNative')) return
  const { blocks, hotseat, folders } = getLauncherState()
  const theme = deviceStorage.json('theme_customTheme') as { bgImage?: unknown } | null | undefined
  const payload: NativeHomePayload = {
    blocks,
    hotseat,
    folders,
    favorites: favoritesStore.list(),
    homeBg: typeof theme?.bgImage === 'string' ? theme.bgImage : '',
    weather: weatherGlyph(condition),
  }
  callNative('openNative', 'home', JSON.stringify(payload))
}
