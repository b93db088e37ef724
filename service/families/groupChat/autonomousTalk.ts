/*
 * Decides whether a quiet group gets an unprompted line, and writes it if so. A request first has
 * to pass the pause, chance, daily limit, ban and distress checks; then the room is opened, a
 * speaker is picked and the line is counted before the model is asked. An attempt that yields no
 * text comes back as `triggered: false`, not as an error.
 */
import { ignoreModelFailure } from '../../engines/engines.ts'
import { rateLimit } from '../../guards/limits.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { DAY_MS } from '../../time.ts'
import { spoken } from '../../writer/bubbles.ts'
import { interventionFor } from '../../writer/safety.ts'
import { ownLines } from '../../writer/signature.ts'
import { replyWriter } from '../../writer/writer.ts'
import { chatBans } from '../safety/chatBans.ts'
import type { ProactiveRequest } from './requests.ts'
import { openRoom, unasked } from './room.ts'
import { byEagerness } from './speakers.ts'

/** These lines are unprompted and therefore free, so their number is limited. */
const MOST_A_DAY = 200
const SHORTEST_PAUSE_MS = 10_000

/** A quiet group asks whether a member wants to say something. */
export function autonomousTalk(service: Service) {
  const { now } = service
  const writer = replyWriter(service)
  const lines = rateLimit(service, MOST_A_DAY, DAY_MS)

  return async (account: number, request: ProactiveRequest, signal: AbortSignal) => {
    const { groupId, agents, history, lastActivity } = request
    const random = seededRandom(`${groupId}/${now()}`)
    // The chance follows the first listed member's talkativeness alone: 0 gives 5 %, the default
    // 0.5 about 39 % (0.05 + 0.95 × 0.354), and 1 makes it certain.
    const wantsToSpeak =
      now() - lastActivity >= SHORTEST_PAUSE_MS &&
      random() < 0.05 + 0.95 * (agents[0]?.talkativeness ?? 0.5) ** 1.5 &&
      !lines.isReached(String(account)) &&
      !chatBans(service).banFor(account, '') &&
      !history.some(({ type, text }) => type === 'user' && interventionFor(text))
    if (!wantsToSpeak) return { triggered: false }

    const room = openRoom(service, account, agents, history)
    const ordered = byEagerness(room.members, random)
    // A sole member may follow itself, since the first in order is the fallback.
    const speaker = ordered.find(({ key }) => key !== history.at(-1)?.agentId) ?? ordered[0]
    if (!speaker) return { triggered: false }
    // Counted before writing, so a failed or empty line also uses up one of the day's.
    lines.count(String(account))
    const options = { ...unasked, purpose: 'group-proactive', isUnasked: true, signal }
    const scene = room.sceneOf(speaker)
    const written = await writer.say(account, scene, options).catch(ignoreModelFailure)
    const content = ownLines(spoken(written ?? ''), scene)
    return { triggered: content !== '', content, agentId: speaker.key, agentName: speaker.name }
  }
}
