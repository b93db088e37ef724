/*
 * Serves the shared sticker packs and remembers which of their stickers each account used last.
 * The packs are constants in code, while the store keeps only pairs of ids. Names and pictures are
 * therefore looked up through `findSticker` whenever they are needed.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { recentStickers } from '../../store/chats/recentStickers.ts'
import { findSticker, packs } from './packs.ts'

const MOST_RECENT = 30

const Use = v.object({ packId: v.string(), stickerId: v.string() })

/** The sticker packs that every user has. */
export function market({ store, now }: Service) {
  const recent = store.use(recentStickers)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.get('/packs', loggedIn, (c) =>
    c.json({ success: true, items: packs.map(({ id, name, builtin }) => ({ id, name, builtin })) }),
  )
  routes.get('/packs/:id', loggedIn, (c) => {
    const pack = packs.find(({ id }) => id === c.req.param('id'))
    if (!pack) throw new Refusal(404, '没有这个表情包')
    // The picture addresses are left out; clients reach a picture through the download route
    // below.
    return c.json({
      success: true,
      pack: { ...pack, stickers: pack.stickers.map(({ id, name }) => ({ id, name })) },
    })
  })

  routes.get('/recent', loggedIn, (c) => {
    // A stored pair that no longer names a sticker is dropped after the limit was applied, so
    // fewer than 30 may come back.
    const items = recent.latest(c.get('account'), MOST_RECENT).flatMap(({ packId, stickerId }) => {
      const sticker = findSticker(packId, stickerId)
      return sticker ? { packId, stickerId, name: sticker.name, builtin: sticker.builtin } : []
    })
    return c.json({ success: true, items })
  })
  routes.post('/recent', loggedIn, async (c) => {
    const { packId, stickerId } = await checkedBody(c, Use)
    // Checked before the write, so unknown ids never enter the recent list.
    if (!findSticker(packId, stickerId)) throw new Refusal(404, '没有这个表情')
    recent.note(c.get('account'), packId, stickerId, now())
    return c.json({ success: true })
  })

  // Works without a login, unlike the routes above, and only redirects to a static file of the
  // client.
  routes.get('/stickers/download/:pack/:sticker', (c) => {
    const sticker = findSticker(c.req.param('pack'), c.req.param('sticker'))
    if (!sticker) throw new Refusal(404, '没有这个表情')
    return c.redirect(sticker.picture, 301)
  })
  return routes
}
