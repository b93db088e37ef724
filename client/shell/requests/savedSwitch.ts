import type { Ref } from 'vue'
import { showToast } from '../notices/notices.ts'
import { failureText, isRefusal, Refusal } from './replies.ts'

/**
 * The tap on a switch that the service keeps. It shows at once; when the service doesn't take it, the switch goes back and
 * the user is told. The function resolves with true once the new state is kept and still wanted. While `isOn` is undefined
 * nobody knows what a tap would change.
 */
export function savedSwitch(
  isOn: Ref<boolean | undefined>,
  save: (wanted: boolean) => Promise<unknown>,
  failed = '设置保存失败',
) {
  let kept: boolean | undefined
  let running = 0

  return async function toggle(): Promise<boolean> {
    if (isOn.value === undefined) return false
    if (!running) kept = isOn.value
    const wanted = !isOn.value
    isOn.value = wanted
    let isTaken = false
    running++
    try {
      const reply = await save(wanted)
      if (isRefusal(reply)) throw new Refusal(reply)
      kept = wanted
      isTaken = true
    } catch (failure) {
      showToast(failureText(failure, failed), 'error')
    }
    // A later tap has the last word, and its answer is still to come
    if (--running === 0) isOn.value = kept
    return isTaken && isOn.value === wanted
  }
}
