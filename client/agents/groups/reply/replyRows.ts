import { parseMusicCard } from '../../../conversation/chatkit/music/musicCard.ts'
import { type GroupMessage, newMessage } from '../groupRecord.ts'
import { findGroup, loadGroups, saveGroups } from '../groupStore.ts'
import { splitReplyIntoBubbles } from './replyText.ts'

/**
 * The rows that one stream has in its group: a thinking row, then a growing bubble, then finished bubbles. Streams that
 * overlap, or outlive the page, never touch each other's rows.
 */
export function replyRows(groupId: string, replyAnswersMention: boolean, requestKey?: string) {
  let speaker = { agentId: '', name: '' }
  let thinking: GroupMessage | undefined
  let growing: GroupMessage | undefined

  /** The first of the new rows takes the old one's place; the others are appended. */
  function replace(old: GroupMessage | undefined, ...rows: GroupMessage[]) {
    const group = findGroup(groupId)
    if (!group) return
    const messages = [...group.messages]
    const place = old ? messages.indexOf(old) : -1
    if (place >= 0) messages.splice(place, 1, ...rows.splice(0, 1))
    group.messages = [...messages, ...rows]
  }

  return {
    /** A repeated request brings its whole answer again. */
    dropEarlierTry() {
      const group = requestKey && findGroup(groupId)
      if (group) group.messages = group.messages.filter(({ _answers }) => _answers !== requestKey)
    },

    speakerName: () => speaker.name,
    writtenText: () => growing?.text ?? '',
    isUnfinished: () => Boolean(thinking ?? growing),

    setSpeaker(agentId: string, name: string) {
      speaker = { agentId, name }
    },

    showThinkingRow(text: string) {
      if (thinking) {
        thinking.text = text || thinking.text
        return
      }
      thinking = newMessage({ type: 'thinking', text })
      replace(undefined, thinking)
    },

    removeThinkingRows() {
      if (thinking) replace(thinking)
      thinking = undefined
    },

    updateStreamingBubble(piece: string) {
      if (growing) {
        growing.text += piece
        return
      }
      growing = newMessage({
        type: 'agent',
        ...speaker,
        text: piece,
        _answers: requestKey,
        _streaming: true,
      })
      replace(thinking, growing)
      thinking = undefined
    },

    /** Turns the growing bubble into the bubbles of the whole text, and gives them. None when the user has deleted it. */
    finishAgentReply(text: string, groupNoSplit: boolean): GroupMessage[] {
      const isDeleted = growing && !findGroup(groupId)?.messages.includes(growing)
      const bubbles = (text && !isDeleted ? splitReplyIntoBubbles(text, groupNoSplit) : []).map((bubble) =>
        newMessage({
          type: 'agent',
          ...speaker,
          agentName: speaker.name,
          text: bubble,
          _answers: requestKey,
          _mentionOnly: replyAnswersMention,
        }),
      )
      const withSong = bubbles.find((bubble) => bubble.text.includes('[music:'))
      if (withSong) withSong.musicCard = parseMusicCard(text) ?? undefined
      loadGroups()
      replace(growing ?? thinking, ...bubbles)
      if (!growing) thinking = undefined
      growing = undefined
      saveGroups()
      return bubbles
    },
  }
}
