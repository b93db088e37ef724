import { ref } from 'vue'

const SHOWN_MS = 2500

/** The one-line notice of the agents page. It outlives the page, which closes right after telling of a save. */
export const pageNotice = ref('')
let timer: ReturnType<typeof setTimeout> | undefined

export function showPageNotice(text: string) {
  pageNotice.value = text
  clearTimeout(timer)
  timer = setTimeout(() => {
    pageNotice.value = ''
  }, SHOWN_MS)
}
