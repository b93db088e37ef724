/*
 * Holds the user's saved voices, the number of places for them and the voice chosen for speech.
 * Changes to the list go through `change`, which replaces the array and writes it to storage at
 * once. Other parts of the studio share this one object: the catalogue drops deleted voices from
 * it, and the design tab adds drafts that later get their public id.
 */
import { computed, ref, shallowRef } from 'vue'
import type { PublicVoice } from '../../../../contract/chat/publicVoice.ts'
import { voicePrices } from '../../../../contract/money/prices.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import {
  activeVoiceId,
  FREE_SLOTS,
  loadVoiceSlots,
  saveVoiceSlots,
  storeActiveVoiceId,
  type VoiceSlot,
  voiceSlotCapacity,
  withBoughtSlots,
} from '../voiceSlots.ts'

const ALREADY_THERE = '这个音色已经在你的声音里了'

export function slotFor({
  id,
  name,
  intro,
  type,
}: Pick<PublicVoice, 'id' | 'name' | 'intro' | 'type'>): VoiceSlot {
  // Any type other than 'voice_design' is stored as a clone, and both type fields get the same
  // value.
  const voiceType = type === 'voice_design' ? type : 'clone'
  return { id, name, intro, type: voiceType, voiceType, localOnly: false }
}

/** The user's own voices while the studio is open. */
export function useShelf() {
  const stored = loadVoiceSlots()
  const slots = shallowRef(stored.slots)
  const unlocked = ref(stored.unlocked)
  const capacity = computed(() => voiceSlotCapacity({ unlocked: unlocked.value }))
  const activeId = ref(activeVoiceId())
  /** The public voice whose saving waits for a confirmation. */
  const offered = shallowRef<PublicVoice>()

  const slotWith = (id: string) => slots.value.find((slot) => slot.id === id)
  // Uses `>=` so that a shelf holding more than its capacity also counts as full.
  const isFull = () => slots.value.length >= capacity.value
  const activeVoiceName = computed(() => slotWith(activeId.value)?.name ?? '默认（冰糖）')

  // The list changes on screen even if it can't be stored. The result says whether it was, and
  // `addVoiceSlot` passes that on as its own.
  function change(changed: VoiceSlot[]) {
    slots.value = changed
    const isSaved = saveVoiceSlots({ unlocked: unlocked.value, slots: changed })
    if (!isSaved) showToast('本机存储空间不足，这次改动在离开后不会保留', 'error')
    return isSaved
  }

  function addVoiceSlot(slot: VoiceSlot) {
    if (slotWith(slot.id)) showToast(ALREADY_THERE, 'info')
    else if (isFull())
      showToast(
        `槽位已满：前 ${FREE_SLOTS} 个免费已用完，需先「🔒 解锁槽位」（${voicePrices.slot} 积分）才能继续存`,
        'error',
      )
    else if (change([...slots.value, slot])) {
      showToast(`✅ 已存入你的声音（${slot.name}）`, 'success')
      return true
    }
    return false
  }

  function setActiveVoice(id = '') {
    // Stored first, so that `activeId` never shows a choice that wasn't kept.
    if (!storeActiveVoiceId(id)) return // The user has been told that there is no room
    activeId.value = id
    const name = activeVoiceName.value
    if (slotWith(id)?.localOnly)
      showToast(`已选「${name}」为当前，但它是本地草稿，需「发布到广场」后才能作为聊天播报音`, 'info')
    else showToast(id ? `已设为当前播报音色：${name}` : '已设为默认冰糖', 'success')
  }

  const dropSlot = (id: string) => change(slots.value.filter((slot) => slot.id !== id))

  return {
    slots,
    activeId,
    activeVoiceName,
    offered,
    fillText: computed(() => `${slots.value.length} / ${capacity.value} 个位置`),
    takeBoughtSlots(bought: number) {
      unlocked.value = withBoughtSlots(loadVoiceSlots(), bought).unlocked
    },
    slotWith,
    addVoiceSlot,
    setActiveVoice,
    dropSlot,
    removeVoiceSlot({ id }: VoiceSlot) {
      dropSlot(id)
      // An active voice that is removed gives way to the default one, so the choice doesn't point
      // at a missing slot.
      if (activeId.value === id) setActiveVoice()
    },
    /** A draft has got its id from the service. */
    markPublished: (draftId: string, id: string) =>
      change(slots.value.map((slot) => (slot.id === draftId ? { ...slot, id, localOnly: false } : slot))),
    // Saves nothing yet. It checks for a duplicate and for room, then leaves the voice in
    // `offered` until `confirmSave` is called.
    savePublicVoice(voice: PublicVoice) {
      if (slotWith(voice.id)) showToast(ALREADY_THERE, 'info')
      else if (isFull()) showToast('免费槽位已满，可在我的声音中清理后重试', 'error')
      else offered.value = voice
    },
    // `addVoiceSlot` checks for a duplicate and for room again, as the shelf may have changed
    // meanwhile. The offer is cleared whether or not the voice was added.
    confirmSave() {
      if (offered.value) addVoiceSlot(slotFor(offered.value))
      offered.value = undefined
    },
  }
}

export type Shelf = ReturnType<typeof useShelf>
