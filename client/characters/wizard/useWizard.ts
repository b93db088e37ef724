import { computed, onScopeDispose, ref } from 'vue'
import { useRouter } from 'vue-router'
import { deriveSlug, freeSlug } from '../../../contract/characters/slugs.ts'
import { useUnsaved } from '../../kit/unsaved.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { sentSurely } from '../../shell/requests/sentSurely.ts'
import { useAnalysis } from './useAnalysis.ts'
import { removeDraft, useCreateForm } from './useCreateForm.ts'
import { useImportSlots } from './useImportSlots.ts'
import { type NewCharacter, wizardClient } from './wizardClient.ts'

const FINISHED_SHOWN_MS = 1200

export function useWizard() {
  const router = useRouter()
  const step = ref(1)
  const form = useCreateForm()
  const slots = useImportSlots(() => form.name)
  const { state: analysis, runAnalysis } = useAnalysis(form)
  const toConfirmation = useTimeout()
  const isSaving = ref(false)
  /** What got no answer, by name: it may have made the character, so the next try keeps its slug. */
  const unanswered = new Map<string, NewCharacter>()
  let isSaved = false
  useUnsaved(() => !isSaved && (analysis.isRunning || analysis.isFinished))
  let hasLeft = false
  onScopeDispose(() => {
    hasLeft = true
  })

  /** A mode that the user has chosen goes before the recommended one. */
  const takesRecommendation = computed(() => form.image_sharing === 'passive')

  /** What the analysis was made of. */
  const source = () => JSON.stringify([slots.combinedText.value, form.name, form.basic_info, form.impression])
  let analysed = ''

  async function analyse() {
    step.value = 3
    const text = slots.combinedText.value
    const wanted = source()
    if (!text || !(await runAnalysis(text))) return
    analysed = wanted
    toConfirmation.start(FINISHED_SHOWN_MS, () => {
      step.value = 4
    })
  }

  /** Whoever went back, say to correct the age, keeps an analysis that still fits. */
  function goOn() {
    if (analysed === source()) step.value = 4
    else void analyse()
  }

  /**
   * Nor is it that of a deleted character: a device that still shows that one would chat with, or delete, the new one in
   * its place.
   */
  async function newSlug(name: string) {
    const taken = await wizardClient.takenSlugs()
    for (;;) {
      const slug = freeSlug(deriveSlug(name), (one) => taken.has(one))
      if (!(await wizardClient.wasDeleted(slug))) return slug
      taken.add(slug)
    }
  }

  async function saveCreatedSkill() {
    if (isSaving.value) return
    isSaving.value = true
    const { name, gender, age, basic_info, impression, avatar, image_sharing } = form
    const { memory, persona, image_analysis } = analysis.result
    const earlier = unanswered.get(name)
    try {
      const slug = earlier?.slug ?? (await newSlug(name))
      const character = {
        slug,
        name,
        gender,
        age,
        profile: { occupation: basic_info },
        initial_memory: memory,
        initial_persona: persona,
        impression,
        avatar: avatar || undefined,
        image_sharing,
      }
      if (!earlier) unanswered.set(name, character)
      // Its slug was free before, so whoever has it now was made by this request
      const isMade = async () => !earlier && (await wizardClient.takenSlugs()).has(slug)
      await sentSurely(wizardClient.create(character, earlier), isMade)
      // The character is usable without these two, and the editor can set them later
      await Promise.allSettled([
        avatar.startsWith('data:image') ? wizardClient.uploadAvatar(slug, avatar) : Promise.resolve(),
        takesRecommendation.value && image_analysis?.recommendation === 'active'
          ? wizardClient.setImageMode(slug, 'active')
          : Promise.resolve(),
      ])
      removeDraft()
      isSaved = true
      // In the wizard's place: the way back from the chat leads to where the wizard was opened
      if (!hasLeft) await router.replace(at`/chat/${slug}`)
    } catch (failure) {
      if (failure instanceof Refusal && !earlier) unanswered.delete(name)
      const text = `保存失败: ${failureText(failure, '网络错误')}`
      window.alert(text)
      showToast(text, 'error')
    } finally {
      isSaving.value = false
    }
  }

  return { step, form, slots, analysis, isSaving, takesRecommendation, analyse, goOn, saveCreatedSkill }
}
