import { onScopeDispose, ref } from 'vue'

/** Whether the document is in its night look, kept current while the screen lives. */
export function useNight() {
  const root = document.documentElement
  const read = () => root.dataset.theme === 'night' || root.classList.contains('dark-mode')
  const isNight = ref(read())
  const observer = new MutationObserver(() => {
    isNight.value = read()
  })
  observer.observe(root, { attributes: true, attributeFilter: ['data-theme', 'class'] })
  onScopeDispose(() => observer.disconnect())
  return isNight
}
