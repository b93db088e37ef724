/*
 * Sorts activities into open events, open games and ended ones. Open means published and not ended
 * by either status field, and drafts land in no group. The input's order is kept, so it also
 * decides which event becomes the hero.
 */
import type { ActivityItem } from '../../../contract/play/activities.ts'

const isGame = ({ type }: ActivityItem) => ['lottery', 'grid', 'claw'].includes(type)
const isEnded = ({ status, time_status }: ActivityItem) => status === 'ended' || time_status === 'ended'
const isUpcoming = ({ time_status }: ActivityItem) => time_status === 'upcoming'

/** Of several copies of an activity the first stays. */
export const withoutRepeats = (items: ActivityItem[]) =>
  items.filter((item, place) => items.findIndex(({ id }) => id === item.id) === place)

export function groupActivities(items: ActivityItem[]) {
  const open = items.filter((item) => item.status === 'published' && !isEnded(item))
  const events = open.filter((item) => !isGame(item))
  const ongoing = events.filter((item) => !isUpcoming(item))
  // The first ongoing event with a picture wins, else simply the first; with none ongoing it is
  // undefined and `rest` is empty.
  const hero = ongoing.find(({ list_bg, cover }) => list_bg || cover) ?? ongoing[0]
  return {
    /** Ongoing and upcoming ones together. */
    events,
    ongoing,
    hero,
    rest: ongoing.filter((item) => item !== hero),
    upcoming: events.filter(isUpcoming),
    games: open.filter(isGame),
    ended: items.filter((item) => item.status !== 'draft' && isEnded(item)),
  }
}
