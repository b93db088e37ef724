/*
 * Applies a manual day or night choice on the device, or drops it to follow the sun, and then
 * writes the matching theme to the settings.
 */
import { computed, ref } from 'vue'
import { changeSettings } from '../../shell/settings.ts'
import { manualMode, setManualMode } from '../../shell/theme/theme.ts'
import { useNightLook } from '../../shell/theme/useNightLook.ts'

export type ThemeMode = 'light' | 'dark'

/** The manual day or night choice. Both actions return whether the mode was also saved to the settings. */
export function useThemeChoice() {
  const isNight = useNightLook()
  const shownMode = computed<ThemeMode>(() => (isNight.value ? 'dark' : 'light'))
  const fixedToday = ref(manualMode())

  function apply(fixed: 'day' | 'night' | undefined, theme: ThemeMode) {
    // Set before the request, so the look doesn't wait for the settings and stays chosen even if
    // saving them fails.
    setManualMode(fixed)
    fixedToday.value = manualMode()
    return changeSettings((settings) => ({ ...settings, theme })).then(
      () => true,
      () => false,
    )
  }

  return {
    shownMode,
    fixedToday,
    choose: (mode: ThemeMode) => apply(mode === 'dark' ? 'night' : 'day', mode),
    followTheSun: () => apply(undefined, shownMode.value),
  }
}
