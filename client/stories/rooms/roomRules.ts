// What the screens of a possession room derive from the score that the service keeps.
import type { GodState } from '../../../contract/play/story.ts'

export const LAYERS = 3
export const MOST_LINES = 3
const LAST_ROUND = 12

/**
 * With 1 used and a budget of 6, two lines are left; with a budget of 1 and none used, one. Never
 * below 0.
 */
export const linesLeft = ({ used, budget }: GodState) => Math.max(0, Math.min(MOST_LINES - used, budget))

/**
 * The twelfth round closes the room even without a verdict.
 */
export const isOver = ({ ending, rounds }: GodState) => ending !== undefined || rounds >= LAST_ROUND

export const actCount = ({ notes, directs, whispers, plants }: GodState) =>
  notes.length + directs.length + whispers.length + plants.length

/**
 * The first match wins, so a mood both tense and doubtful is tense. No match gives undefined.
 */
export function moodTone(mood = '') {
  if (/紧张|戒备|慌|怕|急/.test(mood)) return 'tense'
  if (/疑|打量|不信/.test(mood)) return 'doubt'
  if (/平静|松|缓|安/.test(mood)) return 'calm'
}

const endWords = {
  good: { title: '你把话说破了', text: '灯亮起来的时候，屋里的人都松了口气——他们等这句话，等了很久。' },
  neutral: { title: '你只说了一半', text: '你碰到了那件事，但没说到最后。天亮以后，他们还得自己过下去。' },
  bad: { title: '谁也没说破', text: '你看了一整晚，一句真话都没来得及说。这间屋子会一直这样下去。' },
}
/**
 * A room that ran out of rounds without a verdict gets the bad ending's words.
 */
export const endWordsOf = ({ ending = 'bad' }: GodState) => endWords[ending]
