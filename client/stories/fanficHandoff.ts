// The passage that the story plaza leaves for the story page's fanfic form.
import { tabStorage } from '../kit/storage.ts'
import { texts } from './records.ts'

const KEY = 'rerev_fanfic_prefix_v1'

export const leavePassage = (title: string, text: string) => tabStorage.setJson(KEY, { title, text })

/** It can be taken once; after that, and without one, both texts are empty. */
export function takePassage() {
  const passage = texts(tabStorage.json(KEY), 'title', 'text')
  tabStorage.remove(KEY)
  return passage
}
