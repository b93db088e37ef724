// A player who speaks of self-harm gets the chats' help instead of a turn.
import type { StoryTurnRequest } from '../../../contract/play/story.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { helpText, interventionFor } from '../../writer/safety.ts'
import { namesOf } from './book.ts'

/** From the mention of someone else to the end of the clause, or to where the player speaks of themselves again. */
const aboutOthers = /(?:[他她谁]|死者)[^我\s，。！？；,.!?;]*/g

/** Many plots involve death: "问阿婆遗书在哪" is a move in the story, "我不想活了" is not. */
function ownWords(book: StoryBook, text: string) {
  const names = namesOf(book).filter((name) => !name.includes('我'))
  return names.reduce((words, name) => words.replaceAll(name, '他'), text).replace(aboutOthers, '，')
}

/** The notice that answers this request, or undefined when it is an ordinary turn. */
export function helpFor(book: StoryBook, { message, guide, direct, whisper, plant }: StoryTurnRequest) {
  const isOffered = [...book.play.choices, ...book.play.pitches].includes(message)
  const typed = [isOffered ? '' : message, guide, direct, whisper?.text, plant?.text]
  const help = interventionFor(ownWords(book, typed.join('\n')))
  return help && `故事先停在这里，这一轮没有扣分。\n${helpText(help)}`
}
