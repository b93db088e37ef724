import type { Feeling } from '../feeling.ts'
import type { Time } from '../time.ts'

/** Something that people tell, with what anybody might say to it. */
export interface Told {
  words: RegExp
  feeling: Feeling
  /** Written as in `Manner`; the character adds its own punctuation and a sigh or a cheer. */
  replies: string[]
  /** Only when it lies there; otherwise whenever. */
  time?: Time
  /** Whose matter it is. */
  whose: 'mine' | 'theirs' | 'anyones'
  /** It is asked, not told; undefined when it may be either. */
  asks?: boolean
}

const feelings: readonly Feeling[] = ['sad', 'bad', 'good', 'plain']

function toldFrom(entry: string): Told {
  const [head = '', ...replies] = entry.split('\n')
  const [marks = '', words = ''] = head.split(/: (.*)/)
  const has = (mark: string) => marks.split(' ').includes(mark)
  const feeling = feelings.find(has)
  if (!feeling || !words || !replies.length) throw new Error(`No news and replies: ${entry}`)
  const isAnyones = has('anyones') || has('asked') || has('either')
  return {
    words: new RegExp(words, 'i'),
    feeling,
    replies,
    time: has('ahead') ? 'ahead' : has('wished') ? 'wished' : undefined,
    whose: has('theirs') ? 'theirs' : isAnyones ? 'anyones' : 'mine',
    asks: has('either') ? undefined : has('asked'),
  }
}

/**
 * Reads such a list. The first line of an entry says how the news feel, then, if need be, whose they are (the user's own
 * unless "theirs" or "anyones"), when they happen ("ahead", "wished") and whether they are "asked" or "either" asked or
 * told, and after a colon the words by which they are known. The replies follow, one a line, and an empty line.
 */
export const toldIn = (list: string): Told[] =>
  list
    .trim()
    .split(/\n{2,}/)
    .map(toldFrom)
