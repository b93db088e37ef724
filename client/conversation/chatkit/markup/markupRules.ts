// The markup that all chats read alike.
import type { SkillMessage } from '../../../../contract/chat/chat.ts'
import { drawingHosts } from '../../../shell/config.ts'
import { isOwnPicture } from '../../../shell/ownPictures.ts'
import { parseMusicCard, withoutSongs, withoutSongTags, withSongTitle } from '../music/musicCard.ts'
import { builtinStickerTable, stickerMark } from './builtinStickerTable.ts'
import { repairGeneratedImagePaths } from './generatedPictures.ts'
import {
  isPlainAddress,
  type MarkupRule,
  markdownPicture,
  type Piece,
  replaceEnded,
  writeMarkup,
} from './markup.ts'

const htmlPicture = /<img\s[^<>]*>/gi
const source = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i

const bareAddress = /(?<!\]\()https?:\/\/[^\s"'`<>)]*/gi
const isDrawing = (address: string) =>
  drawingHosts.some((host) => address.toLowerCase().includes(host.toLowerCase()))

/** Removes the bare addresses of generated pictures, along with any quotes around them. */
function withoutRawAddresses(text: string): string {
  return text
    .split('\n')
    .map((line) => {
      const rest = line.replace(bareAddress, (address) => (isDrawing(address) ? '' : address))
      return rest === line ? line : rest.replace(/^[`'"<>]+|(?<![`'"<>])[`'"<>]+$/g, '')
    })
    .join('\n')
}

/** Message text without song tags, and with every picture as markdown, however the model wrote it. */
export function repairedText(words: string): string {
  const pictured = withoutSongs(words.replace(/\r\n?/g, '\n')).replace(htmlPicture, (found) => {
    const addresses = source.exec(found)
    return addresses ? `![img](${addresses.slice(1).find(Boolean) ?? ''})` : found
  })
  return withoutRawAddresses(repairGeneratedImagePaths(pictured).replaceAll('![img]()', ''))
}

/** The address, if a message may show it as a picture. Under /pictures/ lie those that come with the client. */
export const safeImageUrl = (address: string) =>
  /^(https?:\/\/|\/api\/|\/pictures\/|data:image\/|blob:)/i.test(address) && isPlainAddress(address)
    ? address
    : undefined

export const replyPicture = (address: string): Piece => ({
  kind: 'picture',
  address,
  isAway: !isOwnPicture(address),
})

export const isLink = (address: string) => /^(https?:\/\/|\/(?![/\\]))/i.test(address)

export const codeRules: MarkupRule[] = [
  { pattern: /```(?:[^\s`]*\n)?([\s\S]*?)\n?```/g, make: (_, text = '') => ({ kind: 'block', text }) },
  { pattern: /`([^`]+)`/g, make: (_, text = '') => ({ kind: 'code', text }) },
]

const stickerRule: MarkupRule = {
  pattern: /\[(?:表情：)?([^[\]]{1,3})\]/g,
  make: (found, name = '') => {
    const address = builtinStickerTable.get(name)
    return address ? { kind: 'sticker', address, name } : found
  },
}

/** In a reply, a sticker that doesn't exist reads as a gesture. */
export const replyStickerRules: MarkupRule[] = [
  {
    pattern: stickerMark,
    make: (_, name = '') => (builtinStickerTable.has(name) ? `[${name}]` : `（${name}）`),
  },
  stickerRule,
]

export const strongRule: MarkupRule = {
  pattern: /\*\*([^*]+)\*\*/g,
  make: (_, inner = '') => ({ kind: 'strong', inner }),
}
export const emphasisRule: MarkupRule = {
  pattern: /\*([^*]+)\*/g,
  make: (_, inner = '') => ({ kind: 'emphasis', inner }),
}

/** Models break lines at any width: only an empty line means a new one. */
export const flowing: MarkupRule = { pattern: /\n+/g, make: (breaks) => (breaks.length > 1 ? '\n' : ' ') }

/** True for a picture that a chat put into the user's message. Anything else that looks like one was typed. */
export const isPutIn = (words: string, address: string) =>
  (words === 'img' || address.startsWith('/api/')) && safeImageUrl(address) !== undefined

const ownPicture: MarkupRule = {
  pattern: markdownPicture,
  end: ')',
  make: (found, words = '', address = '') => (isPutIn(words, address) ? { kind: 'picture', address } : found),
}

/** The bubble of what a person typed, in every chat: each character shows, and only stickers and pictures are drawn. */
export const writeTyped = (text: string) =>
  writeMarkup(withoutSongTags(text.replace(/\r\n?/g, '\n')), [ownPicture, stickerRule])

/** What a person typed, as one text for lists and quotes: only what a chat put into it is named instead of spelled out. */
export const typedWords = (text: string) =>
  replaceEnded(withoutSongTags(text), markdownPicture, ')', (found, words = '', address = '') => {
    if (!isPutIn(words, address)) return found
    return words === 'img' ? '[图片]' : `[${words}]`
  })

/** A reply as one text for lists and quotes: pictures and songs are named. */
export const replyWords = (text: string) =>
  replaceEnded(withSongTitle(text), /!\[[^[\]]*\]\([^)]*\)/g, ')', () => '[图片]')

/** Separates texts that were sent as one message. */
export const joint = /\n===\n/g

/** A message of either side as one text for lists and quotes. */
export function messageWords({ role, content, images }: Pick<SkillMessage, 'role' | 'content' | 'images'>) {
  // A song that is only a link has no title to stand for it
  const isLinked = parseMusicCard(content)?.source !== undefined
  const words =
    role === 'user' || isLinked ? typedWords(content.replace(joint, '\n').trim()) : replyWords(content)
  return words || (images?.length ? '[图片]' : '')
}
