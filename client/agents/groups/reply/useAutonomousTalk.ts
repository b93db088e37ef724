/*
 * Asks the service on an interval whether a member of the open group has something to say, and
 * adds the answer to the group as bubbles. Arming picks the interval once; each tick then checks
 * whether asking makes sense, opens a run, sends the request and passes the answer to the store
 * and the view. `lastActivity` links these steps: stopping, arming and a new answer reset it, and
 * it goes along with the next request.
 */
import { onScopeDispose } from 'vue'
import { idOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { groupClient } from '../groupClient.ts'
import { newMessage } from '../groupRecord.ts'
import type { GroupState } from '../groupState.ts'
import { appendMessages, findGroup, loadGroups } from '../groupStore.ts'
import { storedMembers } from '../members.ts'
import { splitReplyIntoBubbles } from './replyText.ts'
import { proactiveRequestOf } from './requests.ts'

const LIVELY_MS = 60_000
const LIVELY_PERIOD_MS = 15_000
const QUIET_PERIOD_MS = 30_000

/** The page's one timer that asks whether a member of the open group wants to speak up. */
export function useAutonomousTalk({ currentGroup, replyBusy, beginRun, groupNoSplit, showRows }: GroupState) {
  let timer: ReturnType<typeof setInterval> | undefined
  let lastActivity = Date.now()
  let isClosed = false

  function addAnswer(groupId: string, { triggered, content, agentId, agentName }: Record<string, unknown>) {
    // The group is looked up by id after the request, and an answer for one that is gone is
    // dropped.
    loadGroups()
    const group = findGroup(groupId)
    if (!group || triggered !== true || !textOf(content)) return
    lastActivity = Date.now()
    // Bubbles get times one millisecond apart: three made at 1000 carry 1000, 1001 and 1002, which
    // keeps their order.
    const bubbles = splitReplyIntoBubbles(textOf(content), groupNoSplit(groupId)).map((text, place) =>
      newMessage({
        type: 'agent',
        agentId: idOf(agentId),
        name: textOf(agentName),
        text,
        timestamp: lastActivity + place,
        _mentionOnly: false,
      }),
    )
    appendMessages(group, ...bubbles)
    // What nobody sees isn't read aloud either, which would cost credits
    showRows(groupId, document.hidden ? [] : bubbles)
  }

  async function autonomousTick() {
    const group = currentGroup.value
    if (document.hidden || !group?.proactiveEnabled || replyBusy.value || storedMembers(group).length === 0)
      return
    const run = beginRun(group)
    try {
      const response = await groupClient.proactive(proactiveRequestOf(group, lastActivity))
      if (response.status === 200) addAnswer(group.id, recordOf(await response.json()))
    } catch {
      // Nobody waits for this answer, and the next tick asks again
    }
    // Reached after a failure too, since the catch swallows it; otherwise the run would stay open.
    run.end()
  }

  function stopAutonomousTimer() {
    clearInterval(timer)
    lastActivity = Date.now()
  }

  function armAutonomousTimer() {
    stopAutonomousTimer()
    const group = currentGroup.value
    if (isClosed || !group?.proactiveEnabled) return
    // A message 59 seconds old among the last three gives the 15-second period, one of exactly 60
    // seconds the 30-second one.
    const isLively = group.messages.slice(-3).some(({ timestamp }) => Date.now() - timestamp < LIVELY_MS)
    timer = setInterval(autonomousTick, isLively ? LIVELY_PERIOD_MS : QUIET_PERIOD_MS)
  }

  onScopeDispose(() => {
    // A reply that ends after the scope is gone still calls for arming, and this flag keeps it
    // from starting a timer that nobody would clear.
    isClosed = true
    clearInterval(timer)
  })
  return { armAutonomousTimer, stopAutonomousTimer }
}
