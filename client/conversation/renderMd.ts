import { drawingHosts } from '../shell/config.ts'
import { repairGeneratedImagePaths } from './chatkit/generatedPictures.ts'
import { isPlainAddress, type MarkupRule, writeMarkup } from './chatkit/markup.ts'
import { withoutSongs } from './chatkit/musicCard.ts'
import { builtinStickerTable } from './chatkit/stickers.ts'
import { withoutVoiceMarks } from './replyText.ts'

const htmlPicture = /<img\b[^>]*?\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))[^>]*>/gi

/** Between the texts of messages that went out as one. */
const joint = /\n===\n/g

const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
const hosts = drawingHosts.map(escapePattern).join('|')
const rawAddress = new RegExp(
  `(?<!\\]\\()(?:/api/image/generated/${hosts && `|https?://[^\\s"'\`<>)]*(?:${hosts})`})[^\\s"'\`<>)]*`,
  'gi',
)

/** Takes out the raw addresses of drawn pictures, with the quotes that stood around them. */
function withoutRawAddresses(text: string): string {
  return text
    .split('\n')
    .map((line) => {
      const rest = line.replace(rawAddress, '')
      return rest === line ? line : rest.replace(/^[`'"<>]+/, '').replace(/[`'"<>]+$/, '')
    })
    .join('\n')
}

const isPicture = (address: string) => /^(https?:\/\/|data:image\/|\/(?!\/))/i.test(address)
const isLink = (address: string) => /^(https?:\/\/|\/(?!\/))/i.test(address)

const rules: MarkupRule[] = [
  { pattern: /```(?:[^\s`]*\n)?([\s\S]*?)\n?```/g, make: (_, text = '') => ({ kind: 'block', text }) },
  { pattern: /`([^`]+)`/g, make: (_, text = '') => ({ kind: 'code', text }) },
  {
    pattern: /!\[([^\]]+)\]\(([^)]*)\)/g,
    make: (_, words = '', target = '') => {
      const address = target.trim()
      return isPicture(address) && isPlainAddress(address) ? { kind: 'picture', address } : words
    },
  },
  {
    pattern: /\[(?:表情：)?([^[\]]{1,3})\]/g,
    make: (found, name = '') => {
      const address = builtinStickerTable.get(name)
      return address ? { kind: 'sticker', address, name } : found
    },
  },
  {
    pattern: /(?<!!)\[([^\]]+)\]\(([^)]*)\)/g,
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
  const pictured = withoutSongs(words.replace(/\r\n?/g, '\n')).replace(
    htmlPicture,
    (_, ...addresses: string[]) => `![img](${addresses.slice(0, 3).find(Boolean) ?? ''})`,
  )
  const repaired = repairGeneratedImagePaths(pictured).replaceAll('![img]()', '')
  const text = withoutRawAddresses(repaired)
  return writeMarkup(isOwn ? text.replace(joint, '\n') : text, isOwn ? rules : [...rules, flowing])
}
