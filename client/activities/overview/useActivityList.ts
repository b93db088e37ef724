/*
 * Loads the activities, groups them, and works out the badge and whether some are new to this
 * device. What counts as seen is a list of ids in the device's storage: `loadActivities` compares
 * against it, and `markSeen` overwrites it with the ids of the last load that found something.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import { listOf } from '../../../contract/fields.ts'
import { type ActivityItem, activityOf } from '../../../contract/play/activities.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { cloud, readSuccess } from '../requests.ts'
import type { CentreTab } from '../tabs.ts'
import { groupActivities, withoutRepeats } from './activityGroups.ts'

const SEEN_KEY = 'rerev_seen_activities'

async function readList(query: string) {
  const reply = await readSuccess(cloud(`/api/activities${query}`), '获取活动列表失败:')
  return listOf(reply?.items, activityOf)
}

/** Undefined when the stored marks can't be read. */
function seenMarks() {
  // Nothing stored counts as an empty list, so all activities are unseen; a stored value that is
  // no array gives undefined, and `hasUnseen` then stays as it was.
  const marks = deviceStorage.text(SEEN_KEY) ? deviceStorage.json(SEEN_KEY) : []
  return Array.isArray(marks) ? marks.map(String) : undefined
}

export function useActivityList(tab: Ref<CentreTab>) {
  const items = shallowRef<ActivityItem[]>([])
  const groups = computed(() => groupActivities(items.value))
  const isLoading = ref(true)
  /** What the activity tab or the lottery tab lists, whichever was shown when the last load ended. */
  const tabList = shallowRef<ActivityItem[]>([])
  const badgeCount = ref(0)
  const hasUnseen = ref(false)
  let lastIds: string[] = []

  async function loadActivities() {
    isLoading.value = true
    const published = await readList('?filter=published')
    // The published ones go first, so theirs is the copy that `withoutRepeats` keeps.
    items.value = withoutRepeats([...published, ...(await readList(''))])
    isLoading.value = false
    // Without items the tab list, the badge, the ids and the unseen mark stay as they were.
    if (items.value.length === 0) return

    if (tab.value === 'activity') {
      tabList.value = groups.value.events
      // The badge counts events without games, and is renewed only while the activity tab is
      // selected.
      badgeCount.value = tabList.value.length
    }
    if (tab.value === 'lottery') tabList.value = groups.value.games
    lastIds = items.value.map(({ id }) => id)
    const seen = seenMarks()
    if (seen) hasUnseen.value = lastIds.some((id) => !seen.includes(id))
  }

  function markSeen() {
    hasUnseen.value = false
    deviceStorage.setJson(SEEN_KEY, lastIds)
  }

  return { groups, isLoading, tabList, badgeCount, hasUnseen, loadActivities, markSeen }
}
