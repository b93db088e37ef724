/*
 * Guards a set of debugging tools with a second login on top of the normal one. A right name and
 * password unlock the gate for the request's login, and `gate.developersOnly` then lets it through
 * to the top-up and the avatar report until it is locked again. Attempts run under a guess limit,
 * and credits are given through the same `paidWork` as elsewhere.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { isSameSecret } from '../digest.ts'
import { loggedIn } from '../guards/authentication.ts'
import { checkedBody } from '../guards/checkedBody.ts'
import { developerGate } from '../guards/developer.ts'
import { guessLimit } from '../guards/limits.ts'
import { isPassword } from '../guards/passwords.ts'
import { Refusal } from '../guards/refusal.ts'
import { textUpTo } from '../guards/schemas.ts'
import { paidWork } from '../money/paidWork.ts'
import { DEVELOPER_SECRET } from '../seeds/developer.ts'
import type { Service } from '../service.ts'
import { characters, type StoredCharacter } from '../store/characters/characters.ts'
import { files } from '../store/files.ts'
import { secrets } from '../store/secrets.ts'

const Text = textUpTo(200)
const Credentials = v.object({ account: Text, password: Text })
const Topup = v.object({ amount: v.pipe(v.number(), v.minValue(1), v.maxValue(1_000_000)) })

/** The developer console's gate and the tools behind it; mounted at /api. */
export function developer(service: Service) {
  const { store, settings } = service
  const gate = developerGate(service)
  const guesses = guessLimit(service)
  const pay = paidWork(service)
  const known = store.use(characters)
  const routes = new Hono<{ Variables: { account: number } }>()

  async function isDeveloper({ account, password }: v.InferOutput<typeof Credentials>) {
    // A password in the settings takes precedence, and the stored secret is then not consulted.
    // Without one, the entry is checked against the secret kept under `DEVELOPER_SECRET`.
    const isRight = settings.developer.password
      ? isSameSecret(password, settings.developer.password)
      : await isPassword(password, store.use(secrets).find(DEVELOPER_SECRET))
    // The name is compared after the password check has run, so a wrong name doesn't shorten the
    // answer and give itself away.
    return isSameSecret(account, settings.developer.account) && isRight
  }

  routes.post('/developer/login', loggedIn, async (c) => {
    const credentials = await checkedBody(c, Credentials, { error: '账号或密码错误' })
    // The key is the same for every account, so guesses made from several accounts count together.
    if (!(await guesses.attempt('developer', () => isDeveloper(credentials))))
      throw new Refusal(403, '账号或密码错误')
    gate.unlock(c)
    return c.json({ success: true })
  })

  routes.post('/developer/lock', loggedIn, (c) => {
    gate.lock(c)
    return c.json({ success: true })
  })

  routes.post('/user/credits/topup', loggedIn, gate.developersOnly, async (c) => {
    const { amount } = await checkedBody(c, Topup, { error: '数量需在 1 到 1000000 之间' })
    const account = c.get('account')
    return pay.once(c, () => {
      pay.give(account, amount, { category: 'topup', note: '调试加分' })
      // The balance is read after the gift, so the reply already includes it: 5 credits and a
      // top-up of 1000 answer 1005.
      return { success: true, credits: pay.balance(account) }
    })
  })

  // An avatar of up to 120 characters is shown whole; one of 5000 is cut to its first 60, followed
  // by "… (5000)".
  const avatarReport = ({ id, account, key, name, kind, avatar }: StoredCharacter) => ({
    agent_id: key,
    name,
    record: `${kind} #${id}`,
    // An embedded picture would fill the whole report
    avatar: avatar.length > 120 ? `${avatar.slice(0, 60)}… (${avatar.length})` : avatar,
    avatar_files: store
      .use(files)
      .list(account, 'avatar', id)
      .map((file) => `${file.id} (${file.type})`),
  })

  routes.get('/moments/debug-avatar', loggedIn, gate.developersOnly, (c) => {
    const key = c.req.query('agent_id')
    const named = key ? known.findCharacter(c.get('account'), key) : undefined
    // A key that matches nothing is refused here, since the next line would otherwise report all
    // the account's characters as if none had been named.
    if (key && !named) throw new Refusal(404, '没有这个角色')
    const shown = named ? [named] : known.list(c.get('account'))
    return c.json({ data_root: settings.dataFolder, characters: shown.map(avatarReport) })
  })
  return routes
}
