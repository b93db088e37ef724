/*
 * Builds the context menu of a chat message. A click with an entry sets `menu` to a place and a
 * list of actions, which the caller renders; the actions call the conversation or the functions
 * for deleting and recalling.
 */
import { shallowRef } from 'vue'
import { copyText } from '../../kit/clipboard.ts'
import type { Action } from '../../kit/ui/actions.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { reportMessage } from '../chatkit/safety/safetyActions.ts'
import type { ChatEntry } from '../entries.ts'
import type { Conversation } from '../useConversation.ts'
import { canRecall, deleteMessage, recallMessage } from './takeBack.ts'

/** What the menu needs right of the pointer and below it. */
const ROOM = { x: 160, y: 200 }

async function copy(text: string) {
  if (!(await copyText(text))) showToast('复制失败', 'error')
}

export function useMessageMenu(chat: Conversation) {
  // The ref is shallow, so a menu has to be replaced as a whole to be noticed.
  const menu = shallowRef<{ at: { x: number; y: number }; actions: Action[] }>()

  function actionsFor(message: ChatEntry): Action[] {
    // Judged once, when the menu opens: an entry for recalling stays in an open menu even if the
    // window closes meanwhile.
    const isRecent = canRecall(message)
    const toggleTranscript = () => {
      message._showText = !message._showText
    }
    const actions: (Action | false)[] = [
      { label: '引用', run: () => chat.setQuote(message) },
      { label: '复制', run: () => copy(message.content) },
      message.type === 'voice' && { label: message._showText ? '收起翻译' : '翻译', run: toggleTranscript },
      message.role === 'assistant' && { label: '举报', run: () => reportMessage(message.content) },
      isRecent && { label: '撤回', divided: true, run: () => recallMessage(chat, message) },
      { label: '删除', divided: !isRecent, danger: true, run: () => deleteMessage(chat, message) },
    ]
    return actions.filter((action) => action !== false)
  }

  function openMessageMenu({ clientX, clientY }: MouseEvent, message: ChatEntry) {
    // In a window 400 wide, a click at 300 puts the menu at 240, which leaves it its 160.
    const at = { x: Math.min(clientX, innerWidth - ROOM.x), y: Math.min(clientY, innerHeight - ROOM.y) }
    menu.value = { at, actions: actionsFor(message) }
  }

  return { menu, openMessageMenu }
}
