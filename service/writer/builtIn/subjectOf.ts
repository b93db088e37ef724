import { type Clause, clausesOf, clipped, inChinese, pronounIn } from './clauses.ts'
import { grief } from './phrases/subjects/heavy.ts'
import { subjects } from './phrases/subjects/index.ts'
import type { Subject } from './phrases/subjects/subject.ts'

/** What the user has been talking of for a while. */
export interface TalkedOf {
  matter: Subject
  /** This message has brought it up. */
  isNew: boolean
  /** How many messages ago something clearly belonged to it. */
  idle: number
  /** The message refers to the person only by a pronoun. */
  isOfThem: boolean
  /** 他 or 她: whoever it is about. */
  ta?: string
}

/** A subject ends after this many messages without a mention; sad ones last longer. */
const forgotten = ({ feeling }: Subject) => (feeling === 'sad' ? 8 : 5)

const isClosed = /不(说|聊|想|提)(这个|这些|他|她|了)|换个话题|(说|聊)点别的/

const opens = ({ opens, isOwn }: Subject, clauses: Clause[]) =>
  clauses.some(({ text, who, isTheirs }) => who !== 'you' && !(isOwn && isTheirs) && opens.test(text))

const touches = ({ aspects }: Subject, text: string) => aspects.some(([words]) => words.test(text))

/**
 * Whether a new subject may replace the current one. Finding old school marks among a late father's things isn't talk
 * of school.
 */
const mayFollow = (next: Subject, { matter, idle }: TalkedOf) =>
  // A sad subject never switches straight to a happy one
  !(matter.feeling === 'sad' && next.feeling === 'good') &&
  (idle > Math.min(matter.holds, 2) ||
    (idle > 0 && (matter.feeling !== 'sad' || subjects.indexOf(next) < subjects.indexOf(matter))))

/** The text refers to someone by a pronoun. */
const isOfSomebody = (text: string) => /(?<!其)[他她它](?!们)/.test(text)

/** The current subject after one more message. */
function after(now: TalkedOf | undefined, text: string, named: Subject | undefined): TalkedOf | undefined {
  if (!now || isClosed.test(text)) return
  const goesOn = named === now.matter || touches(now.matter, text)
  const isOfThem = !goesOn && !named && isOfSomebody(text)
  const idle = goesOn ? 0 : isOfThem ? now.idle : now.idle + 1
  return idle > forgotten(now.matter) ? undefined : { ...now, isNew: false, isOfThem, idle }
}

export function subjectOf(messages: string[]): TalkedOf | undefined {
  let now: TalkedOf | undefined
  let mourning: TalkedOf | undefined
  for (const message of messages) {
    const text = inChinese(clipped(message))
    const clauses = clausesOf(text)
    const named = subjects.find((one) => opens(one, clauses))
    now = after(now, text, named)
    if (named && (!now || mayFollow(named, now))) {
      now = { matter: named, isNew: true, isOfThem: false, idle: 0, ta: pronounIn(text) }
    }
    // After an everyday topic, a mention of the lost person returns to the bereavement
    const isLeft = now?.idle !== 0 || now.isOfThem
    if (mourning && isLeft && isOfSomebody(text) && touches(mourning.matter, text)) {
      now = { ...mourning, isNew: false, isOfThem: true, idle: 0, ta: pronounIn(text) }
    }
    if (now?.matter === grief) mourning = now
    if (now && (now.matter !== grief || !now.ta)) now.ta = pronounIn(text) ?? now.ta
  }
  return now
}
