/*
 * Lets the user pick a voice for one character, listen to it and save it. The rows start with the
 * user's own slots and the default preset, so the sheet has content at once; loading then
 * preselects the voice in use and adds presets from the catalogue. Rows are selected by key but
 * saved by id. Saving tries the skill on the service as well as the character kept locally, and
 * counts as done when either worked.
 */
import { computed, ref, shallowRef } from 'vue'
import type { PresetVoice } from '../../../contract/chat/publicVoice.ts'
import { defaultVoice } from '../../../contract/chat/speech.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { ownVoicePreview, presetPreview } from './previewAudio.ts'
import { studioClient, toastAfter } from './studioClient.ts'
import {
  chosenVoiceId,
  saveCharacterVoiceLocally,
  saveSkillVoice,
  skillVoice,
  toVoiceSetting,
} from './target/characterVoice.ts'
import { usePreviewPlayer } from './usePreviewPlayer.ts'
import { activeVoiceSlot, draftRefusal, loadVoiceSlots, type VoiceSlot } from './voiceSlots.ts'

const PRICE_HINT_SHOWN = 'zq_hint_voice_assign'

interface VoiceRow {
  key: string
  id: string
  name: string
  sub: string
  type: string
  isDraft?: boolean
}

/**
 * The prefix keeps a preset's key apart from an own slot that has the same id.
 */
const presetKey = (id: string) => `preset_${id}`

const slotRow = ({ id, name, voiceType, localOnly }: VoiceSlot): VoiceRow => ({
  key: id,
  id,
  name: name || '未命名',
  sub: voiceType === 'voice_design' ? '设计音色' : '克隆音色',
  type: voiceType ?? 'clone',
  isDraft: localOnly,
})

const presetRow = ({ id, name, desc }: PresetVoice): VoiceRow => ({
  key: presetKey(id),
  id,
  name,
  sub: desc || '预设音色',
  type: 'preset',
})

/** The state of the sheet in which one character gets its voice. */
export function useVoiceAssign(character: { agentId: string; agentName: string }) {
  const player = usePreviewPlayer()
  const { write, isBusy: isSaving } = useWrite()
  const selectedKey = ref('')
  const rows = shallowRef([
    ...loadVoiceSlots().slots.map(slotRow),
    presetRow({ id: defaultVoice.voice_id, name: defaultVoice.voice_id, desc: '预设 · 中文女声' }),
  ])

  const ofSkill = ref({ id: '', name: '' })
  // The character's own choice wins over the voice of the skill, and that over the active
  // broadcast voice. Empty strings fall through to the next candidate.
  const currentLine = computed(() => {
    const { id, name: givenName } = ofSkill.value
    const skillVoiceName = givenName || rows.value.find((row) => row.id === id)?.name || id
    const name = chosenVoiceId(character.agentId) || skillVoiceName || activeVoiceSlot()?.name
    return `当前：${name ?? '默认（冰糖）'}`
  })

  async function loadAssignableVoices() {
    const { agentId } = character
    if (!(await agentStore.findAgent(agentId))) ofSkill.value = await skillVoice(agentId)
    const id = chosenVoiceId(agentId) || ofSkill.value.id
    // "||=" keeps a row that the user picked while the requests were under way. An id "abc" that
    // is no own slot becomes "preset_abc", whose row may arrive only with the catalogue below.
    if (id) selectedKey.value ||= rows.value.some(({ key }) => key === id) ? id : presetKey(id)

    // Without the catalogue, the user's own voices are enough
    const catalogue = await studioClient.catalogue().catch(() => undefined)
    for (const row of catalogue?.preset.map(presetRow) ?? []) {
      const isListed = rows.value.some(({ key }) => key === row.key)
      // A preset whose name starts with a Latin letter is left out: "Mia" is dropped, "冰糖" stays.
      // The key check keeps the default preset from being listed twice.
      if (/^[^a-z]/i.test(row.name) && !isListed) rows.value = [...rows.value, row]
    }
  }

  const previewVoice = (row: VoiceRow) =>
    player.toggle(row.key, async () => {
      if (row.type !== 'preset') return ownVoicePreview(row.id).catch(() => apiClient.mimoPreviewUrl(row.id))
      const audio = await presetPreview(row)
      if (!audio) showToast('预设备试听合成失败', 'error')
      return audio
    })

  /** True when the voice was saved. */
  async function assignVoiceToCharacter() {
    const { agentId, agentName } = character
    const row = rows.value.find(({ key }) => key === selectedKey.value)
    if (!row) return false
    if (row.isDraft) {
      showToast(draftRefusal(row), 'info')
      return false
    }
    // Set only after both saves were tried, so a refusal thrown on the way leaves it false.
    let isSaved = false
    await write(async () => {
      const voice = toVoiceSetting({ id: row.id, type: row.type })
      // A Refusal ends the whole write; with any other failure the local save below still gets its
      // chance.
      const isSkill = await saveSkillVoice(agentId, voice).catch((failure) => {
        if (failure instanceof Refusal) throw failure
        return false // It may still be an agent
      })
      // The local save stands first because "||" would skip it once the skill had been saved.
      isSaved = (await saveCharacterVoiceLocally(agentId, voice)) || isSkill
      if (isSaved) showToast(`✅ 已把「${row.name}」设为「${agentName}」的播报语音`, 'success')
      else showToast('设置失败（未找到可保存的角色档案）', 'error')
    }, toastAfter('设置失败'))
    return isSaved
  }

  void loadAssignableVoices()
  // The flag is stored on first use, so the price is told once per device for as long as the
  // storage keeps it.
  if (!deviceStorage.text(PRICE_HINT_SHOWN)) {
    deviceStorage.setText(PRICE_HINT_SHOWN, '1')
    showToast(`设为该角色后，每次对话朗读按 ${voicePrices.reading} 积分扣费`, 'info')
  }
  return { rows, selectedKey, currentLine, isSaving, player, previewVoice, assignVoiceToCharacter }
}
