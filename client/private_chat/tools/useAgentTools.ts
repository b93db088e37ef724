import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import { listOf, optionalText, recordOf } from '../../../contract/fields.ts'
import { tabStorage } from '../../kit/storage.ts'
import { DAY_MS } from '../../kit/time.ts'
import { lifeClient } from '../../life/lifeClient.ts'
import { lifeEntryHidden } from '../../shell/config.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import type { ChatState } from '../useChatState.ts'

const STRANGERS = '刚认识'

function knownTextOf(since: string | undefined): string {
  if (!since) return STRANGERS
  const days = Math.floor((Date.now() - new Date(since).getTime()) / DAY_MS)
  return `认识${Math.max(1, days || 0)}天`
}

/** What acts on the agent and on the chat as a whole. */
export function useAgentTools({ chatKey, agent, history, pendingText }: ChatState) {
  const router = useRouter()
  const relationshipLabel = ref(STRANGERS)

  async function loadRelationship() {
    try {
      const relationship = await lifeClient.relationship(chatKey)
      if (!relationship) return
      const { level, emoji } = relationship
      relationshipLabel.value = `${emoji ? `${emoji} ` : ''}${level || STRANGERS}`
      // The record that was handed over may lack a date which the stored one has
      const stored = agentStore.getAgentById(chatKey) ?? (await agentStore.findAgent(chatKey))
      if (!stored || stored.known_since) return
      const [first] = listOf(relationship.history, (entry) => optionalText(recordOf(entry).ts)).sort()
      await agentStore.patchAgent(chatKey, { known_since: first ?? new Date().toISOString() })
    } catch {
      // The next opening asks again
    }
  }

  async function clearPrivateChat() {
    const question = `确定清空与 ${agent.value.name} 的对话吗？`
    if (!(await askConfirm(question, { icon: '🗑️', title: '清空对话', danger: true }))) return
    history.clear()
    pendingText.value = ''
  }

  function openMoments(key: string, record: object, otherKey: string) {
    if (lifeEntryHidden) return
    tabStorage.remove(otherKey)
    tabStorage.setJson(key, record)
    void router.push('/moments')
  }

  return {
    relationshipLabel,
    knownText: computed(() => knownTextOf(agent.value.known_since)),
    isBackgroundPickerOpen: ref(false),
    loadRelationship,
    clearPrivateChat,
    openAgentMoments: () => openMoments('moments_agent', agent.value, 'moments_view_only'),
    openMomentsViewOnly: () => openMoments('moments_view_only', { id: chatKey }, 'moments_agent'),
  }
}
