/*
 * Builds the wording of the music chat: suggestions to start with, the description of the current
 * song that goes along with a message, and the text for a failed request.
 */
import { type Fields, idOf, textOf } from '../../../../contract/fields.ts'
import { TOO_FEW_CREDITS } from '../../../../contract/money/moneyReplies.ts'
import type { Song } from '../../../../contract/play/music.ts'
import { formatClock, isPreview, sourceLabel } from '../songs.ts'

const NOT_SENT = '消息没发出去，再试一次'
export const NOT_ANSWERED = '这句还没有收到回复'
export const NO_ANSWER = 'TA 这次没说话，再试一次'

export function suggestionsFor(song: Song | undefined) {
  // Strips the title marks at both ends, because the suggestion adds its own: 《A》 would otherwise
  // appear in doubled marks.
  const title = song?.title.replace(/^《|》$/g, '')
  return title
    ? [`《${title}》你听过吗？`, '这首怎么样？', '这首让我想起一个人', '换你挑一首？']
    : ['在听什么？', '今天想听点安静的']
}

/** Tells the character what is playing. */
export function buildMusicContext(song: Song | undefined, position: number, length: number) {
  if (!song) return ''
  const source = isPreview(song) ? 'Apple 官方 30 秒试听' : sourceLabel(song.platform)
  const progress = `${formatClock(position)} / ${formatClock(length)}`
  return `【此刻一起听】用户正和你在「一起听」里听《${song.title}》- ${song.artist}（${source}），当前进度 ${progress}。把这首歌当成你们此刻共同在听的曲目，不要说“听不到音乐”；没听过就诚实说没听过，不要编造。`
}

export function musicFailureText({ error, message, code, need, credits }: Fields) {
  // Status code 403 counts as too few credits whatever the error says. Otherwise the reply's
  // `error` goes before its `message`, and the general text comes last.
  if (error !== TOO_FEW_CREDITS && code !== 403) return textOf(error) || textOf(message) || NOT_SENT
  const needed = need ? `需要 ${idOf(need)} 积分，` : ''
  return `${TOO_FEW_CREDITS}，${needed}${idOf(credits) && `当前仅 ${idOf(credits)} 积分`}`
}
