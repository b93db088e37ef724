import { type MarkupRule, writeMarkup } from '../conversation/chatkit/markup/markup.ts'
import {
  codeRules,
  emphasisRule,
  flowing,
  isLink,
  repairedText,
  replyPicture,
  replyStickerRules,
  safeImageUrl,
  strongRule,
  writeTyped,
} from '../conversation/chatkit/markup/markupRules.ts'
import { actionPattern, cleanReplyText } from './replyText.ts'

const sourcelessPicture = /<img(?![^<>]*\ssrc\s*=)(?:\s[^<>]*)?>/gi

/** Models repeat the address of a picture that they drew; it is shown once. */
function pictureRule(): MarkupRule {
  const drawn = new Set<string>()
  return {
    pattern: /!\[([^[\]]*)\]\(([^)]*)\)/g,
    end: ')',
    make: (_, words = '', target = '') => {
      const address = target.trim()
      if (!safeImageUrl(address)) return words
      if (words === 'img' && drawn.has(address)) return ''
      drawn.add(address)
      return replyPicture(address)
    },
  }
}

/** What is left of the quotes that stood around a repaired address. */
const strayQuotes: MarkupRule = { pattern: /^[`'"<>]+|(?<![`'"<>])[`'"<>]+$/gm, make: () => '' }

const linkRule: MarkupRule = {
  pattern: /(?<!!)\[([^[\]]+)\]\(([^)]*)\)/g,
  end: ')',
  make: (_, inner = '', target = '') => {
    const address = target.trim()
    return isLink(address) ? { kind: 'link', address, inner } : inner
  },
}

const actionRule: MarkupRule = {
  pattern: actionPattern,
  make: (_, wide, narrow) => ({ kind: 'action', inner: wide || narrow || '' }),
}

const emptyLines = /\n(?:[^\S\n]*\n)+/g

/** The markup of a bubble, for `RichText`. A plain text counts as the character's. Actions come as `<i>`. */
export function renderPrivateMessageHtml(message: string | { role: string; content: string }): string {
  const { role, content } = typeof message === 'string' ? { role: 'assistant', content: message } : message
  if (role === 'user') return writeTyped(content.replace(emptyLines, '\n\n').trim())
  const text = repairedText(cleanReplyText(content).replace(sourcelessPicture, ''))
  // Addresses and code are taken out first, so that the characters in them mean nothing
  const rules = [
    ...codeRules,
    pictureRule(),
    strayQuotes,
    linkRule,
    ...replyStickerRules,
    strongRule,
    emphasisRule,
  ]
  return writeMarkup(text.trim(), [...rules, actionRule, flowing])
}
