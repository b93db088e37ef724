import { replaceEnded } from '../conversation/chatkit/markup/markup.ts'

/** Text in full-width parentheses, or in ASCII ones unless it begins with a digit. */
export const actionPattern = /（([^（）]+)）|\(([^\d()][^()]*)\)/g

interface ActionPart {
  text: string
  isAction: boolean
}

/** What a reply says and what it does, in the order of the text. The target of a link is no action. */
export function splitActionParts(text: string): ActionPart[] {
  const parts: ActionPart[] = []
  let from = 0
  for (const { 0: found, 1: wide, 2: narrow, index } of text.matchAll(actionPattern)) {
    if (narrow && text[index - 1] === ']') continue
    parts.push(
      { text: text.slice(from, index), isAction: false },
      { text: wide ?? narrow ?? '', isAction: true },
    )
    from = index + found.length
  }
  parts.push({ text: text.slice(from), isAction: false })
  return parts.map((part) => ({ ...part, text: part.text.trim() })).filter((part) => part.text)
}

/** A reply without its directions for the voice. */
export function cleanReplyText(text: string): string {
  const cleaned = text
    .replace(/^\s*语气[ \t]*[:：][^\n]*\n?/, '')
    .replace(/\[VOICE\]/gi, '')
    .replace(/^\s*\n/, '')
  return cleaned.trim() ? cleaned : ''
}

/** The character's own pictures, which it writes as `![img](address)`, and the text around them. */
export function takeOwnPictures(content: string) {
  const pictures: string[] = []
  if (!content.includes('![img](')) return { text: content.trim(), pictures }
  const text = replaceEnded(content, /!\[img\]\(([^)]+)\)/g, ')', (_, address = '') => {
    pictures.push(address)
    return ''
  })
  return { text: text.trim(), pictures }
}

/** The service is still making a picture. */
export const hasPictureMarker = (pending: string) => pending.includes('[IMG')

export const visiblePendingText = (pending: string) =>
  pending
    .replace(/!?\[IMG:[^\]]*\]?/g, '')
    .replace(/\[IMG\][^。！？\n]*/g, '')
    .trim()
