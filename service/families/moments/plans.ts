import { dailyFee } from '../../money/dailyFee.ts'
import { seededRandom } from '../../random.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { momentTasks } from '../../store/life/momentTasks.ts'
import { localDay } from '../../store/localTime.ts'
import { HOUR_MS } from '../../time.ts'
import { atTime } from '../proactive/times.ts'

const MOST_POSTS = 6
const WAKING = '08:00'

/** One to six times in what is left of the waking day; more for a talkative character. */
function postTimes(now: number, talkativeness: number, random: () => number) {
  const from = Math.max(now, atTime(now, WAKING))
  const span = Math.max(0, atTime(now, '23:00') - from)
  const wanted = 1 + Math.floor(random() * (1 + talkativeness * (MOST_POSTS - 1)))
  const count = Math.max(1, Math.min(wanted, Math.ceil(span / (2 * HOUR_MS))))
  return Array.from({ length: count }, (_, place) => from + ((place + random()) * span) / count)
}

/** Whose moments run, what that costs, and when they post today. */
export function momentPlans(service: Service) {
  const { store, now } = service
  const switches = store.use(momentSwitches)
  const tasks = store.use(momentTasks)
  const records = store.use(characters)
  const payFee = dailyFee(service, 'moments')

  function isOn({ id }: StoredCharacter) {
    const { is_enabled, is_free } = switches.of(id)
    return Boolean(is_enabled || is_free)
  }
  const isRunning = (character: StoredCharacter) => isOn(character) && !switches.of(character.id).paused_by
  /** A planned post belongs to a paid day, so a later lack of credits doesn't hold it back. */
  const mayPost = (character: StoredCharacter) =>
    isOn(character) && switches.of(character.id).paused_by !== 'user'

  /** Charges once a day. Too few credits pause the moments, and the first try after a top-up resumes them. */
  function payToday({ id, account, name }: StoredCharacter) {
    const { paid_day, is_free, paused_by } = switches.of(id)
    const isPaid = payFee({ account, name, paidDay: paid_day, isFree: is_free === 1 }, (day) =>
      switches.change(id, { paid_day: day }),
    )
    const pausedBy = isPaid ? '' : 'credits'
    if (pausedBy !== paused_by) switches.change(id, { paused_by: pausedBy })
    return isPaid
  }

  /** `since`: from when on the character may have posted. A day that is under way already begins with such a post. */
  function planToday({ id, talkativeness }: StoredCharacter, since: number) {
    const today = localDay(now())
    if (switches.of(id).planned_day === today) return
    const random = seededRandom(`moments/${id}/${today}`)
    const times = postTimes(now(), talkativeness, random)
    if (since <= now()) times[0] = since + random() * (now() - since)
    for (const time of times) tasks.add(id, 'post', time)
    if (random() < 0.6) tasks.add(id, 'visit', (times.at(-1) ?? now()) + random() * HOUR_MS)
    switches.change(id, { planned_day: today })
  }

  const beginDay = (character: StoredCharacter) =>
    store.transaction(() => {
      const since = isRunning(character) ? atTime(now(), WAKING) : now()
      if (payToday(character)) planToday(character, since)
    })

  const disable = ({ id }: StoredCharacter) =>
    switches.change(id, { is_enabled: 0, is_free: 0, paused_by: '' })

  return {
    isOn,
    isRunning,
    mayPost,
    disable,
    /** Days on which the service didn't run bring no posts, and aren't charged. */
    beginDays() {
      scheduler(service).forEach('moments days', switches.unprepared(localDay(now())), (id) => {
        const character = records.byId(id)
        if (character) beginDay(character)
      })
    },
    /** The day of switching on is free. */
    enable(character: StoredCharacter) {
      if (isOn(character)) return
      switches.change(character.id, { is_enabled: 1, paused_by: '', paid_day: localDay(now()) })
      planToday(character, now())
    },
    /**
     * Without `paused` the other state than the present one. Answers whether they are paused now: resuming needs today's
     * credits.
     */
    pause(character: StoredCharacter, paused = isRunning(character)) {
      if (paused) switches.change(character.id, { paused_by: 'user' })
      else if (!isRunning(character)) beginDay(character)
      return !isRunning(character)
    },
    /** The keys of the characters that are being charged, or will be again after a top-up. */
    running: (account: number) =>
      records
        .list(account)
        .filter(({ id }) => {
          const { is_enabled, is_free, paused_by } = switches.of(id)
          return is_enabled && !is_free && paused_by !== 'user'
        })
        .map(({ key }) => key),
    stop: (account: number, key: string) => {
      const character = records.findCharacter(account, key)
      if (character) disable(character)
    },
  }
}
