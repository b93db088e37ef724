import { onScopeDispose, ref } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'

const SEEN = 'hasSeenHomeGuide_v2'
const PEEK = 30
const RECHECK_MS = 250

/** Shows new users once that there is a second page, by sliding it in a little and back. */
export function useHomeGuide(isCovered: () => boolean) {
  /** How far the second page has come in, in percent of its width. */
  const peek = ref(0)
  const isRunning = ref(false)
  let timer: ReturnType<typeof setTimeout>
  const wait = (ms: number) =>
    new Promise((resolve) => {
      timer = setTimeout(resolve, ms)
    })
  onScopeDispose(() => clearTimeout(timer))

  async function playPeek() {
    isRunning.value = true
    await wait(500)
    if (!isCovered()) {
      peek.value = PEEK
      await wait(750)
      peek.value = 0
      await wait(350)
    }
    isRunning.value = false
  }

  async function runHomeGuide() {
    if (deviceStorage.text(SEEN) !== undefined) return
    // A first start opens with questions and tips, and nobody would see the page move behind them
    do {
      while (isCovered()) await wait(RECHECK_MS)
      await playPeek()
    } while (isCovered())
    deviceStorage.setText(SEEN, '1')
  }

  return { peek, isRunning, runHomeGuide }
}
