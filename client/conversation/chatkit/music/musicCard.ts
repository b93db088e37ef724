import type { MusicCard } from '../../../../contract/chat/chat.ts'
import { replaceEnded } from '../markup/markup.ts'

// Addresses stop at the first non-ASCII character: Chinese text follows them without a space. The length limits are far
// beyond any real song; without them a long hostile text would freeze the page.
const netease = /https?:\/\/music\.163\.com\/[!-~]{0,500}?[?&]id=(\d+)(?:[!-~]*\w)?/i
const qq = /https?:\/\/y\.qq\.com\/[!-~]{0,500}songDetail(?:[!-~]*\w)?/i
const link = new RegExp(`${netease.source}|${qq.source}`, 'gi')
const song = /\[music:([^|]{1,500})\|([^|]{1,500})\|([^|\]]*)(?:\|([^|\]]*))?\]/
const tag = /\[music:[^\]]*\]/g

/** The song that a reply holds: a music tag, else a bare link to one of two song sites. */
export function parseMusicCard(text: string): MusicCard | null {
  const joined = replaceEnded(text, tag, ']', (found) => found.replace(/[\r\n]+/g, ' '))
  const [, title, artist, url = '', cover = ''] = song.exec(joined) ?? []
  if (title && artist) {
    return { title: title.trim(), artist: artist.trim(), url: url.trim(), cover: cover.trim() }
  }
  const bare = { title: '', artist: '', cover: '' }
  const id = netease.exec(text)?.[1]
  if (id) return { ...bare, url: `https://music.163.com/#/song?id=${id}`, source: 'netease' }
  const address = qq.exec(text)?.[0]
  return address ? { ...bare, url: address, source: 'qq' } : null
}

/** The text without the tags and links of songs: those are shown as a card. */
export function withoutSongs(text: string): string {
  if (!parseMusicCard(text)) return text
  return replaceEnded(text, tag, ']', () => '')
    .replace(link, '')
    .trim()
}

/** The text without the tags of songs. Links stay: with them a person may have typed more than the song. */
export const withoutSongTags = (text: string) =>
  song.test(text) ? replaceEnded(text, tag, ']', () => '').trim() : text

/** A text for quotes and search results, where a song reads as its title and not as its tag. */
export function withSongTitle(text: string): string {
  const song = parseMusicCard(text)
  return song ? `${withoutSongs(text)} 🎵 ${song.title}`.trim() : text
}
