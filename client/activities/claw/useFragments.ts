/*
 * Mirrors the stored fragment count and the next locked pet in refs, from which the button's state
 * and label are computed. After a change the refs are read again from the store functions instead
 * of being worked out here.
 */
import { computed, ref } from 'vue'
import { CLAW_TIERS, FRAGMENTS_PER_PET } from '../../../contract/money/clawTiers.ts'
import {
  addPetFragments,
  loadPetFragments,
  nextPetToUnlock,
  unlockPetWithFragments,
} from '../../life/pet/petUnlocks.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { CLAW_TIER_NAMES, CLAW_TIER_PETS } from '../clawTiers.ts'

/** The desk-pet fragments that the device holds. `onUnlock` lets the tier locks follow. */
export function useFragments(onUnlock: () => unknown) {
  const count = ref(loadPetFragments())
  const nextPet = ref(nextPetToUnlock())
  // Once no pet is left, this stays false however many fragments there are.
  const canUnlock = computed(() => !!nextPet.value && count.value >= FRAGMENTS_PER_PET)
  const unlockLabel = computed(() => {
    const tier = CLAW_TIERS.find((tier) => CLAW_TIER_PETS[tier] === nextPet.value) ?? 'low'
    return nextPet.value ? `解锁${CLAW_TIER_NAMES[tier]}桌宠` : '全部已解锁'
  })

  function add(gain: number) {
    const isSaved = addPetFragments(gain)
    // Read back even if saving failed, so the count isn't raised by a gain that wasn't kept.
    count.value = loadPetFragments()
    return isSaved
  }

  function unlockNextPet() {
    const { ok, msg, name, pid } = unlockPetWithFragments()
    // A refusal leaves both refs as they are and doesn't call `onUnlock`.
    if (!ok) return showToast(msg || '碎片不足（需 100 个）', 'error')
    count.value = loadPetFragments()
    nextPet.value = nextPetToUnlock()
    showToast(`🎉 已解锁 ${name || pid}！`, 'success')
    onUnlock()
  }

  return { count, canUnlock, unlockLabel, add, unlockNextPet }
}
