/*
 * Makes a one-line preview of a group from its last message, or from its members' names while it
 * has no messages.
 */
import { typedWords } from '../../../conversation/chatkit/markup/markupRules.ts'
import type { GroupChat } from '../groupRecord.ts'
import { storedMembers } from '../members.ts'

export const SHOWN_MEMBERS = 3
const PREVIEW_LENGTH = 24

function memberSummary(group: GroupChat): string {
  const names = storedMembers(group).map(({ name }) => name)
  if (names.length === 0) return '暂无成员'
  const more = names.length - SHOWN_MEMBERS
  // Five members give three names and ` +2`; three give no suffix.
  return names.slice(0, SHOWN_MEMBERS).join(', ') + (more > 0 ? ` +${more}` : '')
}

export function groupPreviewText(group: GroupChat): string {
  const last = group.messages.at(-1)
  if (!last) return memberSummary(group)
  const speaker = { agent: last.name, user: '我', system: '', thinking: '' }[last.type]
  const words = last.type === 'user' ? typedWords(last.text) : last.text.replace(/[[\]!]/g, '')
  // A message without words, such as one that holds only pictures, gets the picture label.
  const body = words.slice(0, PREVIEW_LENGTH) || '[图片]'
  return speaker ? `${speaker}：${body}` : body
}
