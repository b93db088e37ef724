/*
 * Gathers the actions on a whole chat: clearing it, opening the moments page and what
 * `useRelationship` adds. The moments page gets no route parameters; the record is left in tab
 * storage under one of two keys.
 */
import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { useRelationship } from '../../agents/useRelationship.ts'
import { type TabKey, tabStorage } from '../../kit/storage.ts'
import { lifeEntryHidden } from '../../shell/config.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { forgetChat } from '../../shell/stores/forgetChat.ts'
import type { ChatState } from '../useChatState.ts'

/** What acts on the agent and on the chat as a whole. */
export function useAgentTools({ chatKey, agent, history, pendingText }: ChatState) {
  const router = useRouter()

  async function clearPrivateChat() {
    const question = `确定清空与 ${agent.value.name} 的对话吗？`
    // Nothing is touched until the user agrees, as the history, the stored chat and the pending
    // text all go together.
    if (!(await askConfirm(question, { icon: '🗑️', title: '清空对话', danger: true }))) return
    history.clear()
    forgetChat(chatKey)
    pendingText.value = ''
  }

  function openMoments(key: TabKey, record: object, otherKey: TabKey) {
    if (lifeEntryHidden) return
    // The other key is removed first, so a record from an earlier visit can't remain beside the
    // new one.
    tabStorage.remove(otherKey)
    tabStorage.setJson(key, record)
    void router.push('/moments')
  }

  return {
    ...useRelationship(agent),
    isBackgroundPickerOpen: ref(false),
    clearPrivateChat,
    openAgentMoments: () => openMoments('moments_agent', agent.value, 'moments_view_only'),
    openMomentsViewOnly: () => openMoments('moments_view_only', { id: chatKey }, 'moments_agent'),
  }
}
