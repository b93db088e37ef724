/*
 * Holds the menu of a message and what its entries do, along with the editing, selecting and
 * highlighting of single messages. `openMenu` binds each entry to the group and message it was
 * opened for, so the entry still means them if the list changes. Recalling and editing follow one
 * path: ask, collect the exchange, take it out of the list, then have the members forget it. Plain
 * deletion takes out one message and leaves the members' memory alone.
 */
import { nextTick, shallowRef, watch } from 'vue'
import { isPaidCard, KEEPS_COINS, mayTakeBack } from '../../../conversation/chatkit/coins/cardRemoval.ts'
import { forgotten } from '../../../conversation/chatkit/memory/forgetting.ts'
import { reportMessage } from '../../../conversation/chatkit/safety/safetyActions.ts'
import { copyText } from '../../../kit/clipboard.ts'
import type { Action } from '../../../kit/ui/layers/actions.ts'
import { useBriefly } from '../../../kit/useBriefly.ts'
import { askConfirm } from '../../../shell/notices/notices.ts'
import { showPageNotice } from '../../pageNotice.ts'
import { groupClient } from '../groupClient.ts'
import type { GroupPage } from '../groupPage.ts'
import type { GroupChat, GroupMessage, Quote } from '../groupRecord.ts'
import { removeMessages, tellSaved } from '../groupStore.ts'
import { speakerName } from '../members.ts'
import { exchangeOf } from './rows.ts'

const RECALL_MS = 120_000
const HIGHLIGHT_MS = 1000

/** Has every member forget an exchange that is out of the list already. */
async function forget({ memberIds }: GroupChat, exchange: GroupMessage[]) {
  // The first message of the exchange is what the memory is searched by. An empty exchange, or a
  // picture without words, has no text and sends nothing.
  const text = exchange[0]?.text
  if (!text) return
  const replies = exchange.filter(({ type }) => type === 'agent').map((reply) => reply.text)
  // One request goes to each current member, and each gets all the replies joined by line breaks,
  // whoever wrote them.
  await forgotten(...memberIds.map((id) => groupClient.forget(id, text, replies.join('\n'))))
}

/** What can be done with a message. It is remembered as a record: its place shifts while replies come and go. */
export function useMessageActions(page: GroupPage) {
  const { currentGroup } = page
  // These refs are shallow so that they hold the message objects themselves; deep ones could wrap
  // them, and the comparisons by identity below depend on getting the same object back.
  const menu = shallowRef<{ at: { x: number; y: number }; actions: Action[] }>()
  const edited = shallowRef<GroupMessage>()
  /** The member's message under which the replay button shows. */
  const selected = shallowRef<GroupMessage>()
  const [highlighted, highlight] = useBriefly<GroupMessage | undefined>(undefined, HIGHLIGHT_MS)

  // The open menu's entries and the edited message belong to the group that was left, so none of
  // them may outlive the switch.
  watch(currentGroup, () => {
    menu.value = edited.value = selected.value = undefined
  })

  function quote(group: GroupChat, message: GroupMessage) {
    const name = message.type === 'agent' ? speakerName(message) : '你'
    page.quote.value = { msgIndex: group.messages.indexOf(message), name, text: message.text }
  }

  async function mention({ agentId }: GroupMessage) {
    if (!agentId) return
    page.mention.value = agentId
    // Lets the view draw the mention before the input takes the focus.
    await nextTick()
    page.input.value?.focus()
  }

  function copy({ text }: GroupMessage) {
    void copyText(text).then((isCopied) => showPageNotice(isCopied ? '已复制' : '复制失败'))
  }

  function edit(message: GroupMessage) {
    edited.value = message
  }

  async function recall(group: GroupChat, message: GroupMessage) {
    if (!(await mayTakeBack(message.text, message.type === 'user'))) return
    // Must come before the removal: `exchangeOf` looks the message up in the list and returns
    // nothing once it is gone. For a member's message the exchange is that message alone.
    const exchange = exchangeOf(group.messages, message)
    removeMessages(group, exchange)
    tellSaved('已撤回')
    void forget(group, exchange)
  }

  async function remove(group: GroupChat, message: GroupMessage) {
    const question = `确定删除这条消息吗？${isPaidCard(message.text, message.type === 'user') ? KEEPS_COINS : ''}`
    if (!(await askConfirm(question, { icon: '🗑️', title: '删除消息', danger: true }))) return
    // Only this message goes. Replies to it stay in the list, unlike after a recall.
    removeMessages(group, [message])
    tellSaved('已删除')
  }

  /** The new text is stored at once, but answered only when the members have forgotten the old one. */
  async function confirmEdit(text: string) {
    const group = currentGroup.value
    const old = edited.value
    // The last test runs after the wait for `mayTakeBack`. If the editing was cancelled, moved to
    // another message or confirmed a second time meanwhile, `edited` no longer holds `old` and
    // nothing is changed.
    if (!group || !old || !text.trim() || !(await mayTakeBack(old.text, true)) || edited.value !== old) return
    const exchange = exchangeOf(group.messages, old)
    edited.value = undefined
    removeMessages(group, exchange)
    const message = page.addUserMessage(group, text.trim(), old)
    page.input.value?.keepWriting()
    // `forget` starts here already; `replyAfter` receives its promise, so the forgetting and the
    // new answer stay in order.
    await page.replyAfter(forget(group, exchange), group, message)
  }

  function openMenu(message: GroupMessage, { clientX: x, clientY: y }: MouseEvent) {
    const group = currentGroup.value
    if (!group) return
    const isAgent = message.type === 'agent'
    // Entries that don't apply to this message are `false` here and are filtered out below.
    const actions: (Action | false)[] = [
      { label: '💬 引用', run: () => quote(group, message) },
      isAgent && { label: '@ 回复', run: () => mention(message) },
      { label: '📋 复制', run: () => copy(message) },
      !isAgent && { label: '✏️ 编辑', divided: true, run: () => edit(message) },
      Date.now() - message.timestamp < RECALL_MS && { label: '↩️ 撤回', run: () => recall(group, message) },
      { label: '🗑️ 删除', divided: true, danger: true, run: () => remove(group, message) },
      isAgent && { label: '🚩 举报', divided: true, run: () => reportMessage(message.text, showPageNotice) },
    ]
    menu.value = { at: { x, y }, actions: actions.filter((action) => action !== false) }
  }

  function toggleSelection(message: GroupMessage) {
    selected.value = selected.value === message ? undefined : message
  }

  /** It has moved up by the messages that were deleted before it. */
  function jumpToQuotedMessage({ msgIndex, text }: Quote) {
    const messages = currentGroup.value?.messages ?? []
    // Searches backwards from the old place. A message quoted at 10 stands at 8 after two earlier
    // ones were deleted, and is found there. Where the same text occurs twice, the later one that
    // isn't past the old place wins. An index of -1, given to a stored quote without a number,
    // finds nothing.
    const index = messages.findLastIndex((message, place) => place <= msgIndex && message.text === text)
    if (index < 0) return showPageNotice('找不到这条消息了')
    highlight(messages[index])
    void page.view.glideToIndex(index)
  }

  return { menu, edited, selected, highlighted, openMenu, confirmEdit, toggleSelection, jumpToQuotedMessage }
}
