import { onMounted, onScopeDispose, ref } from 'vue'

const KEYBOARD_PX = 120

/** True while the phone's keyboard takes a part of the window; `onOpen` runs when it has just come. */
export function useKeyboardOpen(onOpen?: () => void) {
  const isOpen = ref(false)
  /** The window without the keyboard, which may come in several steps and change its height while it is open. */
  let whole = { width: 0, height: 0 }

  function measure() {
    const { innerWidth: width, innerHeight: height } = window
    if (width !== whole.width || height > whole.height) whole = { width, height }
    const wasOpen = isOpen.value
    isOpen.value = whole.height - height > KEYBOARD_PX
    if (isOpen.value && !wasOpen) onOpen?.()
  }

  onMounted(() => {
    measure()
    window.addEventListener('resize', measure)
  })
  onScopeDispose(() => window.removeEventListener('resize', measure))
  return isOpen
}
