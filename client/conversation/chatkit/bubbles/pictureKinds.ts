import type { SkillMessage } from '../../../../contract/chat.ts'
import { markdownPicture, replaceEnded } from '../markup/markup.ts'

/** Only pictures: they stand without a bubble around them. */
export function isPictureOnly({ content, images = [] }: SkillMessage): boolean {
  const words = replaceEnded(content, markdownPicture, ')', () => '')
  return !words.trim() && (images.length > 0 || words !== content)
}

export const isSticker = (address: string) => address.includes('/api/stickers/file/')
