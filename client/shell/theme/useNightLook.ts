import { onScopeDispose, type Ref, ref } from 'vue'

const root = document.documentElement

/** By the hour, or by a dark theme. */
export const isNightLook = () => root.dataset.theme === 'night' || root.classList.contains('dark-mode')

/** Calls `changed` whenever the look may have changed, while the component lives. */
export function watchLook(changed: () => void) {
  const looks = new MutationObserver(changed)
  looks.observe(root, { attributeFilter: ['data-theme', 'class'] })
  onScopeDispose(() => looks.disconnect())
}

/** For screens that draw or say something else at night than the style variables can. */
export function useNightLook(): Readonly<Ref<boolean>> {
  const isNight = ref(isNightLook())
  watchLook(() => {
    isNight.value = isNightLook()
  })
  return isNight
}
