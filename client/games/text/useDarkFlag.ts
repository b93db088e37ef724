import { onMounted } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { watchLook } from '../../shell/theme/useNightLook.ts'

/** Follows the stored wish for a dark look. Dark themes and the night darken the screen by themselves. */
export function useDarkFlag() {
  // The frame sets this attribute anew for the next screen
  const apply = () => {
    document.documentElement.dataset.page = deviceStorage.text('mi-rel-dark') === 'true' ? 'dark' : 'plain'
  }
  onMounted(apply)
  watchLook(apply)
}
