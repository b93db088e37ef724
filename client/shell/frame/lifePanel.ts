import { ref, shallowRef, watch } from 'vue'
import { chatInfo } from '../stores/chatInfo.ts'

/** The life panel of the chat in `chatInfo`, while it is mounted. */
export const rootLifePanel = shallowRef<{ open: () => Promise<void> } | null>(null)

/** Its code is loaded at the first tap, so that a chat opens without it. */
const wasAskedFor = ref(false)

/** The private chat brings a panel of its own. */
export const needsRootLifePanel = () =>
  wasAskedFor.value && chatInfo.value.slug !== '' && chatInfo.value.type !== 'agent'

const LOADING_MS = 5000
let isWaiting = false

/** Ends when the panel is mounted, or when its code has evidently failed to load. */
const panelLoaded = () =>
  new Promise<void>((resolve) => {
    const end = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const stop = watch(rootLifePanel, end, { flush: 'post' })
    const timer = setTimeout(end, LOADING_MS)
  })

export async function openLifePanel() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (isWaiting) return
  wasAskedFor.value = true
  if (!rootLifePanel.value && needsRootLifePanel()) {
    const screen = location.hash
    isWaiting = true
    await panelLoaded()
    isWaiting = false
    if (location.hash !== screen) return
  }
  if (rootLifePanel.value) void rootLifePanel.value.open()
  else if (window.__openLifePanel) window.__openLifePanel()
  else alert('生活入口未就绪，请重进聊天页')
}
