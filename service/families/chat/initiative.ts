import { ModelFailure } from '../../engines/engines.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { messages } from '../../store/messages.ts'
import { type StoredSkill, skills } from '../../store/skills.ts'
import { stampOf } from '../../store/stamps.ts'
import { turns } from '../../store/turns.ts'
import { bubblesOf } from '../../writer/bubbles.ts'
import type { Scene } from '../../writer/scene.ts'
import { replyWriter } from '../../writer/writer.ts'
import { conversations } from './conversations.ts'

const minute = 60_000
const hour = 60 * minute

/** A character waits at least this long before it adds something unasked, and after a while leaves it to a greeting. */
const followUpAfter = 12 * minute
const followUpSpread = 40 * minute
const quietTime = 6 * hour

export interface FollowUp {
  fired: boolean
  ts?: string
  text?: string
}

/** What characters say of their own accord. */
export function initiative(service: Service) {
  const { store, now } = service
  const history = store.use(messages)
  const records = store.use(skills)
  const sent = store.use(turns)
  const writer = replyWriter(service)
  const conversation = conversations(service)

  async function say(skill: StoredSkill, write: (account: number, scene: Scene) => Promise<string>) {
    const before = history.latest(skill.id, 1)[0]?.at
    const scene = conversation.sceneOf(skill, conversation.linesOf(skill))
    const text = await write(skill.account_id, scene).catch((failure) => {
      // Nobody waits for it: a model that fails stays silent
      if (failure instanceof ModelFailure) return ''
      throw failure
    })
    // Whoever spoke meanwhile has made it pointless
    if (!records.byId(skill.id) || history.latest(skill.id, 1)[0]?.at !== before) return
    const bubbles = bubblesOf(text, writer.isUnsplit(skill.account_id, skill.slug))
    if (bubbles.length === 0) return
    return store.transaction(() => {
      const stamps = bubbles.map((bubble) => history.add(skill.id, 'assistant', bubble, {}, now()))
      return { text: bubbles.join('\n'), ts: stampOf(stamps.at(-1) ?? 0) }
    })
  }

  return {
    /** A greeting after a quiet time; undefined when there was none. */
    async greet(skill: StoredSkill) {
      const last = history.latest(skill.id, 1)[0]
      if (last && now() - last.at / 1000 < quietTime) return
      return say(skill, writer.greeting)
    },

    /** Once after each exchange that ended a while ago, by day. */
    async followUp(skill: StoredSkill): Promise<FollowUp> {
      const asked = history.lastOf(skill.id, 'user')
      const since = asked ? history.after(skill.id, asked.at, 50) : []
      const last = since.at(-1)
      const time = new Date(now()).getHours()
      if (!last || time < 8 || time >= 23 || sent.open(skill.id).length) return { fired: false }
      const quiet = now() - last.at / 1000
      const wait = followUpAfter + seededRandom(`${skill.id}/${last.at}`)() * followUpSpread
      const hasAdded = since.some(({ at }, place) => at - (since[place - 1]?.at ?? at) > followUpAfter * 1000)
      if (quiet < wait || quiet > quietTime || hasAdded) return { fired: false }
      const said = await say(skill, writer.followUp)
      return said ? { fired: true, ...said } : { fired: false }
    },
  }
}
