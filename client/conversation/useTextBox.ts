import { nextTick, onMounted, onScopeDispose, ref, shallowRef } from 'vue'
import { callNative } from '../shell/nativeBridge.ts'
import type { ChatState } from './useChatState.ts'

const KEYBOARD_PX = 120

/** The text box of the conversation: its height, its focus, and the keyboard that comes with it. */
export function useTextBox(chat: ChatState) {
  /** The input row puts its text box here while it is drawn. */
  const textBox = shallowRef<HTMLTextAreaElement | null>(null)
  const isKeyboardOpen = ref(false)

  const focusInput = () => textBox.value?.focus({ preventScroll: true })

  /** As high as its text; the style sheet says where it ends. */
  async function fitInput() {
    await nextTick()
    const box = textBox.value
    if (!box) return
    box.style.height = 'auto'
    box.style.height = `${box.scrollHeight}px`
  }

  /** After a send the user goes on writing: the keyboard stays. */
  function keepWriting() {
    void fitInput()
    focusInput()
    setTimeout(focusInput, 100)
    setTimeout(focusInput, 300)
    setTimeout(() => callNative('keepKeyboard'), 50)
  }

  /** A tap on a button takes the focus away; the text box takes it back. Fields and dialogs may keep it. */
  async function holdFocus({ relatedTarget }: FocusEvent) {
    if (!(relatedTarget instanceof Element) || chat.isCalling.value) return
    if (relatedTarget.closest('textarea, input, select, [role="dialog"]')) return
    await nextTick()
    focusInput()
  }

  /** The window without the keyboard, which may come in several steps and change its height while it is open. */
  let whole = { width: 0, height: 0 }
  function watchKeyboard() {
    const { innerWidth: width, innerHeight: height } = window
    if (width !== whole.width || height > whole.height) whole = { width, height }
    const isOpen = whole.height - height > KEYBOARD_PX
    if (isOpen && !isKeyboardOpen.value) chat.scrollToLatest()
    isKeyboardOpen.value = isOpen
  }
  onMounted(() => {
    watchKeyboard()
    window.addEventListener('resize', watchKeyboard)
  })
  onScopeDispose(() => window.removeEventListener('resize', watchKeyboard))

  return { textBox, isKeyboardOpen, focusInput, fitInput, keepWriting, holdFocus }
}
