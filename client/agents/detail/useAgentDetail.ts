/*
 * Resolves which agent the detail screen is about and gathers what that screen shows and does. The
 * agent comes from a record left in tab storage or from the route's query, and the names and keys
 * are derived from it reactively. Each change of `settingsKey` to a non-empty value reads the
 * split setting, the relationship and the auto-read state anew. Changes and navigation then use
 * the same derived keys.
 */
import { computed, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { type Agent, displayedAgent } from '../../../contract/characters/agent.ts'
import { fieldsOf, idOf, textOf } from '../../../contract/fields.ts'
import { tabStorage } from '../../kit/storage.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { readSettings } from '../../shell/settings.ts'
import { noSplitSwitch } from '../../shell/settingsSwitch.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { useRelationship } from '../useRelationship.ts'

/**
 * Removes the entry as soon as it is read, so it serves one opening only and can't show a stale
 * agent later.
 */
function takeHandOver() {
  const record = fieldsOf(tabStorage.json('agent_detail'))
  tabStorage.remove('agent_detail')
  return record && ({ ...record, id: idOf(record.id) } as Agent)
}

/**
 * In the fallback search a slug counts only for an agent without an id, and a name only for one
 * with neither.
 */
const storedAgent = (key: string) =>
  agentStore.getAgentById(key) ?? agentStore.agents.find(({ id, slug, name }) => (id || slug || name) === key)

export function useAgentDetail() {
  const { query } = useRoute()
  const router = useRouter()
  const { write } = useWrite()
  const handedOver = takeHandOver()
  const askedKey = textOf(query.slug) || textOf(query.id)
  if (askedKey || handedOver) void agentStore.loadAgents() // Opened by its address, no screen has loaded them yet

  /** The stored record wins over one passed by another screen, which may be partial or out of date. */
  const record = computed(() => {
    // A handed-over id goes before the key in the address, which is used when there is none.
    const key = handedOver?.id ?? askedKey
    return (key ? storedAgent(key) : undefined) ?? handedOver
  })
  const agent = computed(() => record.value && displayedAgent(record.value))
  const agentKey = computed(
    () => agent.value?.id || agent.value?.name || agent.value?.slug || textOf(query.slug),
  )
  // Prefers the slug to the name, unlike `agentKey`: without an id, name "岚" and slug "lan" give
  // "lan" here and "岚" there.
  const settingsKey = computed(() => agent.value?.id || agent.value?.slug || agent.value?.name || '')
  const displayName = computed(() => agent.value?.remark || agent.value?.name || 'ta')
  const { relationshipLabel, knownText, loadRelationship } = useRelationship(agent)
  const isUnsplit = ref<boolean>()

  async function loadUnsplit() {
    // A failed read leaves `isUnsplit` as it was, so undefined still means not known.
    const settings = await readSettings().catch(() => undefined)
    if (settings) isUnsplit.value = Boolean(settings.chat_nosplit_agents?.[settingsKey.value])
  }

  watch(
    settingsKey,
    (key) => {
      // The key is empty until a record is found; the watcher runs again once the store has it.
      if (!key) return
      void loadUnsplit()
      void loadRelationship(agentKey.value)
      void autoReadStore.hydrateFromBackend(key)
    },
    { immediate: true },
  )

  const toggleSplitAction = () =>
    write(
      () => agentStore.patchAgent(settingsKey.value, { splitAction: agent.value?.splitAction !== true }),
      '保存失败',
    )

  function openMoments() {
    tabStorage.remove('moments_agent')
    const key = agentKey.value.trim()
    void router.push(key ? `/moments?slug=${encodeURIComponent(key)}` : '/moments')
  }

  function openLife() {
    const key = agentKey.value
    tabStorage.setJson('life_agent', record.value ?? { id: key, agent_id: key, name: displayName.value })
    void router.push('/life')
  }

  return {
    agent,
    agentKey,
    settingsKey,
    displayName,
    relationshipLabel,
    knownText,
    isUnsplit,
    toggleSplitAction,
    toggleUnsplit: noSplitSwitch(isUnsplit, 'chat_nosplit_agents', () => settingsKey.value),
    openMoments,
    openLife,
  }
}
