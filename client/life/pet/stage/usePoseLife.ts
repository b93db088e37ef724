// What the pet on the stage does and says: on a tap, on its own, and on the signals of the pet core.
import { ref, watch } from 'vue'
import { anyOf } from '../../../kit/chance.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { hungerStatus, petAction, petSpeech, petState } from '../petState.ts'
import {
  HUNGER_LINES,
  LONELY_LINES,
  POSE_AUTO_ACTIONS,
  POSE_DURATIONS,
  POSE_LINES,
  POSE_TAP_CYCLE,
  type PoseAction,
} from './poses.ts'

const LONELY_AFTER_MS = 24_000
const WEAK_LINE = '好饿…给我一点吃的吧…'
/**
 * A signal type without an entry here leaves the pose as it is. Feeding sends done, which shows
 * the full pose.
 */
const POSE_OF_SIGNAL: Record<string, PoseAction> = {
  done: 'full',
  sad: 'sad',
  wave: 'wave',
  review: 'peek',
  think: 'dance',
}

interface Listeners {
  onLine: (text: string) => void
  onTap: (action: PoseAction) => void
}

const chance = (share: number) => Math.random() < share

/**
 * The caller drives this: it calls `next` for a tap and has to call `liveOnItsOwn` again and
 * again, as nothing here repeats it. Signals from the pet's state arrive through the watcher
 * below.
 */
export function usePoseLife({ onLine, onTap }: Listeners) {
  const action = ref<PoseAction>('idle')
  const bubble = ref('')
  const [actionTimer, bubbleTimer] = [useTimeout(), useTimeout()]
  let tapPosition = 0
  let lastTap = Date.now()
  let hasSaidLonely = false
  // A tap adds 3, up to 100, and each turn on its own takes 1. From 100 it takes 82 such turns
  // without a tap to reach 18, where the pet may fall asleep.
  let energy = 100

  function say(text: string, ms = 2400) {
    bubble.value = text
    onLine(text)
    bubbleTimer.start(ms, () => (bubble.value = ''))
  }

  function setAction(next: PoseAction, options: { duration?: number; line?: string; silent?: boolean } = {}) {
    // A dead pet can only be put to idle.
    if (!petState.alive && next !== 'idle') return
    const { duration = POSE_DURATIONS[next], line = POSE_LINES[next], silent } = options
    action.value = next
    if (!silent) say(line)
    // Idle starts no timer of its own, so one left from an earlier pose has to be stopped here.
    actionTimer.stop()
    if (duration > 0) actionTimer.start(duration, () => (action.value = 'idle'))
  }

  function next() {
    lastTap = Date.now()
    hasSaidLonely = false
    energy = Math.min(100, energy + 3)
    if (!petState.alive) return
    // A hungry answer returns before the cycle moves on and without calling `onTap`, so the cycle
    // later resumes where it was.
    const grade = hungerStatus().key
    if (grade === 'critical') return setAction('sad', { duration: 1600, line: '救救我…快饿死了…' })
    if (grade === 'weak') return setAction('sad', { duration: 1600, line: WEAK_LINE })
    if (grade === 'hungry' && chance(0.55))
      return setAction('sad', { duration: 1450, line: anyOf(HUNGER_LINES) })
    // The first tap plays happy; after blink, the last entry, it begins again.
    const played = POSE_TAP_CYCLE[tapPosition++ % POSE_TAP_CYCLE.length] ?? 'idle'
    setAction(played)
    onTap(played)
  }

  function peekAndSay(lines: string[], ms: number) {
    say(anyOf(lines), ms)
    // Silent, because the pose's own line would replace the one just said.
    setAction('peek', { duration: 2200, silent: true })
  }

  function liveOnItsOwn() {
    // Poses that are still playing are never cut short from here.
    if (action.value !== 'idle' || !petState.enabled || !petState.alive) return
    if (Date.now() - lastTap > LONELY_AFTER_MS && !hasSaidLonely) {
      // Said once for each pause; the next tap or a reset allows it again.
      hasSaidLonely = true
      return peekAndSay(LONELY_LINES, 3200)
    }
    energy = Math.max(0, energy - 1)
    // The order matters. A critical or weak pet takes no pose here, even when it stays quiet. A
    // merely hungry one that misses its 55% chance goes on to the branches below.
    const grade = hungerStatus().key
    if (grade === 'critical') {
      if (chance(0.6)) say('救救我……快饿死了…', 3200)
    } else if (grade === 'weak') {
      if (chance(0.55)) say(WEAK_LINE, 3000)
    } else if (grade === 'hungry' && chance(0.55)) {
      peekAndSay(HUNGER_LINES, 3000)
    } else if (petState.satiety >= 88) {
      setAction('full', { duration: 1600, line: '吃饱了，想拍拍肚子～' })
    } else if (energy <= 18) {
      // Sleep lasts its 9 seconds from the table. Setting the energy to 78 puts the next sleep at
      // least 60 turns away.
      setAction('sleep', { line: '玩累了，我先睡一小会儿。' })
      energy = 78
    } else {
      setAction(anyOf(POSE_AUTO_ACTIONS))
    }
  }

  /** The energy carries over. */
  function reset() {
    actionTimer.stop()
    bubbleTimer.stop()
    bubble.value = ''
    action.value = 'idle'
    tapPosition = 0
    lastTap = Date.now()
    hasSaidLonely = false
  }

  // One watcher for both signals: a feeding sends both at once, and its thanks must come after the pose's own line
  watch([() => petAction.seq, () => petSpeech.seq], ([acted, spoken], [actedBefore, spokenBefore]) => {
    if (!petState.alive) return
    const pose = POSE_OF_SIGNAL[petAction.type]
    // Either signal runs this watcher, so without comparing the numbers a new remark would replay
    // the last pose.
    if (acted !== actedBefore && pose) setAction(pose)
    const isTooWeak = ['weak', 'critical'].includes(hungerStatus().key)
    // A weak or critical pet keeps its remarks to itself, though the pose above still plays.
    if (spoken !== spokenBefore && petSpeech.text && !isTooWeak) say(petSpeech.text)
  })

  return { action, bubble, say, setAction, next, liveOnItsOwn, reset }
}
