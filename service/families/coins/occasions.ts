import type { Gift } from '../../../contract/money/coins.ts'
import { pick, seededRandom } from '../../random.ts'
import { festivalGifts, gifts, seasons } from '../../seeds/catalogue.ts'
import { festivalsOn } from '../../simulation/days.ts'
import { addDays } from '../../store/localTime.ts'

const WISHES = 3
/** A festival's gifts come into the shop so many days ahead. */
const DAYS_AHEAD = 3

/** The festival that is near on this day, else the season, with its gifts. */
export function occasionOn(day: string): { name: string; gifts: Gift[] } | undefined {
  for (let ahead = 0; ahead <= DAYS_AHEAD; ahead++) {
    for (const { name } of festivalsOn(addDays(day, ahead))) {
      const offered = festivalGifts[name]
      if (offered) return { name, gifts: offered }
    }
  }
  const monthsSinceMarch = (Number(day.slice(5, 7)) + 9) % 12
  return seasons[Math.floor(monthsSinceMarch / 3)]
}

/** Local midnight of the Monday of this week. */
export function weekStart(now: number): number {
  const date = new Date(now)
  date.setDate(date.getDate() - ((date.getDay() + 6) % 7))
  return date.setHours(0, 0, 0, 0)
}

/** The gift ids that a character wishes for; they stay the same for a week. */
export function wishesOf(character: number, week: number): string[] {
  const random = seededRandom(`wishes/${character}/${week}`)
  const wishes = new Set<string>()
  while (wishes.size < WISHES) wishes.add(pick(gifts, random).id)
  return [...wishes]
}
