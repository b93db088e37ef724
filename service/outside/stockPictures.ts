import { createMiddleware } from 'hono/factory'
import { storageAddress } from './storage.ts'

/** Folders of the object storage that its operator would fill. The build draws their pictures under /stock. */
const stockFolders = ['/activity-plaza/', '/pets/food/']

/** Comes after the storage stand-in, so that a file put there wins over the drawn one. */
export const stockPictures = createMiddleware(async (c, next) => {
  const path = new URL(c.req.url).pathname.slice(storageAddress.length)
  if (c.req.method !== 'GET' || !stockFolders.some((folder) => path.startsWith(folder))) return next()
  return c.redirect(`/stock${path}`)
})
