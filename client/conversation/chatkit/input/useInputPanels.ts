import { ref } from 'vue'
import { useLayer } from '../../../kit/ui/layers/layers.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { dismissKeyboard } from '../../../shell/app/dismissKeyboard.ts'
import { callNative } from '../../../shell/native/nativeBridge.ts'

/** A focus this soon after the plus panel opened is left over from the tap that opened it. */
const JUST_OPENED_MS = 300
const HIDDEN_MS = 120

interface InputPanelSettings {
  /** Runs when a panel is closed by its own button. */
  afterClosing?: () => void
  /** The text box is hidden for a moment when a panel opens: some keyboards only close when their field is gone. */
  hidesInput?: boolean
}

/** Which panel stands under a chat's input row in place of the keyboard. The back key closes it. */
export function useInputPanels({ afterClosing, hidesInput = false }: InputPanelSettings) {
  const openPanel = ref<'plus' | 'stickers'>()
  const isInputHidden = ref(false)
  const hiding = useTimeout()
  let openedAt = 0

  function showInput() {
    isInputHidden.value = false
  }

  function closePanels() {
    openPanel.value = undefined
    showInput()
  }
  useLayer(() => openPanel.value === 'plus', closePanels, null)

  function togglePanel(panel: 'plus' | 'stickers') {
    if (openPanel.value === panel) {
      closePanels()
      afterClosing?.()
      return
    }
    openedAt = Date.now()
    openPanel.value = panel
    if (hidesInput) {
      dismissKeyboard()
      isInputHidden.value = true
      hiding.start(HIDDEN_MS, showInput)
    } else {
      callNative('hideKeyboard')
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    }
  }

  /** For the text box's focus event. */
  function yieldToKeyboard() {
    if (Date.now() - openedAt >= JUST_OPENED_MS) closePanels()
  }

  return { openPanel, isInputHidden, togglePanel, closePanels, yieldToKeyboard }
}
