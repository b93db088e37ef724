/*
 * Turns a message, given as text or with its role, into the HTML of its bubble. The text runs
 * through a chain of rewrites whose order counts, from line endings and songs over HTML pictures
 * to raw drawing addresses, and writeMarkup then applies the rule table. The user's own messages
 * keep their voice marks and single line breaks; for others the flowing rule joins the lines.
 */
import { drawingHosts } from '../shell/config.ts'
import { repairGeneratedImagePaths } from './chatkit/generatedPictures.ts'
import { isPlainAddress, type MarkupRule, markdownPicture, writeMarkup } from './chatkit/markup.ts'
import { withoutSongs } from './chatkit/musicCard.ts'
import { builtinStickerTable } from './chatkit/stickers.ts'
import { withoutVoiceMarks } from './replyText.ts'

const htmlPicture = /<img\s[^<>]*>/gi
/**
 * Each way of quoting has its own group, so one match fills at most one of the three. The leading
 * whitespace keeps "data-src" from matching.
 */
const source = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i

/** Between the texts of messages that went out as one. */
const joint = /\n===\n/g

/**
 * The lookbehind spares an address right after "](", which is the target of a Markdown link or
 * picture.
 */
const bareAddress = /(?<!\]\()https?:\/\/[^\s"'`<>)]*/gi
const isDrawing = (address: string) =>
  drawingHosts.some((host) => address.toLowerCase().includes(host.toLowerCase()))

/** Takes out the raw addresses of drawn pictures, with the quotes that stood around them. */
function withoutRawAddresses(text: string): string {
  return text
    .split('\n')
    .map((line) => {
      const rest = line.replace(bareAddress, (address) => (isDrawing(address) ? '' : address))
      // A line that lost nothing keeps its quotes. Where a quoted address was the whole line, the
      // two quotes left over go as well and the line ends up empty.
      return rest === line ? line : rest.replace(/^[`'"<>]+|(?<![`'"<>])[`'"<>]+$/g, '')
    })
    .join('\n')
}

const isPicture = (address: string) => /^(https?:\/\/|data:image\/|\/(?!\/))/i.test(address)
const isLink = (address: string) => /^(https?:\/\/|\/(?!\/))/i.test(address)

const rules: MarkupRule[] = [
  { pattern: /```(?:[^\s`]*\n)?([\s\S]*?)\n?```/g, make: (_, text = '') => ({ kind: 'block', text }) },
  { pattern: /`([^`]+)`/g, make: (_, text = '') => ({ kind: 'code', text }) },
  {
    pattern: markdownPicture,
    end: ')',
    make: (_, words = '', target = '') => {
      const address = target.trim()
      return isPicture(address) && isPlainAddress(address) ? { kind: 'picture', address } : words
    },
  },
  {
    pattern: /\[(?:表情：)?([^[\]]{1,3})\]/g,
    // A name that the table doesn't hold gives back the found text, brackets included.
    make: (found, name = '') => {
      const address = builtinStickerTable.get(name)
      return address ? { kind: 'sticker', address, name } : found
    },
  },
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
  { pattern: /\*\*([^*]+)\*\*/g, make: (_, inner = '') => ({ kind: 'strong', inner }) },
  { pattern: /__([^_]+)__/g, make: (_, inner = '') => ({ kind: 'strong', inner }) },
  { pattern: /\*([^*]+)\*/g, make: (_, inner = '') => ({ kind: 'emphasis', inner }) },
  { pattern: /_([^_]+)_/g, make: (_, inner = '') => ({ kind: 'emphasis', inner }) },
]

/** Models break lines at any width: only an empty line means a new one. */
const flowing: MarkupRule = { pattern: /\n+/g, make: (breaks) => (breaks.length > 1 ? '\n' : ' ') }

/** The markup that a bubble shows for a message. Only the user's own line breaks all count. */
export function renderMd(message: string | { role: string; content: string }): string {
  const { role, content } = typeof message === 'string' ? { role: '', content: message } : message
  if (!content) return ''
  const isOwn = role === 'user'
  const words = isOwn ? content : withoutVoiceMarks(content)
  // Line endings are unified first because joint only knows "\n". A tag becomes Markdown so that
  // the picture rule can draw it: <img src='/a.png'> turns into ![img](/a.png). A tag without a
  // source stays as it is.
  const pictured = withoutSongs(words.replace(/\r\n?/g, '\n')).replace(htmlPicture, (found) => {
    const addresses = source.exec(found)
    return addresses ? `![img](${addresses.slice(1).find(Boolean) ?? ''})` : found
  })
  const repaired = repairGeneratedImagePaths(pictured).replaceAll('![img]()', '')
  // Must follow the rewriting of tags: an address inside a tag stands after a quote, not after
  // "](", and a drawing's would be taken out.
  const text = withoutRawAddresses(repaired)
  return writeMarkup(isOwn ? text.replace(joint, '\n') : text, isOwn ? rules : [...rules, flowing])
}
