/*
 * Edits the temperature of a chosen character, which is either an agent or a skill. `choose` loads
 * the present value, and `save` sends it to the agent store or the skill request, depending on the
 * key.
 */
import { type Ref, ref } from 'vue'
import type { Skill } from '../../../contract/characters/skill.ts'
import { recordOf } from '../../../contract/fields.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText, isRefusal, Refusal } from '../../shell/requests/replies.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { AGENT_PREFIX } from '../flows/characterChoices.ts'

const DEFAULT_TEMPERATURE = 0.7
const SAVED_MS = 2000

/** The sampling temperature of one character at a time. */
export function useCreativity(skills: Ref<Skill[]>) {
  const chosen = ref('')
  const temperature = ref(DEFAULT_TEMPERATURE)
  const [isSavedShown, showSaved] = useBriefly(false, SAVED_MS)

  const skillOf = (key: string) => skills.value.find(({ slug }) => slug === key)
  // A key with `AGENT_PREFIX` carries an agent's id behind it; other keys are looked up as skill
  // slugs.
  const agentOf = (key: string) =>
    key.startsWith(AGENT_PREFIX) ? agentStore.getAgentById(key.slice(AGENT_PREFIX.length)) : null

  function choose(key: string) {
    chosen.value = key
    // `??` keeps a stored temperature of 0; a missing one becomes 0.7.
    temperature.value = (agentOf(key) ?? skillOf(key))?.temperature ?? DEFAULT_TEMPERATURE
    isSavedShown.value = false
  }

  async function save() {
    // Key and value are fixed here, since the user may choose another character before the reply
    // comes.
    const key = chosen.value
    const change = { temperature: temperature.value }
    const agent = agentOf(key)
    const skill = skillOf(key)
    if (!agent && !skill) return showToast('未找到该智能体', 'error')
    try {
      const reply = await (agent
        ? agentStore.patchAgent(agent.id, change)
        : apiClient.updateSkill(key, change))
      // A refusal can arrive as an ordinary reply, so it is thrown to share the failure path.
      if (isRefusal(recordOf(reply))) throw new Refusal(reply)
      if (skill) skill.temperature = change.temperature
      // Shows the mark just when the saved character is still the chosen one.
      showSaved(chosen.value === key)
    } catch (failure) {
      const text = `保存失败: ${failureText(failure, '网络错误')}`
      window.alert(text)
      showToast(text, 'error')
    }
  }

  return { chosen, temperature, isSavedShown, choose, save }
}
