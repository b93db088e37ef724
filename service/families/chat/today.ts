import type { Life } from '../../simulation/lifeState.ts'
import { localDay } from '../../store/localTime.ts'
import type { Today } from '../../writer/scene.ts'

/** What a character can tell of the day that it lives through. */
export function todayOf({ events, weather, log }: Life, now: number): Today {
  const day = localDay(now)
  const time = new Date(now).toTimeString().slice(0, 5)
  return {
    events: events.filter(({ date }) => date === day).map(({ description }) => description),
    weather: weather?.condition && `${weather.condition}。${weather.description}。`,
    doing: log.today.findLast((entry) => entry.time <= time)?.content,
  }
}
