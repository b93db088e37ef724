import type { Song } from '../../../../contract/play/music.ts'
import { copyText } from '../../../kit/clipboard.ts'

/** Gives what to tell the user; nothing when the system's share sheet has done it. */
export async function shareSong(song: Song, partnerName: string): Promise<string | undefined> {
  const text = `《${song.title}》- ${song.artist}｜和 ${partnerName} 一起听`
  try {
    await navigator.share({ title: '一起听', text, url: song.sourceUrl || location.href })
    return undefined
  } catch {
    return (await copyText(text)) ? '分享文案已复制' : text
  }
}
