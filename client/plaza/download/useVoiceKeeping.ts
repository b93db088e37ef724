/*
 * Stores the voice of a downloaded role in the user's voice slots. With no room left,
 * `keepRoleVoice` sets `waiting` and stays pending while the user unlocks a slot, replaces a voice
 * or closes the dialog. These ways out end in `closeSlotDialog`, which lets the caller continue.
 * The shelf is read afresh from the device for each step, since it can change while a request or
 * the user is awaited.
 */
import { ref, shallowRef } from 'vue'
import type { VoiceSetting } from '../../../contract/characters/agent.ts'
import { voiceCatalogueOf } from '../../../contract/chat/publicVoice.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import {
  loadVoiceSlots,
  saveVoiceSlots,
  type VoiceShelf,
  type VoiceSlot,
  voiceSlotCapacity,
  withBoughtSlots,
} from '../../media/studio/voiceSlots.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { MAYBE_PAID } from '../../shell/requests/openRequests.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { roleVoiceSlot } from './agentFromRole.ts'

interface WaitingVoice {
  entry: VoiceSlot
  roleName: string
  /** The user's voices, once they have chosen to delete one. */
  choices?: VoiceSlot[]
  /**
   * Resolves the promise that `keepRoleVoice` is waiting on.
   */
  answered: () => void
}

/**
 * A voice that is already there isn't added twice, but the shelf is written all the same, so a
 * newly unlocked count is kept.
 */
function storeWith(entry: VoiceSlot, { slots, unlocked }: VoiceShelf, success: string) {
  const isThere = slots.some(({ id }) => id === entry.id)
  if (saveVoiceSlots({ slots: isThere ? slots : [...slots, entry], unlocked })) showToast(success, 'success')
  else showToast('音色没能保存，请清理存储空间后重试', 'error')
}

/** Puts a downloaded role's voice among the user's own, and asks what to do when there is no room. */
export function useVoiceKeeping() {
  const waiting = shallowRef<WaitingVoice>()
  const isUnlocking = ref(false)

  // Settle the waiting promise before dropping it: once `waiting` is cleared nothing else can
  // resolve it, and the download would never reach the chat.
  function closeSlotDialog() {
    waiting.value?.answered()
    waiting.value = undefined
  }

  /** Resolves when nothing is left to ask. */
  async function keepRoleVoice(voice: VoiceSetting | null | undefined, roleName: string): Promise<void> {
    const entry = voice && roleVoiceSlot(voice, roleName)
    let shelf = loadVoiceSlots()
    // There is nothing to do without a voice, for a preset one, or when the slot exists already.
    if (!entry || shelf.slots.some(({ id }) => id === entry.id)) return
    if (shelf.slots.length >= voiceSlotCapacity(shelf)) {
      // The service may know of slots bought elsewhere, so it is asked before the user is. A
      // failed request counts as no bought slots.
      const catalogue = await apiClient.mimoVoices().then(voiceCatalogueOf, () => undefined)
      shelf = withBoughtSlots(loadVoiceSlots(), catalogue?.unlocked_slots ?? 0)
    }
    if (shelf.slots.length < voiceSlotCapacity(shelf))
      return storeWith(entry, shelf, '✅ 角色音色已存入「我的声音」')
    await new Promise<void>((answered) => {
      waiting.value = { entry, roleName, answered }
    })
  }

  async function unlockVoiceSlot() {
    const entry = waiting.value?.entry
    if (!entry || isUnlocking.value) return
    isUnlocking.value = true
    try {
      // Names the slot to buy by its number: with 2 unlocked, it asks for the third.
      const place = loadVoiceSlots().unlocked + 1
      const { status, error } = recordOf(await apiClient.mimoUnlockSlot(place))
      // After a refusal the dialog stays open, so the user can still replace a voice or close it.
      if (status !== 'ok') return showToast(textOf(error) || '解锁失败（积分不足？）', 'error')
      const { slots, unlocked } = loadVoiceSlots()
      storeWith(
        entry,
        { slots, unlocked: Math.max(unlocked, place) },
        `✅ 已解锁 1 个槽位并存入「${entry.name}」（扣 ${voicePrices.slot} 积分）`,
      )
      void refreshCredits()
      closeSlotDialog()
    } catch (failure) {
      showToast(`没有收到解锁的结果：${failureText(failure, '网络错误')}，${MAYBE_PAID}`, 'error')
    } finally {
      isUnlocking.value = false
    }
  }

  // Sets a new `waiting` object instead of adding to the old one, since a shallow ref doesn't
  // notice a changed field.
  function chooseVoiceToDelete() {
    const { slots } = loadVoiceSlots()
    if (slots.length === 0) showToast('没有可删除的声音', 'info')
    else if (waiting.value) waiting.value = { ...waiting.value, choices: slots }
  }

  function replaceSlotVoice(slot: VoiceSlot) {
    const entry = waiting.value?.entry
    if (!entry) return
    const { slots, unlocked } = loadVoiceSlots()
    // The old voice leaves and the new one enters in a single save, so the number of slots in use
    // doesn't grow.
    const others = slots.filter(({ id }) => id !== slot.id)
    storeWith(
      entry,
      { slots: others, unlocked },
      `已删除「${slot.name || '未命名'}」，并存入「${entry.name}」`,
    )
    closeSlotDialog()
  }

  return {
    waiting,
    isUnlocking,
    keepRoleVoice,
    unlockVoiceSlot,
    chooseVoiceToDelete,
    replaceSlotVoice,
    closeSlotDialog,
  }
}
