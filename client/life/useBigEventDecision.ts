import { readonly, ref } from 'vue'
import { showToast } from '../shell/notices/notices.ts'
import { at } from '../shell/requests/requestTable.ts'
import { send } from '../shell/requests/send.ts'

interface Reply {
  success?: boolean
  error?: string
  event?: { outcome?: string }
}

const texts = {
  choose: { done: '已做出选择', refused: '选择失败，请稍后再试', failed: '选择失败，请重试' },
  cancel: { done: '好，那不折腾了', refused: '取消失败', failed: '取消失败，请重试' },
}

/**
 * The user's part in a big event, the same on the life page and in the chats: one decision at a time, its outcome told,
 * and `decided` called when the event no longer waits.
 */
export function useBigEventDecision(character: () => string, decided: () => void) {
  const isDeciding = ref(false)

  async function decide(step: keyof typeof texts, body?: object) {
    const id = character()
    if (isDeciding.value || !id) return
    isDeciding.value = true
    try {
      const response = await send(['makes', 'POST', `${at`/api/agent/life/${id}`}/big-events/${step}`, body])
      const reply = (await response.json().catch(() => null)) as Reply | null
      if (!response.ok || reply?.success !== true) {
        showToast(reply?.error || texts[step].refused, 'error')
        if (response.status === 409 && id === character()) decided() // The event is over
        return
      }
      showToast((step === 'choose' && reply.event?.outcome) || texts[step].done, 'success')
      if (id === character()) decided()
    } catch {
      showToast(texts[step].failed, 'error')
    } finally {
      isDeciding.value = false
    }
  }

  return {
    isDeciding: readonly(isDeciding),
    choose: async (label: string) => {
      if (label) await decide('choose', { choice: label })
    },
    cancel: (title: string) => decide('cancel', { title }),
  }
}
