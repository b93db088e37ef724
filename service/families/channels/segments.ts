import { type ChannelKind, QQ_MOST_SEGMENTS } from '../../../contract/account/channels.ts'
import { filledLines } from '../../text.ts'
import { withNamedMedia } from '../../writer/markup.ts'

/** A reply as the text messages of a messenger: line by line on WeChat, sentence by sentence on QQ. */
export function segmentsOf(reply: string, kind: ChannelKind, splits: boolean): string[] {
  const lines = filledLines(withNamedMedia(reply))
  if (lines.length === 0) return []
  if (!splits) return [lines.join('\n')]
  if (kind === 'wechat') return lines
  const sentences = lines.flatMap((line) => line.split(/(?<=[。！？!?])(?![。！？!?”」）)])/))
  const rest = sentences.splice(QQ_MOST_SEGMENTS - 1)
  return [...sentences, rest.join('\n')].map((text) => text.trim()).filter(Boolean)
}
