import type { Feeling } from '../kinds.ts'

/** A subject that lasts for many messages, most of which make sense only in its context. */
export interface Subject {
  /** How it feels to speak of it. */
  feeling: Feeling
  /** Words that bring it up. */
  opens: RegExp
  /** It is only brought up when it happens to the user. */
  isOwn?: boolean
  /** It is about the character and the user themselves. */
  isOfYou?: boolean
  /** For this many messages after one on the subject, anything else counts as part of it. */
  holds: number
  /** What is said when it is first told, where everyday replies won't do. */
  news?: string
  /** What is told or asked of it again and again. The first that fits and has something new to say counts. */
  aspects: [words: RegExp, replies: string][]
  /** Replies to any other statement about it. Good and bad news may have their own lines. */
  told: { plain?: string; good?: string; bad?: string }
  /** To all else that is asked about it. */
  asked: string
}

/*
 * Replies are written as in `Manner`, one a line; `{ta}` is 他 or 她, whoever is meant. They may be said at any point of
 * the conversation, so they claim nothing that the user may not have said.
 */
