import { shallowRef } from 'vue'

/** The life panel of the chat in `chatInfo`, while it is mounted. */
export const rootLifePanel = shallowRef<{ open: () => Promise<void> } | null>(null)

export function openLifePanel() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (rootLifePanel.value) void rootLifePanel.value.open()
  else if (window.__openLifePanel) window.__openLifePanel()
  else alert('生活入口未就绪，请重进聊天页')
}
