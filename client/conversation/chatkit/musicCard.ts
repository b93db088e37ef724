import type { MusicCard } from '../../../contract/chat.ts'

// Addresses stop at the first sign that isn't plain ASCII: Chinese text follows them without a space
const netease = /https?:\/\/music\.163\.com\/[!-~]*?[?&]id=(\d+)(?:[!-~]*\w)?/i
const qq = /https?:\/\/y\.qq\.com\/[!-~]*songDetail(?:[!-~]*\w)?/i
const tag = /\[music:[^\]]*\]/g

/** The song that a reply holds: a music tag, else a bare link to one of two song sites. */
export function parseMusicCard(text: string): MusicCard | null {
  const joined = text.replace(tag, (found) => found.replace(/[\r\n]+/g, ' '))
  const [, title, artist, url = '', cover = ''] =
    /\[music:([^|]+)\|([^|]+)\|([^|\]]*)(?:\|([^|\]]*))?\]/.exec(joined) ?? []
  if (title && artist) {
    return { title: title.trim(), artist: artist.trim(), url: url.trim(), cover: cover.trim() }
  }
  const bare = { title: '', artist: '', cover: '' }
  const song = netease.exec(text)?.[1]
  if (song) return { ...bare, url: `https://music.163.com/#/song?id=${song}`, source: 'netease' }
  const link = qq.exec(text)?.[0]
  return link ? { ...bare, url: link, source: 'qq' } : null
}

/** The text without the tags and links of songs: those are shown as a card. */
export function withoutSongs(text: string): string {
  if (!parseMusicCard(text)) return text
  const links = new RegExp(`${netease.source}|${qq.source}`, 'gi')
  return text.replace(tag, '').replace(links, '').trim()
}
