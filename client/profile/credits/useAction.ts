import { reactive, ref } from 'vue'
import { type Fields, textOf } from '../../../contract/fields.ts'
import { useTimeout } from '../../kit/useTimeout.ts'

const MESSAGE_MS = 4000

export const refusalLine = (reply: Fields, fallback: string) => `❌ ${textOf(reply.error) || fallback}`

/**
 * A request that runs one at a time, and the line about its outcome, which clears itself. `readAgain` renews the figures
 * after a failure: the answer may have got lost, or another device was faster.
 */
export function useAction(readAgain: () => unknown) {
  const isBusy = ref(false)
  const message = ref('')
  const timer = useTimeout()

  function tell(line: string) {
    timer.stop()
    message.value = line
  }

  function fail(line: string) {
    tell(line)
    void readAgain()
  }

  async function run(work: () => Promise<void>) {
    if (isBusy.value) return
    isBusy.value = true
    tell('')
    await work().catch(() => fail('❌ 网络错误'))
    isBusy.value = false
    timer.start(MESSAGE_MS, () => tell(''))
  }
  return reactive({ isBusy, message, tell, fail, run })
}
