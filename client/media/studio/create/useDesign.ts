/*
 * Turns a written description into up to three generated takes, of which one can be kept as a
 * draft on the shelf or published. `description` feeds both the paid rewriting and the generation,
 * while `selected` is what the forms, saving and publishing work on. The rewriting request is
 * remembered in `openRequests` until it is settled, so a text whose answer was lost comes back on
 * the next visit. Work that finishes after the catalogue has closed is dropped.
 */
import { reactive, ref, shallowRef } from 'vue'
import { LONGEST_VOICE_NAME } from '../../../../contract/chat/publicVoice.ts'
import { isLongText, useUnsaved } from '../../../kit/unsaved.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { buys, NOT_PAID_TWICE, openRequests } from '../../../shell/requests/openRequests.ts'
import { Refusal } from '../../../shell/requests/replies.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import { ttsCachePut } from '../../../shell/stores/speechCache.ts'
import type { Catalogue } from '../browse/useCatalogue.ts'
import { publishVoice } from '../mine/usePublishing.ts'
import { type Shelf, slotFor } from '../mine/useShelf.ts'
import { previewKey } from '../previewAudio.ts'
import { studioClient, toastAfter } from '../studioClient.ts'
import { DRAFT_PREFIX } from '../voiceSlots.ts'

const takeLabels = ['A', 'B', 'C']
export const MOST_TAKES = takeLabels.length

const REWRITING = 'voice-description'

export const quickWords =
  '温柔 慵懒 御姐音 磁性 沙哑 清亮 甜美 东北话 粤语 可爱 成熟 少年音 少女音 低音炮'.split(' ')

/** One generated version on the listening stage. */
interface DesignTake {
  id: string
  blob: Blob
  desc: string
  name: string
  label: string
  /** The draft that it was stored as. Only the selected copy carries it. */
  localSlotId?: string
}

/** The design tab: a description, and up to three takes made from it. */
export function useDesign(shelf: Shelf, catalogue: Catalogue) {
  // The text of a rewriting that was never settled. It refills the description, and the hint tells
  // that asking again isn't paid twice.
  const lost = openRequests.find(REWRITING)?.about ?? ''
  const description = ref(lost)
  const hint = ref(lost && NOT_PAID_TWICE)
  const takes = shallowRef<DesignTake[]>([])
  const selected = shallowRef<DesignTake>()
  useUnsaved(() => {
    // Nothing would be lost if the selected take is already a draft, or if the text is the one
    // remembered with the open rewriting request.
    const isKept =
      selected.value?.localSlotId || description.value.trim() === openRequests.find(REWRITING)?.about
    return isLongText(description.value) && !isKept
  })
  const draftForm = reactive({ isOpen: false, name: '' })
  const publishForm = reactive({ isOpen: false, isBusy: false, name: '' })
  const optimizing = useWrite()
  const generating = useWrite()

  function addQuickWord(word: string) {
    const text = description.value.trim()
    if (text.includes(word)) showToast(`「${word}」已在描述里`, 'info')
    else description.value = text ? `${text}，${word}` : word
  }

  async function optimizeVoiceDescription() {
    const desc = description.value.trim()
    if (!desc) return showToast('先输入你想要的声音（大白话就行）', 'error')
    await optimizing.write(
      async () => {
        // The request is opened under the description it was made for, which is what `lost` reads
        // on a later visit.
        const rewritten = await studioClient.optimize(desc, buys(REWRITING, { about: desc, isKept: true }))
        if (catalogue.isClosed()) return // It is asked for again on the next visit
        openRequests.close(REWRITING)
        hint.value = ''
        description.value = rewritten
        showToast('✅ 已优化，看看是不是你想要的效果，可再改', 'success')
      },
      (failure) => {
        // A refusal settles the request, so it is forgotten. After any other failure the outcome
        // is unknown, and it stays open to be asked for again.
        if (failure instanceof Refusal) openRequests.close(REWRITING)
        else hint.value = NOT_PAID_TWICE
        toastAfter('智能优化暂不可用（需配置 AI 模型）', '')(failure)
      },
    )
  }

  async function generateVoiceDesign() {
    const desc = description.value.trim()
    if (!desc) return showToast('先输入音色描述', 'error')
    if (takes.value.length >= MOST_TAKES) return showToast('试听台最多保留 3 版，先选一版或点“重来”', 'info')
    await generating.write(async () => {
      const blob = await studioClient.design(desc)
      if (catalogue.isClosed()) return
      // Read after the wait, so that id and label follow the stage as it is now: with two takes
      // there, the place is 2 and the label 'C'.
      const place = takes.value.length
      const label = takeLabels[place] ?? ''
      const take = { id: `take_${Date.now()}_${place}`, blob, desc, name: desc.slice(0, 6), label }
      takes.value = [...takes.value, take]
      // Only the first take is selected by itself. Later ones leave the user's choice alone.
      selected.value ??= take
      showToast(`第 ${label} 版好了，点一下就能听`, 'success')
    }, toastAfter('生成失败'))
  }

  function clearStage() {
    takes.value = []
    selected.value = undefined
    showToast('已清空试听台，可以重新生成', 'info')
  }

  // Serves the draft and the publish form alike, and does nothing while no take is selected. The
  // name starts as the take's own, the first six characters of its description.
  function openForm(form: typeof draftForm) {
    if (selected.value) Object.assign(form, { isOpen: true, name: selected.value.name || '设计音色' })
  }

  function saveDesignTake() {
    const take = selected.value
    const name = draftForm.name.trim().slice(0, LONGEST_VOICE_NAME)
    if (!take || !draftForm.isOpen) return
    if (!name) return showToast('请给音色起个名字', 'error')
    const id = `${DRAFT_PREFIX}${Date.now()}`
    const slot = slotFor({ id, name, intro: take.desc, type: 'voice_design' })
    draftForm.isOpen = false
    // Nothing more happens when the shelf is full or couldn't be saved: the take isn't marked as
    // kept and its audio isn't cached under an id that no slot has.
    if (!shelf.addVoiceSlot({ ...slot, desc: take.desc, localOnly: true })) return
    // A copy is changed, so the take in `takes` stays without a draft id. Selecting that one again
    // counts as not yet stored.
    selected.value = { ...take, localSlotId: id }
    void ttsCachePut(previewKey(id), take.blob)
  }

  async function publishTake() {
    const take = selected.value
    const id = take && (await publishVoice(publishForm, { intro: take.desc, desc: take.desc }, '发布失败'))
    if (!id) return
    // A take that was stored first has a slot under its draft id. The slot is moved to the new id,
    // so the shelf doesn't keep a draft beside the published voice.
    if (take.localSlotId) shelf.markPublished(take.localSlotId, id)
    selected.value = undefined
    description.value = ''
    showToast('✅ 已发布到声音广场', 'success')
    await catalogue.loadVoiceCatalogue()
  }

  return {
    description,
    hint,
    takes,
    selected,
    draftForm,
    publishForm,
    isOptimizing: optimizing.isBusy,
    isGenerating: generating.isBusy,
    addQuickWord,
    optimizeVoiceDescription,
    generateVoiceDesign,
    clearStage,
    openForm,
    saveDesignTake,
    publishTake,
  }
}
