/*
 * Serves the uploaded stickers of the logged-in account: catalog, upload, picture and removal. The
 * handlers only translate between HTTP and `ownStickers`, which holds the rules and the state.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedForm, fileList } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { sendPicture } from '../image/sendPicture.ts'
import { ownStickers } from './ownStickers.ts'

const MOST_AT_ONCE = 30

const Upload = v.object({ files: fileList })

/** A user's own stickers. */
export function stickers(service: Service) {
  const own = ownStickers(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  routes.get('/catalog', (c) => c.json({ success: true, stickers: own.list(c.get('account')) }))

  routes.post('/upload', async (c) => {
    const { files } = await checkedForm(c, Upload, { error: '没有可上传的图片' })
    if (files.length > MOST_AT_ONCE) throw new Refusal(400, `一次最多上传 ${MOST_AT_ONCE} 张`)
    const outcomes = []
    // Files are added one after another, so each accepted one already counts towards the limit
    // when the next is checked.
    for (const file of files) {
      outcomes.push(own.add(c.get('account'), file.name, file.bytes))
    }
    const accepted = outcomes.filter((outcome) => 'id' in outcome)
    const rejected = outcomes.filter((outcome) => 'reason' in outcome)
    // One accepted file is enough for success, with the refused ones listed beside it. Only a
    // batch without any accepted file gets 400.
    if (accepted.length) return c.json({ success: true, accepted, rejected })
    const message = '没有可用的图片'
    return c.json({ success: false, accepted, rejected, message, error: message }, 400)
  })

  routes.get('/file/:id', (c) =>
    sendPicture(c, own.read(c.get('account'), c.req.param('id')), c.req.param('id')),
  )

  routes.delete('/:id', (c) => {
    // Another user's sticker isn't found under this account and gives 404. The removal itself
    // would pass over an unknown id silently.
    if (!own.find(c.get('account'), c.req.param('id'))) throw new Refusal(404, '没有这个表情')
    own.remove(c.get('account'), c.req.param('id'))
    return c.json({ success: true })
  })
  return routes
}
