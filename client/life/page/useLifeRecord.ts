/*
 * Holds the life record of the selected character, with the flags of its requests and dialogs, and
 * changes it through the life service. Each action fixes the character's id when it starts,
 * because the selection may change while a request is under way. If an answer gets lost, the
 * action looks up the actual state before it reports a failure. A life that is still being written
 * is left to the polling in generation.ts.
 */
import { type Ref, ref, shallowRef } from 'vue'
import type { LifeRecord } from '../../../contract/characters/life.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { reloadCredits, userStore } from '../../shell/stores/userStore.ts'
import { lifeClient } from '../lifeClient.ts'
import { followGeneration, forgetGeneration, isGenerating } from './generation.ts'
import { gatherLifeProfile } from './lifeProfile.ts'

const ALREADY_ON = '生活已开启'

/**
 * The selected character's life, and enabling, pausing and disabling it. `begun` is called once it has been enabled.
 */
export function useLifeRecord(selected: Ref<string>, begun: (id: string) => void) {
  // Being shallow, it notifies only when the whole record is replaced; setting a field inside it
  // would not update the page.
  const life = shallowRef<LifeRecord>()
  const isLoading = ref(false)
  const hasLoadFailed = ref(false)
  const isEnabling = ref(false)
  const isClosing = ref(false)
  const isEnableDialogOpen = ref(false)
  const isCloseDialogOpen = ref(false)
  const latest = useLatest()

  /** A reply for a character that is no longer selected changes nothing. */
  function show(id: string, record: LifeRecord | undefined) {
    if (id === selected.value) life.value = record
  }

  /** A failed load keeps the record: a running life must not turn into an offer to pay for one. */
  async function loadLife() {
    const id = selected.value
    const isLatest = latest.begin()
    isLoading.value = true
    const state = await lifeClient.life(id).catch(() => undefined)
    // An overtaken load leaves without touching isLoading, which by now belongs to the newer one.
    if (!isLatest()) return
    hasLoadFailed.value = !state || state.kind === 'unknown'
    // Only a definite 'none' clears the record.
    if (state?.kind === 'life') life.value = state.life
    else if (state?.kind === 'none') life.value = undefined
    else if (state?.kind === 'generating') void followGeneration(id)
    isLoading.value = false
  }

  // Gathering the profile or sending the request may throw; enableLife catches both.
  async function sendEnable(id: string) {
    const reply = await lifeClient.enable(id, await gatherLifeProfile(id))
    if (reply.success && reply.status === 'generating') {
      isEnableDialogOpen.value = false
      showToast('生活正在生成中，稍等片刻…')
      // `begun` isn't called here, as there is no life yet. The page reloads through
      // onGenerationEnd once the poll has seen the end.
      void followGeneration(id)
      void reloadCredits()
    } else if (reply.success && reply.life) {
      show(id, reply.life)
      isEnableDialogOpen.value = false
      forgetGeneration(id)
      // A reply without credits leaves the known balance as it is.
      userStore.credits = reply.credits ?? userStore.credits
      showToast('生活模拟已开启', 'success')
      begun(id)
    } else if (reply.error === ALREADY_ON) await findRunning(id)
    else showToast(reply.error || '开启失败', 'error')
  }

  /** True when the service has the life, or writes it already. */
  async function findRunning(id: string) {
    // loadLife works on the current selection, so for any other id its result would say nothing.
    if (id !== selected.value) return false
    await loadLife()
    // isGenerating can be asked right away: loadLife has called followGeneration, which adds the
    // id before its first await.
    if (!life.value && !isGenerating(id)) return false
    isEnableDialogOpen.value = false
    // There is no record to announce while the life is being written, so only the dialog closes.
    if (!life.value) return true
    showToast(ALREADY_ON, 'success')
    begun(id)
    return true
  }

  async function enableLife() {
    const id = selected.value
    isEnabling.value = true
    try {
      await sendEnable(id)
    } catch (failure) {
      // The answer may have been lost after the life was paid for
      if (!(await findRunning(id)))
        showToast(`开启失败：${failureText(failure, '网络异常，请重试')}`, 'error')
    } finally {
      isEnabling.value = false
    }
  }

  async function toggleLifePause() {
    const id = selected.value
    // A record without life_paused counts as running, so the first toggle asks for a pause.
    const wanted = !life.value?.life_paused
    const failed = wanted ? '没能暂停，生活还在继续' : '没能继续，生活还暂停着'
    const reply = await lifeClient.pause(id, wanted).catch(() => undefined)
    if (!reply?.success) {
      await loadLife()
      // If the reload fails too, the old record stays. A running life that was to be paused then
      // still reads false against a wanted true, and the failure is told.
      const isDone = !reply && id === selected.value && Boolean(life.value?.life_paused) === wanted
      if (isDone) return showToast(wanted ? '已暂停' : '已继续') // Only the answer got lost
      return showToast(reply?.error ? `${failed}：${reply.error}` : `${failed}，请重试`, 'error')
    }
    // Without a full life in the reply, a copy of the held record takes over the new flag. It must
    // be a new object for the shallow ref to notice.
    const record = reply.life ?? { ...life.value, life_paused: reply.life_paused }
    show(id, record)
    // A successful reply may still leave the life in its former state. When resuming, the record's
    // own narrative is told if it has one.
    if (Boolean(record.life_paused) !== wanted)
      return showToast((!wanted && record._offline_narrative) || failed, 'error')
    showToast(wanted ? '已暂停' : '已继续')
  }

  async function closeLife() {
    const id = selected.value
    isClosing.value = true
    const reply = await lifeClient.disable(id).catch(() => undefined)
    // It may have been closed on another device, or the answer got lost
    const isClosed = reply?.success || (await lifeClient.life(id).catch(() => undefined))?.kind === 'none'
    isClosing.value = false
    // A reply with an error is quoted; without any reply the user is asked to try again.
    if (!isClosed) return showToast(reply ? reply.error || '关闭失败' : '关闭失败，请重试', 'error')
    show(id, undefined)
    isCloseDialogOpen.value = false
    showToast('生活模拟已关闭')
  }

  return {
    life,
    isLoading,
    hasLoadFailed,
    isEnabling,
    isClosing,
    isEnableDialogOpen,
    isCloseDialogOpen,
    loadLife,
    enableLife,
    toggleLifePause,
    closeLife,
    openEnableDialog() {
      isEnableDialogOpen.value = true
    },
    openCloseDialog() {
      isCloseDialogOpen.value = true
    },
  }
}
