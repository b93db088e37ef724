/*
 * Tells from a message's text and images whether it consists of pictures alone, and whether an
 * address is a sticker's.
 */
import type { SkillMessage } from '../../../../contract/chat/chat.ts'
import { markdownPicture, replaceEnded } from '../markup/markup.ts'
import { isPutIn } from '../markup/markupRules.ts'

/** Only pictures: they stand without a bubble around them. */
export function isPictureOnly({ role, content, images = [] }: SkillMessage): boolean {
  const isTyped = (words: string, address: string) => role === 'user' && !isPutIn(words, address)
  const words = replaceEnded(content, markdownPicture, ')', (found, name = '', address = '') =>
    isTyped(name, address) ? found : '',
  )
  // Words that differ from the content mean that a picture was taken out. An empty message without
  // images is therefore not a picture.
  return !words.trim() && (images.length > 0 || words !== content)
}

export const isSticker = (address: string) => address.includes('/api/stickers/file/')
