/*
 * Makes the HTML of one message along one of two paths. A user's text only has its joints turned
 * into line breaks before writeTyped takes it, so none of the rules here touch it. Other text
 * loses its voice marks, is repaired and then goes through the rule table in writeMarkup. A bare
 * string has no role and takes the second path.
 */
import { isPlainAddress, type MarkupRule, markdownPicture, writeMarkup } from '../chatkit/markup/markup.ts'
import {
  codeRules,
  emphasisRule,
  flowing,
  isLink,
  joint,
  repairedText,
  replyPicture,
  replyStickerRules,
  strongRule,
  writeTyped,
} from '../chatkit/markup/markupRules.ts'
import { withoutVoiceMarks } from '../exchange/replyText.ts'

/**
 * A path needs exactly one leading slash: "/a.png" passes, "//host/a.png" fails on the lookahead.
 */
const isPicture = (address: string) => /^(https?:\/\/|data:image\/|\/(?!\/))/i.test(address)

const rules: MarkupRule[] = [
  ...codeRules,
  {
    pattern: markdownPicture,
    end: ')',
    make: (_, words = '', target = '') => {
      const address = target.trim()
      return isPicture(address) && isPlainAddress(address) ? replyPicture(address) : words
    },
  },
  ...replyStickerRules,
  {
    pattern: /(?<!!)\[([^[\]]+)\]\(([^)]*)\)/g,
    end: ')',
    make: (_, inner = '', target = '') => {
      const address = target.trim()
      return isLink(address) && isPlainAddress(address) ? { kind: 'link', address, inner } : inner
    },
  },
  // A bare address keeps its underscores
  { pattern: /https?:\/\/[!-~]*[a-z\d/]/gi, make: (text) => ({ kind: 'plain', text }) },
  strongRule,
  { pattern: /__([^_]+)__/g, make: (_, inner = '') => ({ kind: 'strong', inner }) },
  emphasisRule,
  { pattern: /_([^_]+)_/g, make: (_, inner = '') => ({ kind: 'emphasis', inner }) },
  flowing,
]

/** The HTML of a message's bubble. What the user typed shows as typed. */
export function renderMd(message: string | { role: string; content: string }): string {
  const { role, content } = typeof message === 'string' ? { role: '', content: message } : message
  if (!content) return ''
  if (role === 'user') return writeTyped(content.replace(joint, '\n'))
  return writeMarkup(repairedText(withoutVoiceMarks(content)), rules)
}
