import { onBeforeUnmount, onMounted } from 'vue'
import { useRouter } from 'vue-router'
import { callNative } from '../shell/native/nativeBridge.ts'
import { isNightLook, watchLook } from '../shell/theme/useNightLook.ts'

/** Keeps the phone's status bar in the paper's colour while the page is open. */
export function usePaperStatusBar(nightAfterwards: string) {
  const paint = () => callNative('setStatusBarColor', isNightLook() ? '#0B0D0B' : '#F4EFE3')
  onMounted(paint)
  watchLook(paint)
  onBeforeUnmount(() => callNative('setStatusBarColor', isNightLook() ? nightAfterwards : '#ffffff'))
}

/** One screen back, or to `fallback` from a page that was opened directly. */
export function useBack(fallback: string) {
  const router = useRouter()
  return () => (history.length > 1 ? router.back() : void router.push(fallback))
}
