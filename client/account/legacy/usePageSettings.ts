/*
 * Loads and saves the theme for the settings page. Choosing a theme applies and saves it at once;
 * if that saving fails, `isThemeUnsaved` makes a later `save` write it again.
 */
import { ref } from 'vue'
import { applyBubbleSettings } from '../../conversation/chatkit/bubbleLook.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { changeSettings, readSettings } from '../../shell/settings.ts'
import { getThemeId } from '../../shell/theme/theme.ts'
import { type ThemeMode, useThemeChoice } from '../flows/useThemeChoice.ts'

const SAVED_MS = 2000

function storedTheme(): ThemeMode {
  const stored = deviceStorage.text('mi-rel-dark')
  // A stored value decides: "true" or "dark" means dark, other text light. With nothing stored,
  // the theme id decides.
  const isDark = stored ? stored === 'true' || stored === 'dark' : getThemeId() === 'moonlight'
  return isDark ? 'dark' : 'light'
}

/** The page's share of the settings record. The theme is all that it edits, so nothing else is written back. */
export function usePageSettings() {
  const theme = ref(storedTheme())
  const [isSavedShown, tellSaved] = useBriefly(false, SAVED_MS)
  const themeChoice = useThemeChoice()
  let isThemeChosen = false
  let isThemeUnsaved = false

  async function load() {
    const settings = await readSettings()
    // A reply that arrives after the user's choice must not overwrite it.
    if (settings.theme && !isThemeChosen) theme.value = settings.theme === 'dark' ? 'dark' : 'light'
    applyBubbleSettings(settings)
  }

  async function chooseTheme(mode: ThemeMode) {
    theme.value = mode
    isThemeChosen = true
    isThemeUnsaved = !(await themeChoice.choose(mode))
    tellSaved(!isThemeUnsaved)
  }

  async function save() {
    try {
      // Changes the record passed to the callback, not the one read by `load`, and hands it back
      // unchanged when no theme is waiting.
      await changeSettings((settings) => (isThemeUnsaved ? { ...settings, theme: theme.value } : settings))
      // Cleared after success, so a failed save can be repeated.
      isThemeUnsaved = false
      tellSaved(true)
    } catch (failure) {
      tellSaved(false)
      showToast(failureText(failure, '设置保存失败'), 'error')
    }
  }

  return { theme, isSavedShown, load, chooseTheme, save }
}
