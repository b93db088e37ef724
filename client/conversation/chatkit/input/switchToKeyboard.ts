import { nextTick, type Ref } from 'vue'

/** Leaves voice input, and focuses the text box once it is drawn again. */
export async function switchToKeyboard(
  isVoiceMode: Ref<boolean>,
  input: Readonly<Ref<{ focus: () => unknown } | null | undefined>>,
) {
  isVoiceMode.value = false
  await nextTick()
  input.value?.focus()
}
