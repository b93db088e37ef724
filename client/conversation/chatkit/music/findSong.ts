import { idOf } from '../../../../contract/fields.ts'
import { ask } from '../../../shell/requests/send.ts'
import type { Song } from '../../../shell/stores/musicSession.ts'

/** A song of the music catalogue that the player can play. */
export interface PlayableSong extends Song {
  id: string
  platform: string
  title: string
  artist: string
  cover: string
  /** 0 when nobody knows. */
  duration: number
}

/** Pairs of a traditional character and its simplified form. */
const pairs =
  '橋桥後后來来劉刘傑杰鄧邓麗丽華华語语愛爱夢梦時时間间這这裡里裏里為为與与無无說说聽听聲声還还開开關关門门風风雲云飛飞張张學学會会過过讓让給给對对錯错誰谁願愿長长遠远點点幾几麼么樣样頭头髮发臉脸淚泪傷伤憶忆記记舊旧歡欢樂乐園园國国際际線线網网紅红綠绿藍蓝黃黄邊边車车機机場场縣县鄉乡鎮镇莊庄樓楼層层燈灯們们兒儿歲岁兩两個个隻只雙双變变別别帶带幫帮從从進进東东體体氣气電电話话視视著着覺觉緊紧難难簡简單单亂乱靜静動动結结續续斷断離离滿满終终於于實实現现當当將将沒没問问見见詞词調调譜谱樹树葉叶腳脚盤盘牆墙鏡镜運运緣缘銀银鐵铁醜丑惡恶壞坏熱热涼凉濕湿乾干淨净髒脏輕轻寬宽淺浅臺台颱台灣湾慶庆賀贺讀读寫写書书筆笔紙纸絕绝嗎吗驚惊爺爷媽妈嬸婶婦妇嬰婴寶宝貝贝貴贵賤贱買买賣卖錢钱幣币賺赚賠赔帳账發发稅税貸贷'
const simplified = new Map(Array.from(pairs.matchAll(/(.)(.)/g), ([, from = '', to = '']) => [from, to]))

export const toSimplified = (text: string) => text.replace(/./gs, (char) => simplified.get(char) ?? char)

/** How many of the different characters two texts share, from 0 to 1. */
export function charSetSimilarity(one: string, other: string): number {
  const chars = new Set(one.replace(/\s/g, ''))
  const others = new Set(other.replace(/\s/g, ''))
  if (!chars.size || !others.size) return 0
  const shared = [...others].filter((char) => chars.has(char)).length
  return shared / Math.max(chars.size, others.size)
}

/** For comparing names: simplified, in small letters, without blanks and marks. */
const plain = (text: string) =>
  toSimplified(text)
    .toLowerCase()
    .replace(/[\s《》「」“”"'’·•\-_.!！?？,，、:：;；()（）[\]【】]/g, '')

const otherVersion = /dj|live|伴奏|翻唱|cover|remix|现场|试听版/i

/** How well a song fits the wanted names; 0 when it is another one. */
function scoreOf(song: PlayableSong, title: string, artist: string): number {
  const whole = plain(song.title)
  const main = plain(song.title.split(/[（(]/)[0] ?? '')
  const isExact = whole === title || main === title
  const isContained = whole.includes(title) || (main.length > 1 && title.includes(main))
  const isArtist = artist !== '' && plain(song.artist).includes(artist)
  const isClose = isArtist && charSetSimilarity(main || whole, title) >= 0.6
  if (!isExact && !isContained && !isClose) return 0
  const base = isExact ? 100 : isContained ? 40 : 30
  return base + (isArtist ? 25 : 0) + (isClose ? 10 : 0) - (otherVersion.test(song.title) ? 30 : 0)
}

/** The song that fits the wanted title and singer best; the earlier one of two equals. */
export function pickBestSong(songs: PlayableSong[], title: string, artist: string): PlayableSong | null {
  const wanted = plain(title)
  const singer = plain(artist)
  let best: PlayableSong | null = null
  let highest = 0
  for (const song of songs) {
    const score = song.id ? scoreOf(song, wanted, singer) : 0
    if (score > highest) {
      best = song
      highest = score
    }
  }
  return best
}

/** A found song keeps whatever else the catalogue says about it. */
function songOf(found: unknown): PlayableSong {
  const song = { ...(found as Record<string, unknown> | null) }
  return {
    ...song,
    id: idOf(song.id),
    platform: idOf(song.platform),
    title: idOf(song.title),
    artist: idOf(song.artist),
    cover: idOf(song.cover),
    duration: Number(song.duration) || 0,
  }
}

async function searchSongs(query: string, platform: string): Promise<PlayableSong[]> {
  const choice = new URLSearchParams({ q: query, platform, limit: '10' })
  const reply = await ask<{ code?: number; songs?: unknown } | null>(['GET', `/api/music/search?${choice}`])
  return reply?.code === 200 && Array.isArray(reply.songs) ? reply.songs.map(songOf) : []
}

/** A song that the player can play for what a card names; null when the catalogue has none. */
export async function resolveSong(card: object | null | undefined): Promise<PlayableSong | null> {
  if (!card) return null
  const song = songOf(card)
  if (song.id && song.platform && song.platform !== 'qq' && song.platform !== 'netease') {
    const { id, platform, artist, cover, duration } = song
    return { id, platform, title: song.title || '未命名曲目', artist, cover, duration }
  }
  const title = song.title.replace(/[《》]/g, '').trim()
  const artist = song.artist.trim()
  if (!title) return null
  const queries = artist ? [`${title} ${artist}`, title] : [title]
  for (const platform of ['itunes', 'audius']) {
    for (const query of queries) {
      const found = await searchSongs(query, platform).catch(() => [])
      const best = pickBestSong(found, title, artist)
      if (best) return best
    }
  }
  return null
}
