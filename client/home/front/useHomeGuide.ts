import { onScopeDispose, ref } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'

const SEEN = 'hasSeenHomeGuide_v2'
const PEEK = 30

/** Shows new users once that there is a second page, by sliding it in a little and back. */
export function useHomeGuide() {
  /** How far the second page has come in, in percent of its width. */
  const peek = ref(0)
  const isRunning = ref(false)
  let timer: ReturnType<typeof setTimeout>
  const wait = (ms: number) =>
    new Promise((resolve) => {
      timer = setTimeout(resolve, ms)
    })
  onScopeDispose(() => clearTimeout(timer))

  async function runHomeGuide() {
    if (deviceStorage.text(SEEN) !== undefined) return
    isRunning.value = true
    await wait(500)
    peek.value = PEEK
    await wait(750)
    peek.value = 0
    await wait(350)
    isRunning.value = false
    deviceStorage.setText(SEEN, '1')
  }
  return { peek, isRunning, runHomeGuide }
}
