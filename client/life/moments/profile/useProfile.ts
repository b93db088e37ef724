/*
 * Holds which profile is open and carries out what the user does there: enabling, pausing or
 * closing a character's moments and moving on to its life, chat or editor. The record isn't stored
 * here but looked up in the shared list, so a successful write ends by reloading that list and
 * merging in the character's own status. A failure that may be just a lost answer is checked
 * against the status before it is reported.
 */
import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import { USER } from '../../../../contract/characters/moments.ts'
import { tabStorage } from '../../../kit/storage.ts'
import { askConfirm, showToast } from '../../../shell/notices/notices.ts'
import { failureText, Refusal, refusalText } from '../../../shell/requests/replies.ts'
import { sentSurely } from '../../../shell/requests/sentSurely.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import { momentsClient, recordVisit } from '../momentsClient.ts'
import type { Agents } from '../useAgents.ts'

/** The profile of the user or of one character. `askedAgent` is the character that the page's address names. */
export function useProfile(agents: Agents, askedAgent: () => string) {
  const router = useRouter()
  /** "user" or a character's id; empty while no profile is open. */
  const id = ref('')
  const days = ref(0)
  const enableError = ref('')
  const isManaging = ref(false)
  const record = computed(() => (id.value === USER ? undefined : agents.find(id.value)))
  const name = computed(() => (id.value === USER ? '我' : record.value?.name || id.value))
  const { write, isBusyWith } = useWrite()

  async function readStatus(character: string) {
    const status = await agents.readStatus(character)
    // The answer may come after another profile was opened, and its days would then show under the
    // wrong character. The status itself is returned either way.
    if (status?.days_with_user && id.value === character) days.value = status.days_with_user
    return status
  }

  function open(author: string) {
    id.value = author
    // Cleared at once, so that the former character's number doesn't stand until the new status
    // arrives.
    days.value = 0
    enableError.value = ''
    if (author === USER) return
    recordVisit(author)
    void readStatus(author)
  }

  async function refreshStatus() {
    // Likes and comments call this from outside a profile, too, and then the character in the
    // address is meant. For the user, or with neither, nothing is asked.
    const character = id.value || askedAgent()
    const status = character && character !== USER && (await readStatus(character))
    if (status) agents.update(status)
  }

  async function switched(toast: string) {
    showToast(toast, 'success')
    // The order matters: the loaded list replaces the entries, and a status merged before it would
    // be lost.
    await agents.load()
    await refreshStatus()
  }

  function enable() {
    // Character and toast are fixed before the request, since another profile may be open when the
    // answer comes. `tell` drops a failure for the same reason.
    const character = id.value
    const toast = `✅ ${record.value?.name ?? ''} 的朋友圈已开启`
    enableError.value = ''
    const tell = (failure: unknown) => {
      if (id.value !== character) return
      enableError.value =
        failure instanceof Refusal
          ? failure.message || '开启失败'
          : `开启失败：${failureText(failure, '网络异常')}`
    }
    // Settles a request that ended without a clear answer: if the status says enabled, the start
    // counts as done.
    const isOn = async () => (await agents.readStatus(character))?.enabled
    return write(
      () => sentSurely(momentsClient.enable(character), isOn).then(() => switched(toast)),
      tell,
      `enable ${character}`,
    )
  }

  function togglePause() {
    // Fixed at the tap, because the record can change during the request. A character without a
    // record counts as running, so it would be paused.
    const wanted = !record.value?.paused
    const pause = async () => {
      const character = id.value || askedAgent()
      const isPaused = await momentsClient.pause(character, wanted).catch(async (failure: unknown) => {
        // The answer may be lost, and the days paid that the page calls off
        const status = failure instanceof Refusal ? undefined : await agents.readStatus(character)
        if (status?.paused !== wanted) throw failure
        return wanted
      })
      if (isPaused === wanted) return switched(isPaused ? '已暂停发圈' : '已继续发圈')
      // The service answered but kept the other state. To resume, for example, `wanted` is false
      // and the answer is still true. The status is read first, so that the refusal carries the
      // present `pause_reason`.
      await refreshStatus()
      throw new Refusal({ error: record.value?.pause_reason })
    }
    return write(pause, wanted ? '没能暂停发圈，请重试' : '没能继续发圈，请重试', 'pause')
  }

  async function disable() {
    // Taken before the dialog, so that the write goes to the character that the question names
    // even if the profile changes meanwhile.
    const [character, shown] = [id.value, name.value]
    const question = `确定关闭「${shown}」的朋友圈吗？\n关闭后不再发动态，也不再每天扣积分。`
    if (!(await askConfirm(question, { icon: '📸', title: '关闭朋友圈', danger: true }))) return
    // Compared with false, because a status that couldn't be read gives undefined and proves
    // nothing.
    const isOff = async () => (await agents.readStatus(character))?.enabled === false
    await write(
      () =>
        sentSurely(momentsClient.disable(character), isOff).then(() =>
          switched(`已关闭「${shown}」的朋友圈`),
        ),
      (failure) => showToast(refusalText(failure, '关闭失败'), 'error'),
      'disable',
    )
  }

  function openLife() {
    // The life page reads the character from tab storage. Without a record, the id has to do for
    // the name as well.
    tabStorage.setJson('life_agent', record.value ?? { id: id.value, agent_id: id.value, name: id.value })
    void router.push('/life')
  }

  function openChat() {
    // Characters with `is_wx` are handed over through tab storage, since the address of their chat
    // doesn't name them. The others are named in the address, encoded because an id may hold
    // reserved characters.
    if (!record.value?.is_wx) return void router.push(`/chat/${encodeURIComponent(id.value)}`)
    const { emoji, persona = '' } = record.value
    tabStorage.setJson('pc_agent', {
      name: name.value,
      id: id.value,
      emoji: emoji || '🤖',
      persona,
      identity: persona,
    })
    void router.push('/private-chat')
  }

  const openEditor = () =>
    void router.push(
      record.value?.is_agent
        ? { path: '/agent', query: { tab: 'create', edit: id.value, back: '/moments' } }
        : { path: '/edit', query: { slug: id.value, back: '/moments' } },
    )

  return {
    id,
    record,
    name,
    days,
    enableError,
    isManaging,
    isEnabling: computed(() => isBusyWith(`enable ${id.value}`)),
    open,
    refreshStatus,
    enable,
    togglePause,
    disable,
    openLife,
    openChat,
    openEditor,
  }
}
