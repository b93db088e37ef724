/*
 * Gives the intro script a stage made of Vue state, timers and audio, and reports the result when
 * the scene is over. The script runs on mount and writes into the reactive scene, while tap and
 * pick resolve the promise it is waiting on. The score grows with the picks and is sent once,
 * either after the last step or on a skip. Ending the scene clears isAlive, which leaves the
 * script pending for good.
 */
import { onMounted, onScopeDispose, reactive } from 'vue'
import { useRouter } from 'vue-router'
import { at } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'
import { backdrops, type IntroChoice, lineTable, runIntroScript, type Stage } from './introScript.ts'

declare global {
  interface Window {
    /** Takes the pick of the current choice point. */
    __introPick?: (choice: IntroChoice) => void
  }
}

const LONGEST_LINE_MS = 6000

interface SceneState {
  lines: { id: number; text: string; mine: boolean }[]
  choices: (IntroChoice & { dead: boolean })[]
}

export function useIntroScene(slug: string) {
  const router = useRouter()
  const scene = reactive<Stage['scene'] & SceneState>({
    backdrop: backdrops[0],
    narration: '',
    lines: [],
    choices: [],
    hasHint: false,
    isScanning: false,
    hasEndingCard: false,
  })
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let isAlive = true
  // Kept apart from isAlive, which also turns false when the scene ends with the page still open.
  let isLeft = false
  let score = 0
  let lineCount = 0
  let clip: HTMLAudioElement | undefined
  let onTap: (() => void) | undefined

  /** Runs `step` later unless the scene ends first. Gives the function that cancels it. */
  function after(ms: number, step: () => void) {
    const timer = setTimeout(() => isAlive && step(), ms)
    timers.add(timer)
    return () => clearTimeout(timer)
  }

  function showLine(text: string, mine: boolean) {
    // The counter is not reset when lines are cleared, so an id is not used twice in one scene.
    scene.lines.push({ id: lineCount++, text, mine })
  }

  /** Ends with the clip. Without sound the line stays for about the time it takes to read. */
  function sayLine(key: number) {
    const text = lineTable[key] ?? ''
    showLine(text, false)
    clip?.pause()
    return new Promise<void>((resolve) => {
      const listeners = new AbortController()
      const end = () => {
        // cancelCap is declared further down, but end first runs from a timer or an event, when it
        // is already set.
        cancelCap()
        listeners.abort()
        if (isAlive) resolve()
      }
      // Bounds the wait even if the clip neither ends nor fails.
      const cancelCap = after(LONGEST_LINE_MS, end)
      try {
        const { signal } = listeners
        clip = new Audio(at`/intro/${slug}/voice/${key}.mp3`)
        clip.addEventListener('ended', end, { signal })
        // A line of 10 characters stays 3000 ms here and 3300 ms when play is refused. From 20
        // characters on, the 6000 ms cap comes first or at the same time.
        clip.addEventListener('error', () => after(Math.max(1000, text.length * 300), end), { signal })
        clip.play().catch(() => after(Math.max(1200, text.length * 330), end))
      } catch {
        after(1200, end)
      }
    })
  }

  async function offerChoices(choices: IntroChoice[]) {
    // Copies take the dead flag, so the script's own choice lists stay unchanged.
    scene.choices = choices.map((choice) => ({ ...choice, dead: false }))
    scene.hasHint = false
    let isSpent = false
    const picked = await new Promise<IntroChoice>((resolve) => {
      window.__introPick = (choice) => {
        // The handler stays on window after a pick, so without isSpent a second press would add to
        // the score again.
        if (!isAlive || isSpent) return
        isSpent = true
        for (const shown of scene.choices) shown.dead = true
        score += choice.score ?? 0
        resolve(choice)
      }
    })
    scene.choices = []
    return picked
  }

  function endScene() {
    isAlive = false
    onTap = undefined
    for (const timer of timers) clearTimeout(timer)
    clip?.pause()
  }

  async function finishIntro(skipped: boolean) {
    // A second skip, or a skip after the page was left, stops here and sends no second report.
    if (!isAlive) return
    endScene()
    // If the report fails, the scene is simply offered again
    await sendOnce(['makes', 'POST', at`/api/chat/${slug}/intro`, { score, skipped }]).catch(() => undefined)
    // The user may have left while the report was under way, and must not be pulled to the chat
    // then.
    if (!isLeft) await router.replace(at`/chat/${slug}`)
  }

  onMounted(async () => {
    await runIntroScript({
      scene,
      sayLine,
      offerChoices,
      pause: (ms) => new Promise((resolve) => after(ms, resolve)),
      waitForTap: () =>
        new Promise((resolve) => {
          onTap = resolve
        }),
      showOwnLine: (text) => showLine(text, true),
      clearLines: () => {
        scene.lines = []
      },
    })
    await finishIntro(false)
  })
  onScopeDispose(() => {
    isLeft = true
    endScene()
  })

  return {
    scene,
    tap: () => onTap?.(),
    pick: (choice: IntroChoice) => window.__introPick?.(choice),
    skip: () => finishIntro(true),
  }
}
