import { onScopeDispose, ref } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate } from '../../kit/time.ts'
import { onThemeChange } from '../../shell/theme/theme.ts'

const isNightNow = () => document.documentElement.dataset.theme === 'night'

/** Night or day as the theme has it, and the user's own choice, which holds for today. */
export function useDayNight() {
  const isNight = ref(isNightNow())
  const read = () => {
    isNight.value = isNightNow()
  }
  onScopeDispose(onThemeChange(read))

  function toggleDayNight() {
    const mode = isNightNow() ? 'day' : 'night'
    deviceStorage.setJson('theme_manualMode', { mode, date: localDate(new Date()) })
    window.__syncGlobalTheme?.()
    read()
  }
  return { isNight, toggleDayNight }
}
