/*
 * Holds the state and actions of a character's detail page. Three loads start at once and don't
 * wait for each other: the card with its relationship, the settings, and the block. Each keeps
 * what is shown when its request fails. The actions ask first where something would be lost,
 * change the local stores only after the service has agreed, and then report by a toast.
 */
import { computed, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { proactiveStatusOf } from '../../../contract/chat/proactive.ts'
import { listOf, numberOf, recordOf } from '../../../contract/fields.ts'
import { hasFailedLoads, NOT_LOADED } from '../../kit/failedLoads.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { askConfirm, askText, showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { exportChat } from '../../shell/requests/exportChat.ts'
import { isRefusal, Refusal } from '../../shell/requests/replies.ts'
import { at, checked, json, raw } from '../../shell/requests/requestTable.ts'
import { readSettings } from '../../shell/settings.ts'
import { noSplitSwitch } from '../../shell/settingsSwitch.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { isBlocked as readBlocked, setBlocked } from '../../shell/stores/blockedCharacters.ts'
import { forgetChat } from '../../shell/stores/forgetChat.ts'
import { deleteSkill } from '../deleteSkill.ts'
import { remarkOf, setRemark } from '../shared/remarks.ts'
import { type CharacterCard, relationshipLabel, withRecord } from './characterCard.ts'

/**
 * The block's reply is checked and rejects on a refusal, which toggleBlock relies on; clear hands
 * out the bare response, so clearChat judges it itself.
 */
const detailClient = {
  relationship: json((slug: string) => ['GET', at`/api/chat/${slug}/relationship`]),
  block: checked(recordOf, (slug: string, blocked: boolean) => [
    'sets',
    'POST',
    at`/api/proactive/block/${slug}`,
    { blocked },
  ]),
  clear: raw((slug: string) => ['sets', 'POST', at`/api/chat/${slug}/clear`]),
}

/** This page doesn't report failed requests: it keeps what it shows. */
const nothing = () => undefined

export function useCharacterDetail(slug: string) {
  const router = useRouter()
  const isOfficial = isHiddenAgent(slug)
  const isShown = useLatest().begin()
  // The slug stands in for the name until a record brings one.
  const card = shallowRef<CharacterCard>({
    name: slug,
    avatar: '',
    selfDescription: '',
    createdAt: undefined,
  })
  // A copy of the stored remark: editRemark has to set both, or the title would keep the old one.
  const remark = ref(remarkOf(slug))
  const displayName = computed(() => remark.value || card.value.name)
  const relationship = ref(relationshipLabel(0))
  // Undefined until the settings have been read.
  const isNoSplit = ref<boolean>()
  const toggleNoSplit = noSplitSwitch(isNoSplit, 'chat_nosplit_agents', () => slug)
  const background = ref('')
  const isBlocked = ref(readBlocked(slug))
  // Set by the first tap on the block, after which a late status may no longer change it.
  let isBlockTouched = false

  async function loadCharacter() {
    const reply = await apiClient.listSkills().catch(nothing)
    const listed = listOf(Array.isArray(reply) ? reply : recordOf(reply).data, recordOf)
    // For an official character the list is passed over, so its card is filled from the meta
    // alone.
    const entry = listed.find((skill) => String(skill.slug) === slug && !isOfficial)
    card.value = withRecord(card.value, entry)
    const meta = await apiClient.getMeta(slug).catch(nothing)
    // Comes after the list, so the name and avatar of the meta win, while a self-description from
    // the list stays.
    card.value = withRecord(card.value, meta)
    const { success, affinity, value } = recordOf(await detailClient.relationship(slug).catch(nothing))
    const closeness = affinity ?? value
    // Without a value, a failed load shows as not loaded instead of as 0, which would read 刚认识. A
    // reply with success false leaves the label alone.
    if (closeness === undefined && hasFailedLoads.value) relationship.value = NOT_LOADED
    else if (success !== false) relationship.value = relationshipLabel(numberOf(closeness, 0))
  }

  async function loadBackground() {
    const settings = await readSettings().catch(nothing)
    if (settings) background.value = settings.chat_background_per_role?.[slug] ?? ''
    // Handed on so that loadNoSplit needs no second read.
    return settings
  }

  async function loadNoSplit() {
    const settings = await loadBackground()
    if (!settings) return
    isNoSplit.value = settings.chat_nosplit_agents?.[slug] === true
    // The official character's replies are always split
    if (isOfficial && isNoSplit.value) await toggleNoSplit()
  }

  async function editRemark() {
    const answer = await askText(`给「${displayName.value}」设一个备注吧，聊天页标题也会跟着显示。`, {
      title: '修改备注',
      default: remark.value,
      placeholder: card.value.name || '输入备注',
      hint: '留空则恢复为角色名',
    })
    // Null is a cancelled dialog, whereas an empty text removes the remark.
    if (answer === null) return
    const changed = answer.trim()
    if (!setRemark(slug, changed)) return
    remark.value = changed
    showToast(remark.value ? '备注已更新' : '已恢复角色名', 'success')
  }

  /** Another device may have blocked it, or lifted the block. */
  async function loadBlock() {
    const { agents } = proactiveStatusOf(await apiClient.proactiveStatus().catch(nothing))
    const known = agents.find((agent) => agent.slug === slug)
    // A status without this character or without a block field says nothing, so the local value
    // stays.
    if (known?.blocked === undefined || isBlockTouched) return
    isBlocked.value = known.blocked
    // Stored too, so the next opening starts with the service's answer.
    setBlocked(slug, known.blocked)
  }

  async function clearChat() {
    const question = `确定要清空与「${displayName.value}」的聊天记录吗？\n\n清空后不可恢复。`
    if (!(await askConfirm(question, { icon: '🗑️', title: '清空聊天记录', danger: true }))) return
    const response = await detailClient.clear(slug).catch(nothing)
    // A refusal can come with an ok status, so the body is looked at as well.
    const isCleared = response?.ok && !isRefusal(await response.json().catch(nothing))
    if (!isCleared) return showToast('清空失败，请重试', 'error')
    // Only now, as a failed clearing must leave the local traces of the chat in place.
    forgetChat(slug)
    showToast('已清空聊天记录', 'success')
  }

  async function toggleBlock() {
    const question = `拉黑后「${displayName.value}」不能再主动给你发消息，你仍可以找她。`
    // Only blocking asks; lifting a block goes ahead at once.
    if (!isBlocked.value && !(await askConfirm(question, { icon: '🚫', title: '拉黑' }))) return
    const blocked = !isBlocked.value
    // Set before the request, or a status that arrives during it could undo the tap.
    isBlockTouched = true
    // The service sends the planned messages, so the block holds only once it knows, unless it keeps no blocks at all
    const isUnknown = (failure: unknown) => failure instanceof Refusal && failure.status === 404
    // The catch turns a 404 into true, which counts as done, and every other failure into false.
    // So the block is then kept locally for a service without blocks.
    if (!(await detailClient.block(slug, blocked).catch(isUnknown)))
      return showToast('操作失败，请重试', 'error')
    isBlocked.value = blocked
    setBlocked(slug, isBlocked.value)
    showToast(isBlocked.value ? '已拉黑' : '已取消拉黑', 'success')
  }

  /** One step back, unless that is the chat of the character that is gone. */
  function leaveDeleted() {
    // The router keeps the address of the previous entry here; it is no string when there is none.
    const { back } = router.options.history.state
    const before = typeof back === 'string' ? router.resolve(back) : undefined
    // After deleting lin, a way back to /chat/lin would open a chat that is gone, so home replaces
    // this page. From the home page or a list, one step back is right.
    if (!before || (before.path.startsWith('/chat/') && before.params.slug === slug)) void router.replace('/')
    else router.back()
  }

  async function remove() {
    // Read once, so the question and the final toast use the same name even if the card changes in
    // between.
    const name = displayName.value
    const question = `删除后关系将重置，不可恢复。确定要删除「${name}」吗？\n\n她的聊天记录、记忆和朋友圈将一并删除。`
    if (!(await askConfirm(question, { icon: '💔', title: '删除好友', danger: true }))) return
    const deleted = await deleteSkill(slug).catch(nothing)
    // A rejection has become undefined here and gets the general text; a refusal brings its own.
    if (!deleted?.done) return showToast(deleted?.text ?? '删除失败，请稍后重试', 'error')
    showToast(`已删除「${name}」`, 'success')
    // Without this check, a deletion that ends late could move the user off another page.
    if (isShown()) leaveDeleted()
  }

  // None of these is awaited: the page shows its defaults and the local block first and fills in
  // as answers arrive.
  void loadCharacter()
  void loadNoSplit()
  void loadBlock()

  return {
    card,
    displayName,
    relationship,
    isOfficial,
    isNoSplit,
    isBlocked,
    background,
    loadBackground,
    toggleNoSplit,
    editRemark,
    clearChat,
    exportChat: () => exportChat(slug),
    toggleBlock,
    remove,
  }
}
