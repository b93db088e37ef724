import { ref } from 'vue'
import { useLayer } from '../../../kit/ui/layers.ts'
import { callNative } from '../../../shell/native/nativeBridge.ts'

/** A focus this soon after the plus panel opened is left over from the tap that opened it. */
const JUST_OPENED_MS = 300

/** Which panel stands under a chat's input row in place of the keyboard. The back key closes it. */
export function useInputPanels(focusInput: () => void) {
  const openPanel = ref<'plus' | 'stickers'>()
  let openedAt = 0

  function closePanels() {
    openPanel.value = undefined
  }
  useLayer(() => openPanel.value === 'plus', closePanels, null)

  function togglePanel(panel: 'plus' | 'stickers') {
    if (openPanel.value === panel) {
      closePanels()
      focusInput()
      return
    }
    openedAt = Date.now()
    callNative('hideKeyboard')
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    openPanel.value = panel
  }

  /** For the text box's focus event. */
  function yieldToKeyboard() {
    if (Date.now() - openedAt >= JUST_OPENED_MS) closePanels()
  }

  return { openPanel, togglePanel, closePanels, yieldToKeyboard }
}
