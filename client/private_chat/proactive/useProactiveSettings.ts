import { onMounted, reactive } from 'vue'
import type {
  ProactiveAgent,
  ProactiveSettingsUpdate,
  ProactiveStatus,
} from '../../../contract/chat/proactive.ts'
import { callNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { sentSurely } from '../../shell/requests/sentSurely.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { reloadCredits } from '../../shell/stores/userStore.ts'
import { proactiveClient } from './proactiveClient.ts'

/** The switches of the proactive page. */
export function useProactiveSettings() {
  const state = reactive({
    isLoading: true,
    /** Until then the switches show defaults, which must not be saved over the user's settings. */
    isLoaded: false,
    global_enabled: true,
    silent_night: false,
    agents: [] as ProactiveAgent[],
    /** The slugs whose plan for today is being made. */
    generating: new Set<string>(),
  })

  async function loadProactiveStatus() {
    state.isLoading = true
    try {
      const status = await proactiveClient.status()
      const agents = status.agents.filter(({ slug }) => !isHiddenAgent(slug))
      Object.assign(state, status, { agents, isLoaded: true })
    } catch (failure) {
      console.warn('The proactive status could not be loaded', failure)
      showToast('加载失败', 'error')
    }
    state.isLoading = false
  }

  /** While nobody can look, the page claims no state that may cost credits, and offers to load it. */
  const lookAgain = () =>
    proactiveClient.status().catch((failure) => {
      state.isLoaded = false
      throw failure
    })

  /** One after another: an "on" that is sent again must not overtake the "off" that followed it. */
  let last: Promise<unknown> = Promise.resolve()

  /** Names the tapped switch: the others may have been changed elsewhere, and being on costs credits. */
  async function saveProactiveSettings(
    changed: ProactiveSettingsUpdate['changed'],
    isIn: (status: ProactiveStatus) => boolean | undefined,
  ) {
    const { global_enabled, silent_night } = state
    const agents = Object.fromEntries(state.agents.map(({ slug, enabled }) => [slug, enabled]))
    const update = { global_enabled, silent_night, agents, changed }
    const sent = last.then(() => proactiveClient.saveSettings(update))
    last = sent.catch(() => {}) // Its tap gets the rejection; the queue goes on
    try {
      await sentSurely(sent, async () => isIn(await lookAgain()))
      return true
    } catch (failure) {
      showToast('设置保存失败，请重试', 'error')
      // Too few credits, or no such character: trying again won't help, so say why
      const isFinal = failure instanceof Refusal && (failure.status === 403 || failure.status === 404)
      if (isFinal && failure.message) showToast(failure.message, 'error')
      return false
    }
  }

  async function toggleSwitch(name: 'global_enabled' | 'silent_night') {
    const before = state[name]
    state[name] = !before
    if (!(await saveProactiveSettings({ [name]: !before }, (status) => status[name] !== before)))
      state[name] = before
  }

  async function ensurePlan(slug: string) {
    try {
      if ((await proactiveClient.schedule(slug)).length > 0) return showToast('今日计划已就绪', 'success')
      await proactiveClient.planToday(slug)
      showToast('今日计划已生成', 'success')
    } catch {
      showToast('计划生成失败，请重试', 'error')
    }
  }

  /** False when the change couldn't be saved and was taken back. */
  async function toggleAgentProactive(agent: ProactiveAgent) {
    const isOn = !agent.enabled
    agent.enabled = isOn
    if (isOn) state.generating.add(agent.slug)
    const isSaved = await saveProactiveSettings(
      { agents: { [agent.slug]: isOn } },
      ({ agents }) => agents.find(({ slug }) => slug === agent.slug)?.enabled === isOn,
    )
    if (!isSaved) agent.enabled = !isOn
    else if (isOn) {
      void reloadCredits()
      await ensurePlan(agent.slug)
    }
    state.generating.delete(agent.slug)
    if (isSaved) callNative('rescheduleProactive')
    return isSaved
  }

  onMounted(loadProactiveStatus)
  return Object.assign(state, { loadProactiveStatus, toggleSwitch, toggleAgentProactive })
}
