/*
 * Lets an account download games from the catalogue, list them, open them and delete them. A
 * download looks up the offer by id, fetches and verifies its page, and stores a copy for the
 * account; opening serves that copy, so it doesn't need the storage any more.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { downloadedGames } from '../../store/games/downloadedGames.ts'
import { fetchPage, readOffers } from './catalogue.ts'

const Choice = v.object({ game_id: v.string() })
const noCatalogue = '游戏列表没拉到，请稍后再试'

/** A game is foreign code. Also outside the client's frame it gets no origin, so no storage or cookies, and no network. */
const cage = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data: blob:',
  'media-src data: blob:',
  'font-src data:',
  "frame-ancestors 'self'",
].join('; ')

export function gameDownloads(service: Service) {
  const downloaded = service.store.use(downloadedGames)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.get('/list', loggedIn, async (c) => {
    const offers = await readOffers(service)
    const own = downloaded.entries(c.get('account'))
    // A missing catalogue is an error just for an account without downloads; others still get
    // their own games.
    if (!offers && own.length === 0) throw new Refusal(502, noCatalogue)
    const games = new Map(offers?.map(({ id, entry }) => [id, entry]))
    // The catalogue's current entry is preferred to the stored one, and setting an existing id
    // keeps its place in the list. Downloaded games that the catalogue no longer offers are added
    // at the end.
    for (const entry of own) games.set(entry.id, { ...(games.get(entry.id) ?? entry), installed: true })
    return c.json({ success: true, games: [...games.values()] })
  })

  routes.post('/download', loggedIn, async (c) => {
    const { game_id } = await checkedBody(c, Choice)
    const offers = await readOffers(service)
    if (!offers) throw new Refusal(502, noCatalogue)
    const offer = offers.find(({ id }) => id === game_id)
    if (!offer) throw new Refusal(404, '没有这个游戏')
    // The page is fetched and verified before `add` is called, so a failed download stores
    // nothing.
    downloaded.add(c.get('account'), offer.entry, await fetchPage(service, offer))
    return c.json({ success: true })
  })

  routes.post('/delete', loggedIn, async (c) => {
    const { game_id } = await checkedBody(c, Choice)
    downloaded.remove(c.get('account'), game_id)
    return c.json({ success: true })
  })

  routes.get('/open/:id', loggedIn, (c) => {
    const page = downloaded.page(c.get('account'), c.req.param('id'))
    if (page === undefined) throw new Refusal(404, '游戏未下载')
    // With `no-store` the browser keeps no copy that could still open after the game is deleted.
    return c.html(page, 200, { 'content-security-policy': cage, 'cache-control': 'no-store' })
  })
  return routes
}
