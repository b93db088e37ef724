import { nextTick, type Ref } from 'vue'
import { callNative } from '../../../shell/native/nativeBridge.ts'

/** The height and the focus of a chat's text box. */
export function useTextBox(box: Readonly<Ref<HTMLTextAreaElement | null>>, holdsFocus: () => boolean) {
  let isTabbing = false

  const focus = () => box.value?.focus({ preventScroll: true })

  /** As high as its text; the style sheet says where it ends. */
  async function fitHeight() {
    await nextTick()
    if (!box.value) return
    box.value.style.height = 'auto'
    box.value.style.height = `${box.value.scrollHeight}px`
  }

  /** After a send the user goes on writing: the keyboard stays. */
  function keepWriting() {
    void fitHeight()
    focus()
    setTimeout(focus, 100)
    setTimeout(focus, 300)
    setTimeout(() => callNative('keepKeyboard'), 50)
  }

  function noteKey({ key }: KeyboardEvent) {
    isTabbing = key === 'Tab'
  }

  /** A tap on a button takes the focus away, and the text box takes it back. Fields, layers and the Tab key may have it. */
  async function holdFocus({ relatedTarget }: FocusEvent) {
    const isMeant = isTabbing
    isTabbing = false
    if (isMeant || !holdsFocus() || !(relatedTarget instanceof Element)) return
    if (relatedTarget.closest('textarea, input, select, #layers, [role="dialog"]')) return
    await nextTick()
    focus()
  }

  return { focus, fitHeight, keepWriting, noteKey, holdFocus }
}
