import { ref } from 'vue'

declare global {
  interface Window {
    __rerevSharedAudio?: HTMLAudioElement | null
    /** The phone's own home screen skips to the next song with it. */
    __wallNextSong?: () => void
  }
}

const STYLES = '/widgets/wall.css'
const hasStyles = ref(false)

/**
 * Links the style sheet shared with the catalogue page. True once it has loaded, so that widgets don't flash unstyled.
 */
export function useWallStyles() {
  if (document.querySelector(`link[href="${STYLES}"]`)) return hasStyles
  const settle = () => {
    hasStyles.value = true
  }
  const link = Object.assign(document.createElement('link'), {
    rel: 'stylesheet',
    href: STYLES,
    onload: settle,
    onerror: settle,
  })
  document.head.append(link)
  return hasStyles
}
