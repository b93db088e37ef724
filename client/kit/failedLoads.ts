import { computed, shallowReactive } from 'vue'

/** The paths whose last read failed since the screen was opened. The request layer fills it, the router empties it. */
export const failedLoads = shallowReactive(new Set<string>())

/** While this holds, an empty list may only be one that didn't arrive. */
export const hasFailedLoads = computed(() => failedLoads.size > 0)

export const NOT_LOADED = '暂时没能加载'

/** The words for an empty list, unless nobody can tell that it is empty. */
export const emptyText = (text: string) => (hasFailedLoads.value ? NOT_LOADED : text)

/** The text for a figure, or a dash in place of a 0 that may only be a figure that didn't arrive. */
export const figureText = (figure: number, text = String(figure)) =>
  figure === 0 && hasFailedLoads.value ? '—' : text
