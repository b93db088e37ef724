import { reactive, ref } from 'vue'
import { type Fields, textOf } from '../../../contract/fields.ts'
import { useTimeout } from '../../kit/useTimeout.ts'

const MESSAGE_MS = 4000

export const refusalLine = (reply: Fields, fallback: string) => `❌ ${textOf(reply.error) || fallback}`

/** A request that runs one at a time, and the line about its outcome, which clears itself. */
export function useAction() {
  const isBusy = ref(false)
  const message = ref('')
  const timer = useTimeout()

  function tell(line: string) {
    timer.stop()
    message.value = line
  }

  async function run(work: () => Promise<void>) {
    if (isBusy.value) return
    isBusy.value = true
    tell('')
    await work().catch(() => tell('❌ 网络错误'))
    isBusy.value = false
    timer.start(MESSAGE_MS, () => tell(''))
  }
  return reactive({ isBusy, message, tell, run })
}
