import { ref, shallowRef } from 'vue'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { cachedFriends, lastMessageTime, loadFriends } from './friendList.ts'
import { listedAgents, loadAgents } from './listedAgents.ts'
import { readGroups } from './records.ts'
import { agentEntry, byTime, friendEntry, groupEntry, type RoleEntry } from './roleEntry.ts'
import { formatListTime } from './times.ts'

/** If the service takes longer than this, the cached list is shown until it answers. */
const SLOW_MS = 1000

/** Everybody the user can talk with, the latest conversation first. */
export function useRecentList() {
  const recentList = shallowRef<RoleEntry[]>([])
  /** False until the first list is there or has failed, so that nobody is told "no characters yet" too early. */
  const isReady = ref(false)
  let isLoading = false

  function show(friendEntries: RoleEntry[]) {
    const agents = agentStore.getAgents()
    const others = [
      ...listedAgents(agents).map((agent) => agentEntry(agent)),
      ...readGroups().map((group) => groupEntry(group, agents)),
    ]
    recentList.value = [...friendEntries, ...others].sort(byTime)
    isReady.value = true
  }

  const showKept = () => {
    if (!isReady.value) show(cachedFriends().map(friendEntry))
  }

  async function loadRecentList() {
    if (isLoading) return
    isLoading = true
    const slow = setTimeout(() => cachedFriends().length > 0 && showKept(), SLOW_MS)
    try {
      const friends = await loadFriends()
      if (!friends) throw new Error('No list of characters')
      if (!agentStore.loaded) await loadAgents(true)
      show(await refineSkillTimes(friends.map(friendEntry)))
    } catch (failure) {
      console.error('首页第一屏数据加载失败', failure)
      showKept()
    } finally {
      clearTimeout(slow)
      isLoading = false
    }
  }

  return { recentList, isReady, loadRecentList }
}

const refineSkillTimes = (entries: RoleEntry[]) => Promise.all(entries.map(withLastMessageTime))

/** The list of characters says when one last changed; the conversation says when somebody last spoke. */
async function withLastMessageTime(entry: RoleEntry): Promise<RoleEntry> {
  const hasSpoken = 'last_msg' in entry.raw && entry.raw.last_msg !== ''
  const at = hasSpoken ? await lastMessageTime(entry.id) : 0
  return at ? { ...entry, sortTime: at, timeText: formatListTime(at) } : entry
}
