import { computed, shallowReactive } from 'vue'

/** The paths whose last read failed since the screen was opened. The request layer fills it, the router empties it. */
export const failedLoads = shallowReactive(new Set<string>())

/** While this is true, an empty list may just have failed to load. */
export const hasFailedLoads = computed(() => failedLoads.size > 0)

export const NOT_LOADED = '暂时没能加载'

/** The empty-state text, or a "not loaded" text when a request has failed. */
export const emptyText = (text: string) => (hasFailedLoads.value ? NOT_LOADED : text)

/** The text for a number, or a dash instead of 0 when a request has failed. */
export const figureText = (figure: number, text = String(figure)) =>
  figure === 0 && hasFailedLoads.value ? '—' : text
