/*
 * Builds the menu of a pressed message and carries out its choices. Quoting and editing only set
 * state of the chat, while recalling and deleting ask `mayTakeBack` before they change the
 * history. An edit is a new send that takes the old exchange back on its way, so `commitEdit`
 * passes `recallMessage` to `send` as a callback.
 */
import { shallowRef } from 'vue'
import { mayTakeBack } from '../../conversation/chatkit/coins/cardRemoval.ts'
import { mayRemove } from '../../conversation/chatkit/mayRemove.ts'
import { forgotten } from '../../conversation/chatkit/memory/forgetting.ts'
import { withSongTitle } from '../../conversation/chatkit/music/musicCard.ts'
import { reportMessage } from '../../conversation/chatkit/safety/safetyActions.ts'
import { copyText } from '../../kit/clipboard.ts'
import { firstCharacters } from '../../kit/firstCharacter.ts'
import type { Action } from '../../kit/ui/layers/actions.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'
import { privateChatClient } from '../privateChatClient.ts'
import type { SendChoices } from '../reply/useSending.ts'
import { takeOwnPictures } from '../replyText.ts'
import type { ChatState } from '../useChatState.ts'

/**
 * Age in milliseconds, two minutes, up to which the menu offers a recall.
 */
const RECALL_MS = 120_000

interface Point {
  x: number
  y: number
}

/** A user's message with the replies that directly follow it; a reply alone. Empty when the message is gone. */
function exchangeOf(messages: PrivateMessage[], { id, role }: PrivateMessage): PrivateMessage[] {
  const from = messages.findIndex((message) => message.id === id)
  if (from < 0) return []
  if (role === 'assistant') return messages.slice(from, from + 1)
  // For user, reply, reply, user, the first message gives the first three. With no later user
  // message the slice runs to the end.
  const next = messages.findIndex((message, place) => place > from && message.role === 'user')
  return messages.slice(from, next < 0 ? undefined : next)
}

/** The menu of a pressed bubble, and what its items do. */
export function useMessageActions(chat: ChatState, send: (choices: SendChoices) => Promise<void>) {
  const { chatKey, agent, history, quote, editedId, isReplying } = chat
  // A shallow ref reacts only when its value is replaced, so a menu is set as a whole and not
  // changed in place.
  const menu = shallowRef<{ at: Point; actions: Action[] }>()

  /** Takes an exchange out of the chat at once, and then out of the agent's memory. */
  async function recallMessage(message: PrivateMessage) {
    // The exchange is collected before the removal because the texts of its replies are still
    // needed for the request below.
    const exchange = exchangeOf(history.messages.value, message)
    // This runs before the first await, so in an edit the old exchange has left the list when
    // `useSending` appends the new message.
    history.remove(exchange)
    // A message without text, or one still marked unsent, only leaves the chat; no request to
    // forget it is made.
    if (!message.content || message.isUnsent) return
    const replies = exchange.filter(({ role }) => role === 'assistant').map(({ content }) => content)
    await forgotten(privateChatClient.forgetExchange(chatKey, message.content, replies.join('\n')))
  }

  // An empty text or a refusal leaves the editor open. The question may stay open for a while, so
  // whether a reply is running is checked after it.
  async function commitEdit(message: PrivateMessage, edited: string) {
    const text = edited.trim()
    if (!text || !(await mayTakeBack(message.content, true))) return
    // Otherwise the old exchange would be removed while the new text can't be sent
    if (isReplying.value) return showToast('等 ta 说完再修改吧')
    editedId.value = undefined
    await send({ spoken: text, edited: message, takeBack: () => recallMessage(message) })
  }

  async function remove(message: PrivateMessage) {
    const { text, pictures } = takeOwnPictures(message.content)
    // Counts the pictures written into the text as well as the attached ones: two in the text and
    // one attached make 3.
    const count = pictures.length + (message.images?.length ?? 0)
    // Removes this one message, whereas a recall of a user's message also takes the replies that
    // follow it.
    if (await mayRemove(count, Boolean(text.trim()))) history.remove([message])
  }

  function openMessageMenu(message: PrivateMessage, at: Point) {
    const { id, role, content, ts } = message
    const sender = role === 'user' ? '你' : agent.value.name || 'ta'
    const words = message.musicCard ? withSongTitle(content) : content
    const startQuote = () => {
      quote.value = { role: sender, content: firstCharacters(words, 100) }
    }
    const startEdit = () => {
      editedId.value = id
    }
    const takeBack = async (run: () => unknown) => {
      if (await mayTakeBack(content, role === 'user')) await run()
    }
    // The age is measured when the menu opens, so a recall item already shown stays there after
    // the two minutes have passed.
    const actions: Action[] = [
      { label: '引用', run: startQuote },
      { label: '复制', run: () => copyText(content) },
      role === 'user'
        ? { label: '编辑', divided: true, run: startEdit }
        : { label: '举报', divided: true, run: () => reportMessage(content) },
      ...(Date.now() - ts < RECALL_MS
        ? [{ label: '撤回', run: () => takeBack(() => recallMessage(message)) }]
        : []),
      { label: '删除', divided: true, danger: true, run: () => takeBack(() => remove(message)) },
    ]
    menu.value = { at, actions }
  }

  return { menu, openMessageMenu, commitEdit }
}
