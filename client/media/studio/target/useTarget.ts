/*
 * Keeps the character the studio is choosing a voice for and writes voices to characters. A target
 * comes from the link or from the sheet, whose rows join stored legacy records with the agents of
 * `agentStore`. Both ways of assigning, to the target or to a character picked for a published
 * voice, go through `writeVoice`, which reports failures itself so that its callers just stop.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { deviceStorage } from '../../../kit/storage.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { toastAfter } from '../studioClient.ts'
import { type Candidate, gatherCandidates, shownName, targetRows, voiceLabel } from './candidates.ts'
import {
  legacyCharacters,
  saveCharacterVoiceLocally,
  saveSkillVoice,
  toVoiceSetting,
} from './characterVoice.ts'

const RECENT_TARGET = 'vs_target_recent_v1'

export interface Target {
  id: string
  name: string
}

interface NamedVoice {
  id: string
  name: string
  type: string
}

export interface TargetSettings {
  /** The character that the link has fixed. */
  assignTarget: () => Target | undefined
  /** A voice was set for the fixed character. */
  onAssigned: () => void
}

/** The studio's target character, and assigning voices to characters. */
export function useTarget(
  { assignTarget, onAssigned }: TargetSettings,
  knownVoices: () => Omit<NamedVoice, 'type'>[],
) {
  const target = shallowRef<Target>()
  const isFixed = computed(() => Boolean(assignTarget()?.id || assignTarget()?.name))
  // Device storage isn't reactive, so this copy must be read again after each write for the labels
  // to follow.
  const legacy = shallowRef<unknown[]>([])
  const candidates = computed(() => gatherCandidates(legacy.value, agentStore.agents))
  const recentKey = ref(deviceStorage.text(RECENT_TARGET) ?? '')
  const isSheetOpen = ref(false)
  const search = ref('')
  /** The published voice for which a character is being chosen. */
  const applied = shallowRef<NamedVoice>()
  const { write, isBusy: isWriting } = useWrite()

  const labelOf = (candidate: Candidate) => voiceLabel(candidate, knownVoices())
  // The id goes before the name, in the same order as a candidate's `key`, so the two can be
  // compared.
  const targetKey = () => target.value?.id || target.value?.name || ''

  function loadTargetCandidates() {
    // Legacy records show at once; the agents join the list when their request ends.
    legacy.value = legacyCharacters()
    void agentStore.loadAgents()
  }

  function openSheet() {
    if (isFixed.value) return showToast('这次是为固定角色选声音，选好后直接设为 TA', 'info')
    loadTargetCandidates()
    isSheetOpen.value = true
  }

  function closeSheet() {
    isSheetOpen.value = false
    search.value = ''
  }

  function chooseTarget(candidate: Candidate) {
    target.value = { id: candidate.id, name: shownName(candidate) }
    recentKey.value = candidate.key
    deviceStorage.setText(RECENT_TARGET, candidate.key)
    closeSheet()
    showToast(`已选择「${target.value.name}」，试听后设为 TA 的声音`, 'success')
  }

  /** True when some record of the character took the voice; otherwise the user has been told. */
  async function writeVoice(key: string, voice: NamedVoice) {
    // A legacy record with no id, slug or name is still listed, with an empty key.
    if (!key) {
      showToast('该角色缺少 id，无法设置', 'error')
      return false
    }
    let isSaved = false
    await write(async () => {
      const setting = toVoiceSetting(voice)
      // Goes first because it rejects for a deleted voice, which then never reaches the agent or
      // the legacy record.
      const isSkill = await saveSkillVoice(key, setting)
      // The local save stands before `||` so that it runs even when a skill took the voice.
      // Swapped, the agent and the legacy record would keep the old one.
      isSaved = (await saveCharacterVoiceLocally(key, setting)) || isSkill
      legacy.value = legacyCharacters()
      if (!isSaved) showToast('设置失败（该角色不在服务器？）', 'error')
    }, toastAfter('设置失败'))
    return isSaved
  }

  async function assignVoiceToCharacter(voice: NamedVoice) {
    // The voice isn't remembered: after choosing a character the user assigns it again.
    if (!target.value) return openSheet()
    const { name } = target.value
    if (!(await writeVoice(targetKey(), voice))) return
    showToast(`✅ 已把「${voice.name}」设为「${name}」的播报语音`, 'success')
    if (isFixed.value) onAssigned()
  }

  function openApplyToCharacter(voice: NamedVoice) {
    loadTargetCandidates()
    applied.value = voice
  }

  async function applyTo({ key, name, emoji, id }: Candidate) {
    // Held in a constant, since `applied` can change while the save is pending.
    const voice = applied.value
    if (!voice || !(await writeVoice(key, voice))) return
    showToast(`✅ 已将「${voice.name}」设为「${name || emoji || id}」的播报音色`, 'success')
    applied.value = undefined
  }

  watch(
    assignTarget,
    (fixed) => {
      // A link that stops fixing a character leaves the present target in place.
      if (isFixed.value) target.value = fixed
    },
    { immediate: true, deep: true },
  )
  loadTargetCandidates()

  return {
    targetName: computed(() => target.value?.name ?? ''),
    targetCandidate: computed(() => candidates.value.find(({ key }) => key && key === targetKey())),
    rows: computed(() => targetRows(candidates.value, search.value, recentKey.value, labelOf)),
    isFixed,
    candidates,
    isSheetOpen,
    search,
    applied,
    isWriting,
    labelOf,
    openSheet,
    closeSheet,
    chooseTarget,
    assignVoiceToCharacter,
    openApplyToCharacter,
    applyTo,
  }
}
