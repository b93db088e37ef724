/*
 * Offers a route that writes a greeting for a character from its name, intro and setting. A
 * request first passes an hourly limit for the account, then goes to the model, and the line is
 * cleaned and cut before it is returned. A reached limit and a failed model both give an empty
 * greeting instead of an error, so a client must be ready for one.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { engines, ignoreModelFailure } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { rateLimit } from '../../guards/limits.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { pick, seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { HOUR_MS } from '../../time.ts'
import { unsigned } from '../../writer/signature.ts'
import { LONGEST_GREETING } from './publishing.ts'

/** Opening lines are free, so their number is limited. */
const LINES_AN_HOUR = 60

const Text = v.optional(v.string(), '')
const Described = v.object({ name: textUpTo(200), intro: Text, setting: Text })

const brief =
  '下面是一个虚构角色。以这个角色的口吻，对第一次见面的人说一句开场白，40 字以内。只输出这句话，不加引号和动作。'
const plainLines = [
  '你来啦。我是{name}，坐下聊一会儿？',
  '初次见面，叫我{name}就好。今天过得怎么样？',
  '我是{name}。正好有空，想听你说点什么。',
]

/** A first line for a character that has none; empty when none can be made. */
export function openingLine(service: Service) {
  const models = engines(service)
  // Counted per account, under its number as text.
  const asked = rateLimit(service, LINES_AN_HOUR, HOUR_MS)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.post('/greeting', loggedIn, async (c) => {
    const { name, intro, setting } = await checkedBody(c, Described)
    const account = c.get('account')
    if (asked.isReached(String(account))) return c.json({ greeting: '' })
    // Counted before the model is asked, so a request that fails uses up one of the hour's lines
    // too.
    asked.count(String(account))
    // A long intro or setting is cut for the prompt, not refused.
    const line = await models
      .text({
        account,
        purpose: 'plaza-greeting',
        messages: [
          { role: 'system', content: brief },
          {
            role: 'user',
            content: `名字：${name}\n简介：${intro.slice(0, 500)}\n设定：${setting.slice(0, 2000)}`,
          },
        ],
        // The name is inserted through a function because a plain replacement text would give "$&"
        // and similar signs in a name a special meaning. The name is also the seed of the choice.
        fallback: () => pick(plainLines, seededRandom(name)).replace('{name}', () => name),
      })
      .catch(ignoreModelFailure)
    // After a model failure there may be no line, which becomes an empty text. The cut comes last,
    // so it applies to the line without its signature.
    return c.json({ greeting: unsigned(line ?? '', name).slice(0, LONGEST_GREETING) })
  })
  return routes
}
