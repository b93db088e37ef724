import { computed, type InjectionKey, inject, provide, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { type Agent, displayedAgent } from '../../contract/characters/agent.ts'
import { oneOf } from '../../contract/fields.ts'
import { agentStore } from '../shell/stores/agentStore.ts'

const tabs = ['create', 'list', 'groupchat'] as const
type AgentTab = (typeof tabs)[number]

function createAgentPage() {
  const route = useRoute()
  const router = useRouter()
  const tab = ref<AgentTab>(oneOf(route.query.tab, tabs) ?? 'create')
  const switchListeners: ((tab: AgentTab) => void)[] = []

  watch(
    () => route.query.tab,
    (asked) => {
      if (route.path === '/agent') tab.value = oneOf(asked, tabs) ?? tab.value
    },
  )

  function switchTab(next: AgentTab) {
    tab.value = next
    const { edit: _edit, ...others } = route.query
    void router.push({ query: { ...(next === 'create' ? route.query : others), tab: next } })
    for (const listener of switchListeners) listener(next)
  }

  const reloadAgentList = () => agentStore.loadAgents(true)
  void reloadAgentList()

  return {
    tab,
    switchTab,
    /** Runs after each `switchTab`, but not when only the route changes the tab. */
    onSwitchTab: (listener: (tab: AgentTab) => void) => void switchListeners.push(listener),
    /** The user's own agents, as copies for showing. Changes go through `agentStore`. */
    agents: computed(() => agentStore.agents.filter(({ _rerev }) => _rerev !== true).map(displayedAgent)),
    reloadAgentList,
    /** The agent whose detail sheet is open. */
    detailAgent: shallowRef<Agent>(),
  }
}

/** What the three tabs of the agents page share. */
export type AgentPageState = ReturnType<typeof createAgentPage>

const key: InjectionKey<AgentPageState> = Symbol('agents page')

export function provideAgentPage() {
  const page = createAgentPage()
  provide(key, page)
  return page
}

export const useAgentPage = () => inject(key) as AgentPageState
