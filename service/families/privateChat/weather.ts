/*
 * Stores the weather that a logged-in client reports for its account and turns it into a prompt
 * section for the writer. The section appears only while the stored date equals the service's
 * local day, so an old reading drops out without being deleted.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { userWeather } from '../../store/accounts/userWeather.ts'
import { localDay } from '../../store/localTime.ts'
import type { PromptSection } from '../../writer/scene.ts'

const Words = textUpTo(100)
/**
 * A missing reading becomes null too, so weatherSection tests for null alone and a temperature of
 * 0 is still told.
 */
const Reading = v.optional(v.nullable(v.number()), null)
const Weather = v.object({
  date: Words,
  city: Words,
  temp: Reading,
  condition: v.optional(Words, ''),
  humidity: Reading,
})

export function weather({ store }: Service) {
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.put('/', loggedIn, async (c) => {
    store.use(userWeather).save(c.get('account'), await checkedBody(c, Weather))
    return c.json({ success: true })
  })
  return routes
}

/** Only today's weather is worth telling. */
export function weatherSection(
  service: Service,
  { account }: { account: number },
): PromptSection | undefined {
  const known = service.store.use(userWeather).of(account)
  if (known?.date !== localDay(service.now())) return
  const { city, condition, temp, humidity } = known
  const parts = [
    city,
    condition,
    temp === null ? '' : `${temp}℃`,
    humidity === null ? '' : `湿度 ${humidity}%`,
  ]
  // Empty parts drop out: a city with temp 3, no condition and no humidity gives just the city and
  // 3℃.
  return { title: '对方那里今天的天气', text: parts.filter(Boolean).join('，') }
}
