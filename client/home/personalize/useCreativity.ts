/*
 * Lets the user pick one character and change the temperature of its replies. Skills are fetched
 * into a local list while agents come from the shared store, and both become options of one shape.
 * Choosing an option copies its temperature into an editable value, and saving sends that value by
 * a different request for each kind.
 */
import { computed, ref } from 'vue'
import type { Skill } from '../../../contract/characters/skill.ts'
import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { AGENT_PREFIX, fetchShownSkills } from '../../account/flows/characterChoices.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { at, checked } from '../../shell/requests/requestTable.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'

const DEFAULT_TEMPERATURE = 0.7
const SAVED_MS = 2000

export interface RoleOption {
  /** A skill's slug, or "agent_" and an agent's id. */
  value: string
  label: string
  temperature: unknown
  /**
   * Set for agents only; `store` and `save` tell the two kinds apart by it.
   */
  agentId?: string
}

const updateSkill = checked(recordOf, (slug: string, temperature: number) => [
  'sets',
  'PUT',
  at`/api/skills/${slug}`,
  { temperature },
])

/** The reply temperature of one chosen character. It is stored only by `save`. */
export function useCreativity() {
  const skills = ref<Skill[]>([])
  const selected = ref<RoleOption>()
  const temperature = ref(DEFAULT_TEMPERATURE)
  const [isSaved, showSaved] = useBriefly(false, SAVED_MS)
  const { write, isBusy: isSaving } = useWrite()

  const options = computed<RoleOption[]>(() => [
    ...skills.value.map(({ slug, name, temperature }) => ({ value: slug, label: name, temperature })),
    ...agentStore.agents.map(({ id, name, temperature }) => ({
      value: AGENT_PREFIX + id,
      label: textOf(name) || '未命名',
      temperature,
      agentId: id,
    })),
  ])

  function select(option: RoleOption) {
    selected.value = option
    temperature.value = numberOf(option.temperature, DEFAULT_TEMPERATURE)
    isSaved.value = false
  }

  async function store({ value, agentId }: RoleOption, chosen: number) {
    if (agentId) {
      const reply = await agentStore.patchAgent(agentId, { temperature: chosen })
      // A refused patch comes back as a reply, so it is thrown here to count as a failure for
      // `write`.
      if (reply.status !== 'ok') throw new Refusal(reply)
      return
    }
    await updateSkill(value, chosen)
    const skill = skills.value.find(({ slug }) => slug === value)
    // The options are computed from this list, so choosing the skill again shows the stored value,
    // not the one first fetched.
    if (skill) skill.temperature = chosen
  }

  async function save() {
    // Held for the whole save, because the user can select another role while the request runs.
    const role = selected.value
    if (!role) return
    if (role.agentId && !agentStore.getAgentById(role.agentId)) return showToast('未找到该智能体', 'error')
    const tellFailure = (failure: unknown) =>
      showToast(`保存失败: ${failureText(failure, '网络错误')}`, 'error')
    if (!(await write(() => store(role, temperature.value), tellFailure))) return
    showToast('✅ 已保存此角色创造力', 'success')
    // The mark appears only if the role that was saved is still the selected one.
    showSaved(selected.value?.value === role.value)
  }

  async function loadSkills() {
    skills.value = await fetchShownSkills().catch(() => [])
  }
  void loadSkills()
  void agentStore.loadAgents(true)

  return { options, selected, temperature, isSaving, isSaved, select, save }
}
