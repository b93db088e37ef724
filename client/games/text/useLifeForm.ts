/*
 * Holds what the user picks before a life starts, added points per attribute and talent ids, in
 * two refs that the returned functions share. The pool isn't stored here: callers pass the current
 * form, and the points left are worked out from it each time.
 */
import { ref } from 'vue'
import { type LifeAttribute, MAX_TALENTS } from '../../../contract/play/textGames.ts'
import type { LifeForm } from './records.ts'

/** The points and talents that the user gives a life before it starts. */
export function useLifeForm(tell: (text: string) => void) {
  const points = ref<Partial<Record<LifeAttribute, number>>>({})
  const talentIds = ref<string[]>([])

  // With a pool of 20 and added points of 5 and 3, 12 are left.
  const pointsLeft = (form: LifeForm) =>
    Object.values(points.value).reduce((left, added) => left - added, form.alloc_pool)

  function allocatePoint(attribute: LifeAttribute, form: LifeForm) {
    if (pointsLeft(form) > 0) points.value[attribute] = (points.value[attribute] ?? 0) + 1
  }

  function removePoint(attribute: LifeAttribute) {
    const added = points.value[attribute] ?? 0
    // Taking the last point deletes the key, so no attribute stays behind with 0.
    if (added > 1) points.value[attribute] = added - 1
    else delete points.value[attribute]
  }

  function toggleTalent(id: string) {
    if (talentIds.value.includes(id)) talentIds.value = talentIds.value.filter((picked) => picked !== id)
    else if (talentIds.value.length < MAX_TALENTS) talentIds.value.push(id)
    else tell('最多挑 3 个天赋')
  }

  /** Picks left over from another life that this form doesn't show could never be taken back. */
  function fitLifeForm(form: LifeForm) {
    // A sum that fits this pool is kept; a larger one is cleared as a whole.
    if (pointsLeft(form) < 0) points.value = {}
    talentIds.value = talentIds.value.filter((picked) => form.talents.some(({ id }) => id === picked))
  }

  function clearLifeForm() {
    points.value = {}
    talentIds.value = []
  }

  return {
    points,
    talentIds,
    pointsLeft,
    allocatePoint,
    removePoint,
    toggleTalent,
    fitLifeForm,
    clearLifeForm,
  }
}
