/*
 * Builds the state of the group chats for the agents page and provides it to the components below.
 * Setup reopens the last group first; once mounted, a link in the address may override that
 * choice, and from then on a watcher corrects the address when another group is opened. Returning
 * to the tab resumes the last group again. Joining and leaving also happen here, because other
 * tabs can change the members of the open group.
 */
import { type InjectionKey, inject, onMounted, provide, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { textOf } from '../../../contract/fields.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import type { AgentPageState } from '../agentPage.ts'
import { showPageNotice } from '../pageNotice.ts'
import { type GroupChat, newMessage } from './groupRecord.ts'
import { createGroupState } from './groupState.ts'
import { findGroup, lastGroupId, loadGroups, tellSaved } from './groupStore.ts'
import { storedAgent } from './members.ts'
import { useSending } from './reply/useSending.ts'

/** What the other tabs need of the open group chat. */
export interface OpenGroup {
  isMember: (agentId: string) => boolean
  /** Joins or leaves the open group chat. */
  toggleMember: (agentId: string) => void
}

function createGroupPage(page: AgentPageState) {
  const route = useRoute()
  const router = useRouter()
  const state = createGroupState()
  const sending = useSending(state)
  const { currentGroup, isListShown, nameSheet } = state

  function resumeLastGroup() {
    loadGroups()
    // If the last group no longer exists, the one that is open stays open. The groups are loaded
    // first so that the lookup can find them.
    state.currentId.value = findGroup(lastGroupId())?.id ?? state.currentId.value
    state.isStripShown.value = true
    state.scrollToNewestMessage()
  }

  function applyGroupDeepLinks() {
    const { group, editGroup, newGroup } = route.query
    if (!group && !editGroup && newGroup !== '1') return
    page.tab.value = 'groupchat'
    isListShown.value = true
    // `group` wins when the address holds both. An unknown `group` is reported, while an unknown
    // `editGroup` just leaves the name sheet closed.
    const named = findGroup(textOf(group || editGroup))
    if (group) {
      if (named) state.openGroup(named.id)
      else showPageNotice('找不到该群聊')
    } else if (editGroup) nameSheet.value = named && { id: named.id, name: named.name }
    else nameSheet.value = { name: '' }
  }

  const isMember = (agentId: string) => currentGroup.value?.memberIds.includes(agentId) ?? false

  function join(group: GroupChat, agentId: string) {
    const name = storedAgent(agentId)?.name ?? ''
    // A new list instead of a push, since the group is only shallowly reactive. It is set before
    // the reply is requested, so the newcomer already counts as a member then.
    group.memberIds = [...group.memberIds, agentId]
    showPageNotice(`✨ ${name} 已加入群聊`)
    const notice = newMessage({ type: 'system', text: `新成员 ${name} 加入了群聊，大家欢迎`, agentId, name })
    sending.streamGroupReply(group, sending.addMessage(group, notice))
  }

  function toggleMember(agentId: string) {
    const group = currentGroup.value
    if (!group) return showPageNotice('请先选择一个群聊')
    if (!isMember(agentId)) return join(group, agentId)
    group.memberIds = group.memberIds.filter((id) => id !== agentId)
    // A mention of somebody who has left must not go out with the next message.
    if (state.mention.value === agentId) state.mention.value = undefined
    tellSaved(`${storedAgent(agentId)?.name ?? ''} 已移出群聊`)
  }

  function inviteMember(agentId: string) {
    // Toggling a present member would remove them, so an invitation stops here.
    if (isMember(agentId)) showPageNotice('已在群聊中')
    else toggleMember(agentId)
  }

  resumeLastGroup()
  void refreshCredits()
  onMounted(applyGroupDeepLinks)
  // Keeps the address in step, so that a reload or a step back shows the open group instead of following the old link
  watch(state.currentId, (group) => {
    // With `?group=a` in the address, opening b replaces it by `?group=b`, and `newGroup` or
    // `editGroup` is dropped in the same way. An address that names no group is left as it is.
    // Other query fields are kept.
    const { newGroup, editGroup, ...query } = route.query
    const isLinkStale = newGroup || editGroup || (query.group && query.group !== group)
    if (isLinkStale && group) void router.replace({ query: { ...query, group } })
  })
  page.onSwitchTab((tab) => {
    // Runs for every switch, so a panel never stays open behind another tab.
    state.panel.value = undefined
    if (tab !== 'groupchat') return
    resumeLastGroup()
    isListShown.value = true
  })

  return { ...state, ...sending, isMember, toggleMember, inviteMember }
}

export type GroupPage = ReturnType<typeof createGroupPage>

const key: InjectionKey<GroupPage> = Symbol('group page')

/** Sets up the group state that lives as long as the agents page, whichever tab is shown. */
export function provideGroupPage(page: AgentPageState): OpenGroup & Pick<GroupPage, 'safety'> {
  const groupPage = createGroupPage(page)
  provide(key, groupPage)
  return groupPage
}

export const useGroupPage = () => inject(key) as GroupPage
