import { createHmac } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { isSameSecret } from '../digest.ts'
import { pictureKind } from '../guards/pictures.ts'
import { Refusal } from '../guards/refusal.ts'
import { readBytes } from '../guards/requestBody.ts'
import type { Service } from '../service.ts'
import { secrets } from '../store/secrets.ts'

export const storageAddress = '/outside/storage'

const SIGNED_FOR_MS = 10 * 60_000
const isKey = (key: string) => /^[\w-]{1,80}(?:\/[\w-]{1,80}){0,4}(?:\.[a-z\d]{1,5})?$/.test(key)

function isJson(bytes: Buffer) {
  try {
    JSON.parse(bytes.toString())
    return true
  } catch {
    return false
  }
}

/** What may be uploaded. Pictures come in any common format, whatever type they were signed for. */
const uploadKinds = {
  'image/jpeg': { largest: 16 * 1024 * 1024, fits: (bytes: Buffer) => pictureKind(bytes) !== undefined },
  'application/json': { largest: 256 * 1024, fits: isJson },
}
type UploadType = keyof typeof uploadKinds
const isUploadType = (type: string): type is UploadType => Object.hasOwn(uploadKinds, type)

/** Objects in one folder, by keys such as "agent-plaza/7/avatar.jpg". */
function bucket(root: string) {
  mkdirSync(root, { recursive: true })
  function pathOf(key: string) {
    if (!isKey(key)) throw new Refusal(400, '文件名不合法')
    return join(root, key)
  }
  const has = (key: string) => isKey(key) && existsSync(pathOf(key))
  return {
    root,
    has,
    read: (key: string) => (has(key) ? readFileSync(pathOf(key)) : undefined),
    /** By way of a second file, so that no reader gets half an object. */
    write(key: string, bytes: Uint8Array | string) {
      const path = pathOf(key)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(`${path}.part`, bytes)
      renameSync(`${path}.part`, path)
    },
    /** An object, or a folder with all in it. */
    remove: (key: string) => rmSync(pathOf(key), { recursive: true, force: true }),
    namesIn: (folder: string) => (has(folder) ? readdirSync(pathOf(folder)).filter(isKey) : []),
    changedAt: (key: string) => statSync(pathOf(key)).mtimeMs,
  }
}

/**
 * The service's side of the object storage. Everybody can read `published`. Signed uploads land in `incoming`, which
 * nobody outside can read, so that nothing changes in public before the service has looked at it.
 */
export function objectStorage({ store, now }: Service) {
  const signatureOf = (key: string, type: string, expires: string) =>
    createHmac('sha256', store.use(secrets).of('storage'))
      .update(JSON.stringify([key, type, expires]))
      .digest('hex')
  return {
    published: bucket(join(store.files, 'storage')),
    incoming: bucket(join(store.files, 'storage-incoming')),
    /** Good for a PUT of this key and type, for ten minutes. */
    uploadAddress(key: string, type: UploadType) {
      const expires = String(now() + SIGNED_FOR_MS)
      return `${storageAddress}/${key}?expires=${expires}&signature=${signatureOf(key, type, expires)}`
    },
    isSigned(
      key: string,
      type: string,
      { expires = '', signature = '' }: Record<string, string | undefined>,
    ) {
      return isSameSecret(signature, signatureOf(key, type, expires)) && now() <= Number(expires)
    },
  }
}

/** Generates a seeded object on its first request; undefined for any other key. */
export type ObjectMaker = (key: string) => Promise<Uint8Array | string | undefined>

/** Takes the place of the object storage while no other address is set: folders among the service's files. */
export function storage(service: Service, makeObject: ObjectMaker) {
  const objects = objectStorage(service)
  const { published, incoming } = objects
  const keyOf = (path: string) => path.slice(storageAddress.length + 1)
  const routes = new Hono()

  routes.put('*', async (c) => {
    const key = keyOf(c.req.path)
    const type = c.req.header('content-type') ?? ''
    if (!isUploadType(type) || !objects.isSigned(key, type, c.req.query()))
      throw new Refusal(403, '上传地址无效或已过期')
    const bytes = await readBytes(c)
    if (!bytes) throw new Refusal(400, '文件不完整，请重试')
    if (bytes.length > uploadKinds[type].largest) throw new Refusal(413, '文件过大')
    if (!uploadKinds[type].fits(bytes)) throw new Refusal(415, '不支持这种文件')
    incoming.write(key, bytes)
    return c.body(null, 200)
  })

  routes.use('*', async (c, next) => {
    const key = keyOf(c.req.path)
    const made = published.has(key) ? undefined : await makeObject(key)
    if (made) published.write(key, made)
    // What people upload never runs as a page of this service
    c.header('content-security-policy', "sandbox; default-src 'none'")
    c.header('cache-control', key.endsWith('.json') ? 'no-cache' : 'private, max-age=3600')
    await next()
    if (!c.res.ok) c.header('cache-control', 'no-cache')
    else if (key.endsWith('.wav')) c.header('content-type', 'audio/wav') // The file server doesn't know this ending
  })
  return routes.use(
    '*',
    serveStatic({ root: published.root, rewriteRequestPath: (path) => `/${keyOf(path)}` }),
  )
}
