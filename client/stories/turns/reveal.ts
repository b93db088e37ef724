// The typewriter: shows the entries of a turn one after another, character by character.
import type { StoryTurn } from '../../../contract/play/story.ts'

const BETWEEN_ENTRIES_MS = 360

function revealDelay(character: string) {
  if (character === '\n') return 380
  if ('。！？…'.includes(character)) return 250
  if ('，、；：'.includes(character)) return 110
  return /[a-z\d]/i.test(character) ? 26 : 44
}

/** One timer: starting it replaces the waiting step. */
interface Clock {
  start(ms: number, step: () => void): void
  stop(): void
}

interface Screen {
  begin(turn: StoryTurn): void
  /** `count` is the number of characters in `shown`. */
  show(turn: StoryTurn, shown: string, count: number): void
  finish(): void
  /** Nothing is left to show, for now. */
  idle(): void
}

export function createReveal(clock: Clock, screen: Screen) {
  let queue: StoryTurn[] = []
  let isRevealing = false

  function revealNext() {
    if (isRevealing) return
    const turn = queue.shift()
    if (!turn) return screen.idle()
    const characters = Array.from(turn.text)
    let shown = ''
    let count = 0
    const step = () => {
      const character = characters[count++]
      if (character === undefined) {
        isRevealing = false
        screen.finish()
        return clock.start(BETWEEN_ENTRIES_MS, revealNext)
      }
      shown += character
      screen.show(turn, shown, count)
      clock.start(revealDelay(character), step)
    }
    isRevealing = true
    screen.begin(turn)
    step()
  }

  return {
    add(turn: StoryTurn) {
      queue.push(turn)
      revealNext()
    },
    isIdle: () => !isRevealing && queue.length === 0,
    reset() {
      clock.stop()
      queue = []
      isRevealing = false
    },
  }
}

/** Three sentences to a paragraph, and a new one for every line. */
export function splitParagraphs(text: string): string[] {
  const paragraphs = text
    .split('\n')
    .filter((line) => line.trim())
    .flatMap((line) => {
      // The second alternative keeps the marks at the beginning of a line, such as a leading "……"
      const sentences = line.match(/[^。！？…]+[。！？…]*|^[。！？…]+[^。！？…]*[。！？…]*/g) ?? []
      return Array.from({ length: Math.ceil(sentences.length / 3) }, (_paragraph, place) =>
        sentences.slice(place * 3, place * 3 + 3).join(''),
      )
    })
  return paragraphs.length > 0 ? paragraphs : [text]
}
