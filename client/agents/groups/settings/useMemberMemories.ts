/*
 * Loads the memories of the open group's members and clears those of one member on request. The
 * watcher loads at once and again whenever the group changes; clearing asks first, then tells the
 * result and loads the list anew.
 */
import { watch } from 'vue'
import { useLoad } from '../../../kit/useLoad.ts'
import { askConfirm } from '../../../shell/notices/notices.ts'
import { showPageNotice } from '../../pageNotice.ts'
import { groupClient } from '../groupClient.ts'
import type { GroupPage } from '../groupPage.ts'
import type { GroupChat } from '../groupRecord.ts'
import { storedMembers } from '../members.ts'

const LONGEST_MEMORY = 80

interface MemberMemories {
  agentId: string
  name: string
  emoji: string
  memories: string[]
  /**
   * Tells a member whose request failed from one who remembers nothing, as both have an empty
   * list.
   */
  hasFailed: boolean
}

async function memoriesOf(group: GroupChat | undefined) {
  const entries: MemberMemories[] = []
  // Members are asked one after another, and a failure is kept in its own entry, so the others
  // still appear.
  for (const { id, name, emoji } of group ? storedMembers(group) : []) {
    const memories = await groupClient.memories(id).catch(() => undefined)
    entries.push({
      agentId: id,
      name,
      emoji: emoji || '🤖',
      memories: (memories ?? []).map((text) => text.slice(0, LONGEST_MEMORY)),
      hasFailed: !memories,
    })
  }
  return entries
}

export function useMemberMemories({ currentGroup }: GroupPage) {
  const { data: entries, isLoading, load } = useLoad(memoriesOf, [])
  watch(currentGroup, (group) => load(group), { immediate: true })

  async function clearMemories({ agentId, name }: MemberMemories) {
    const question = `确定清除「${name}」的全部记忆吗？清除后 AI 将忘记它记住的关于你的内容。`
    if (!(await askConfirm(question, { icon: '🧠', title: '清除记忆', danger: true }))) return
    try {
      await groupClient.clearMemories(agentId)
    } catch {
      return showPageNotice('清除失败')
    }
    showPageNotice('记忆已清除')
    // The group is read again here, because it may have changed while the question or the request
    // was open.
    await load(currentGroup.value)
  }

  return { entries, isLoading, clearMemories }
}
