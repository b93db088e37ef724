/*
 * Keeps one cover picture per account among the stored files, under a purpose of its own. Reading
 * and uploading both answer through coverOf, so the client gets the same reply from either.
 */
import { Hono } from 'hono'
import { loggedIn } from '../../guards/authentication.ts'
import { pictureEnding, pictureKind } from '../../guards/pictures.ts'
import type { Service } from '../../service.ts'
import { files } from '../../store/files.ts'
import { fileAddress } from '../files.ts'
import { noPicture, uploadedPicture } from '../image/uploadedPicture.ts'

const purpose = 'user-cover'

/** The picture behind the user's card, on the me page and over the moments feed. */
export function userCover({ store, now }: Service) {
  const stored = store.use(files)
  const routes = new Hono<{ Variables: { account: number } }>()

  function coverOf(account: number) {
    const [file] = stored.list(account, purpose)
    // Without a cover the address is an empty text and the reply still counts as a success.
    return { success: true, cover: file ? fileAddress(file.id, pictureEnding(file.type) ?? 'png') : '' }
  }

  routes.get('/cover-user', loggedIn, (c) => c.json(coverOf(c.get('account'))))

  routes.post('/cover-upload-user', loggedIn, async (c) => {
    const bytes = await uploadedPicture(c, 'image')
    // The kind is taken from the bytes themselves, not from what the upload calls itself.
    const kind = bytes && pictureKind(bytes)
    if (!kind) return c.json(noPicture, 400)
    stored.replace(c.get('account'), { purpose, type: kind.type, bytes }, now())
    return c.json(coverOf(c.get('account')))
  })

  routes.post('/cover-user-remove', loggedIn, (c) => {
    // Each file listed for this purpose goes, so removing twice does no harm.
    for (const { account, id } of stored.list(c.get('account'), purpose)) stored.remove(account, id)
    return c.json({ success: true })
  })
  return routes
}
