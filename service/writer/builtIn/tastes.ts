import { seededRandom } from '../../random.ts'
import type { Character } from '../scene.ts'

type Taste = 'likes' | 'dislikes' | 'fears'

const words: [taste: Taste, word: RegExp][] = [
  ['dislikes', /不喜欢|讨厌|不爱/],
  ['fears', /害怕|怕/],
  ['likes', /喜欢|爱/],
]

/** What a persona says of likes and fears: "喜欢：雨声、旧车票", "讨厌下雨". */
function namedIn(persona: string): Record<Taste, string[]> {
  const named: Record<Taste, string[]> = { likes: [], dislikes: [], fears: [] }
  for (const sentence of persona.split(/[。；;\n]/)) {
    const taste = words.find(([, word]) => word.test(sentence))
    const list = taste && sentence.slice(sentence.search(taste[1])).replace(taste[1], '')
    if (list) named[taste[0]].push(...list.split(/[：:、，,和]/).filter(Boolean))
  }
  return named
}

/** Undefined when the persona doesn't tell. */
export function tasteFor({ persona }: Character, thing: string): Taste | undefined {
  const named = namedIn(persona)
  return (Object.keys(named) as Taste[]).find((taste) =>
    // 火 must not match 火锅
    named[taste].some(
      (one) => one === thing || one.includes(thing) || (one.length > 1 && thing.includes(one)),
    ),
  )
}

/** A yes or no that is always the same for this character and question. */
export const stableYes = ({ key }: Character, question: string, share = 0.55) =>
  seededRandom(`${key}/${question}`)() < share
