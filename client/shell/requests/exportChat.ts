import { showToast } from '../notices/notices.ts'
import { apiClient } from './apiClient.ts'
import { send } from './send.ts'

/** Saves a conversation as a file. The service is asked first, since a window that gets a refusal shows nothing of use. */
export async function exportChat(slug: string) {
  const address = apiClient.exportChat(slug)
  try {
    const response = await send(['GET', address])
    void response.body?.cancel()
    if (response.ok) return void window.open(address, '_blank')
  } catch {
    // Told like a refusal
  }
  showToast('导出失败，请重试', 'error')
}
