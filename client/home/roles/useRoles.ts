/*
 * Keeps the sources of the role list in shallow refs and computes the rows from them. It starts
 * with the cached characters; `load` then fetches characters and agents side by side and reads the
 * groups again. The times of last messages follow on their own, one request per character, and
 * enter the rows in batches. `remove` deletes by kind and then refreshes what the rows are built
 * from.
 */
import { computed, onScopeDispose, ref, shallowRef, triggerRef } from 'vue'
import { removeGroup } from '../../agents/groups/groupStore.ts'
import { deleteSkill } from '../../characters/deleteSkill.ts'
import { agentStore, isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { favoritesStore } from '../../shell/stores/favourites.ts'
import { cachedFriends, lastMessageTime, loadFriends } from '../recent/friendList.ts'
import { loadAgents } from '../recent/listedAgents.ts'
import { readGroups } from '../recent/records.ts'
import type { RoleEntry } from '../recent/roleEntry.ts'
import { roleRows } from './roleRows.ts'

/** Responses within this time are applied together, since rebuilding the rows reads whole chats from storage. */
const TOGETHER_MS = 50

/**
 * `roleRows` looks stars up by the same "type:id" text, so both places must build it alike.
 */
const readStars = () => new Set(favoritesStore.list().map(({ type, id }) => `${type}:${id}`))

/** The rows of the role list and what can be done with them. `load` and `remove` answer whether all went well. */
export function useRoles() {
  const friends = shallowRef(cachedFriends().filter(({ slug }) => !isHiddenAgent(slug)))
  const times = shallowRef(new Map<string, number>())
  const groups = shallowRef(readGroups())
  const starred = shallowRef(readStars())
  // With cached characters there are rows to show at once, so loading is only reported without
  // them.
  const isLoading = ref(friends.value.length === 0)

  const rows = computed(() =>
    roleRows({
      friends: friends.value,
      times: times.value,
      agents: agentStore.agents,
      groups: groups.value,
      starred: starred.value,
    }),
  )

  async function loadSkills(): Promise<boolean> {
    try {
      const received = await loadFriends()
      // Without a list the present rows stay; an exception below empties them.
      if (!received) return false
      friends.value = received
      loadTimes()
      return true
    } catch (failure) {
      console.error('角色列表加载失败', failure)
      friends.value = []
      return false
    }
  }

  let drawing: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(drawing))

  /** Each time is requested once per visit, and a slow response doesn't hold up the others. */
  function loadTimes() {
    for (const { slug, last_msg } of friends.value) {
      if (last_msg && !times.value.has(slug)) void loadTime(slug)
    }
  }

  async function loadTime(slug: string) {
    const at = await lastMessageTime(slug)
    if (!at) return
    // Changing the map in place goes unnoticed by a shallow ref, so the rows wait for
    // `triggerRef`.
    times.value.set(slug, at)
    // A waiting redraw takes this time along. Answers at 0, 20 and 70 ms are drawn at 50, 50 and
    // 120 ms.
    if (drawing) return
    drawing = setTimeout(() => {
      drawing = undefined
      triggerRef(times)
    }, TOGETHER_MS)
  }

  async function loadOwnAgents(): Promise<boolean> {
    await loadAgents(true)
    return agentStore.loaded
  }

  async function load(): Promise<boolean> {
    const done = await Promise.all([loadSkills(), loadOwnAgents()])
    groups.value = readGroups()
    isLoading.value = false
    return done.every(Boolean)
  }

  async function removeFromService({ kind, id }: RoleEntry): Promise<boolean> {
    if (kind === 'friend') {
      const { done } = await deleteSkill(id)
      // The result of this reload is not passed on: the deletion counts as done even if the
      // refresh fails.
      if (done) await loadSkills()
      return done
    }
    if (kind === 'agent') {
      const { status } = await agentStore.deleteAgent(id)
      if (status !== 'ok') return false
      await loadOwnAgents()
      return true
    }
    return removeGroup(id)
  }

  async function remove(entry: RoleEntry): Promise<boolean> {
    try {
      if (!(await removeFromService(entry))) return false
      groups.value = readGroups()
      starred.value = readStars()
      return true
    } catch (failure) {
      console.error('删除角色失败', failure)
      return false
    }
  }

  return { rows, isLoading, load, remove }
}
