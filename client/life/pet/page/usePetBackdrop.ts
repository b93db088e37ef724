/*
 * Paints the page colour into a CSS property of the root element, repaints it when the theme
 * changes, and sets the root's opacity back to 1 every 900 ms for the first 12 seconds, until the
 * calling scope is disposed of.
 */
import { onScopeDispose } from 'vue'
import { onThemeChange } from '../../../shell/theme/theme.ts'
import { isNightLook } from '../../../shell/theme/useNightLook.ts'
import { updateState } from '../../../shell/updates/updateState.ts'

const HOLD_EVERY_MS = 900
const HOLD_FOR_MS = 12_000

/** Gives the shell the page's colour, and keeps the document from being faded while the page settles. */
export function usePetBackdrop() {
  const { style } = document.documentElement
  const paint = () => style.setProperty('--active-page-bg', isNightLook() ? '#0A0E0C' : '#F4EFE3')
  function holdOpaque() {
    if (!updateState.announcement) style.opacity = '1'
  }

  paint()
  holdOpaque()
  const forgetTheme = onThemeChange(paint)
  const holding = setInterval(holdOpaque, HOLD_EVERY_MS)
  const release = setTimeout(() => clearInterval(holding), HOLD_FOR_MS)

  onScopeDispose(() => {
    forgetTheme()
    // Needed when the page is left within the 12 seconds; later it does nothing.
    clearInterval(holding)
    clearTimeout(release)
    style.removeProperty('--active-page-bg')
    style.opacity = '1'
  })
}
