import { type MarkupRule, writeMarkup } from '../../../conversation/chatkit/markup/markup.ts'
import {
  replyPicture,
  replyStickerRules,
  safeImageUrl,
  writeTyped,
} from '../../../conversation/chatkit/markup/markupRules.ts'
import { withoutSongs } from '../../../conversation/chatkit/music/musicCard.ts'
import { markdownImage } from '../reply/replyText.ts'

// Code and addresses are taken out first, so that the characters in them mean nothing
const rules: MarkupRule[] = [
  { pattern: /```([\s\S]*?)```/g, make: (_, text = '') => ({ kind: 'block', text }) },
  { pattern: /`([^`\n]+)`/g, make: (_, text = '') => ({ kind: 'code', text }) },
  {
    pattern: markdownImage,
    end: ')',
    make(_, words = '', target = '') {
      const address = safeImageUrl(target.trim())
      return address ? replyPicture(address) : words
    },
  },
  ...replyStickerRules,
  { pattern: /\*\*(.+?)\*\*/g, make: (_, inner = '') => ({ kind: 'strong', inner }) },
  { pattern: /\*([^*\n]+)\*/g, make: (_, inner = '') => ({ kind: 'emphasis', inner }) },
]

/** The markup of a bubble, for `RichText`. Unlike in the one-to-one chats every line break stays. */
export const renderGroupMessageHtml = (text = '', isOwn = false) =>
  isOwn ? writeTyped(text) : writeMarkup(withoutSongs(text), rules)
