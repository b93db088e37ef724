import type { SentPrize } from '../../../contract/play/activities.ts'
import { Refusal } from '../../guards/refusal.ts'
import { cardBag } from '../../money/cardBag.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { type Activity, type ActivityOf, activities } from '../../store/activities/activities.ts'
import { activityDraws } from '../../store/activities/activityDraws.ts'
import { localDay } from '../../store/localTime.ts'

export interface ActivityEnv {
  Variables: { account: number }
}

export function timeStatusOf({ status, starts_at = -Infinity, ends_at = Infinity }: Activity, now: number) {
  if (status === 'ended' || now >= ends_at) return 'ended'
  return now < starts_at ? 'upcoming' : 'running'
}

/** The index of a prize, drawn by the listed odds. `chance` lies in [0, 1). */
export function drawIndex(prizes: SentPrize[], chance: number): number {
  const odds = prizes.map((prize) => (prize.is_button ? 0 : (prize.probability ?? 0)))
  let rest = chance * odds.reduce((sum, share) => sum + share, 0)
  for (const [index, share] of odds.entries()) {
    rest -= share
    if (rest < 0) return index
  }
  // Rounding may leave a remainder; if all odds are 0 there is nothing to draw
  const last = odds.findLastIndex((share) => share > 0)
  if (last < 0) throw new Refusal(409, '奖品还没有准备好')
  return last
}

/** What all kinds of activities share: finding one, and paying its prizes. */
export function activityBooks(service: Service) {
  const { store } = service
  const catalogue = store.use(activities)
  const pay = paidWork(service)

  /** Refuses drafts, and activities of another type than the one asked for. */
  function find<Type extends Activity['type']>(id: string, type?: Type) {
    const activity = catalogue.find(id)
    if (!activity || activity.status === 'draft' || (type && activity.type !== type))
      throw new Refusal(404, '活动不存在')
    return activity as ActivityOf<Type>
  }

  /** Like `find`, for taking part: also refuses before its start and after its end. */
  function running<Type extends Activity['type']>(id: string, type: Type) {
    const activity = find(id, type)
    const status = timeStatusOf(activity, service.now())
    if (status !== 'running') throw new Refusal(409, status === 'ended' ? '活动已结束' : '活动还未开始')
    return activity
  }

  /** Call it within a transaction. Records a draw, and pays credits and chat cards; other prizes are the record alone. */
  function award(account: number, activity: Activity, prize: SentPrize, isGuaranteed = false) {
    const { type, amount = 0, hours = 0 } = prize
    if (type === 'credit')
      pay.give(account, amount, { category: 'game', note: `${activity.title}：${prize.name}` })
    const won = { source: 'admin', occasion: `${activity.id} ${prize.name} ${localDay(service.now())}` }
    if (type === 'chatcard') cardBag(service).grant(account, { days: amount, ...won })
    if (type === 'chatcard_h') cardBag(service).grant(account, { hours, ...won })
    store.use(activityDraws).add(account, activity.id, prize, isGuaranteed, service.now())
    catalogue.join(account, activity.id)
  }

  return { find, running, award, join: catalogue.join, today: () => localDay(service.now()) }
}
