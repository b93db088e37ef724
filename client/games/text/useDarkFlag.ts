import { onMounted } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { watchLook } from '../../shell/theme/useNightLook.ts'

/** Applies the stored dark-mode flag. Dark themes and night mode darken the screen without it. */
export function useDarkFlag() {
  // The frame sets this attribute anew for the next screen
  const apply = () => {
    document.documentElement.dataset.page = deviceStorage.text('mi-rel-dark') === 'true' ? 'dark' : 'plain'
  }
  onMounted(apply)
  watchLook(apply)
}
