import { onActivated, ref } from 'vue'
import { listedSkillsOf } from '../../../../../contract/characters/skill.ts'
import { recordOf, textOf } from '../../../../../contract/fields.ts'
import { deviceStorage } from '../../../../kit/storage.ts'
import { localDate } from '../../../../kit/time.ts'
import { askConfirm } from '../../../../shell/notices/notices.ts'
import { apiClient } from '../../../../shell/requests/apiClient.ts'
import { agentStore, isHiddenAgent } from '../../../../shell/stores/agentStore.ts'
import { useValueKeys } from '../valueKeys.ts'

async function agentNames() {
  await agentStore.loadAgents(true)
  if (agentStore.loading) await agentStore.findAgent('') // Waits for a load that was already under way
  if (!agentStore.loaded && !agentStore.agents.length) throw new Error('No list of agents')
  return agentStore.agents.map((agent) => textOf(agent.name) || textOf(recordOf(agent).agent_name))
}

async function characterNames() {
  const characters = listedSkillsOf(await apiClient.listSkills())
  return characters.filter(({ slug }) => !isHiddenAgent(slug)).map(({ name }) => textOf(name))
}

/** On the desk it lists the agents and selects the first; in the gallery it lists the characters. */
export function useAnniversary(isPreview: boolean) {
  const findKeys = useValueKeys('anniv', 'rerev_anniv_role', 'rerev_anniv_date')
  const name = ref('')
  const start = ref('')
  /** Undefined until they are loaded, and when that fails. */
  const names = ref<string[]>()
  const chosen = ref('')

  function read() {
    const [nameKey, dateKey] = findKeys()
    name.value = deviceStorage.text(nameKey) ?? ''
    start.value = deviceStorage.text(dateKey) ?? ''
    if (chosen.value !== name.value) chosen.value = ''
  }
  function keepChosen() {
    name.value = chosen.value
    deviceStorage.setText(findKeys()[0], name.value)
  }
  function startToday() {
    start.value = localDate()
    deviceStorage.setText(findKeys()[1], start.value)
  }
  /** The date can't be typed in, so one that is replaced is gone. */
  async function restart() {
    const question = `从今天重新算起吗？原来的日期 ${start.value} 不会保留。`
    const isKept = start.value && start.value !== localDate()
    if (!isKept || (await askConfirm(question, { icon: '📅', title: '设为今天' }))) startToday()
  }
  function choose() {
    keepChosen()
    if (!start.value) startToday()
  }
  async function load() {
    names.value = await (isPreview ? characterNames() : agentNames()).then(
      (all) => all.filter(Boolean),
      () => undefined,
    )
    const [first] = names.value ?? []
    if (isPreview || name.value || !first) return
    chosen.value = first
    keepChosen()
  }

  read()
  onActivated(read) // Both may have been changed in the preview
  void load()
  return { name, start, names, chosen, choose, restart }
}
