import { subtle } from 'node:crypto'
import { Hono } from 'hono'
import * as v from 'valibot'
import { frontendManifestOf } from '../../../contract/updates.ts'
import { frontends } from '../../frontends.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { download, readManifest } from './download.ts'

const MOST_PACKED = 100 * 2 ** 20
const MOST_UNPACKED = 300 * 2 ** 20
const DOWNLOAD_MS = 100_000

const Update = v.object({ download_url: v.string(), checksum: v.string() })

async function unzipped(bytes: Uint8Array) {
  const { unzip } = await import('fflate')
  let size = 0
  const files = await new Promise<Record<string, Uint8Array>>((resolve, reject) => {
    const filter = ({ name, originalSize }: { name: string; originalSize: number }) => {
      size += originalSize
      return !name.endsWith('/') && size <= MOST_UNPACKED
    }
    unzip(bytes, { filter }, (failure, found) => (failure ? reject(failure) : resolve(found)))
  }).catch(() => undefined)
  const leavesFolder = (name: string) => /^[/\\]|:|(^|[/\\])\.\.([/\\]|$)/.test(name)
  if (!files?.['index.html'] || size > MOST_UNPACKED || Object.keys(files).some(leavesFolder)) {
    throw new Refusal(502, '更新包无效')
  }
  return files
}

/** /api/frontend/: newer versions of the client's own files. */
export function frontendUpdate(service: Service) {
  const installed = frontends(service)
  const { frontendManifestUrl } = service.settings
  let isInstalling = false

  /** What the caller posts only says which offer it saw; address and digest are those that this service reads itself. */
  async function install(seen: v.InferOutput<typeof Update>) {
    if (!frontendManifestUrl) throw new Refusal(409, '没有可用的更新')
    const { version, download_url, checksum } = frontendManifestOf(await readManifest(frontendManifestUrl))
    if (!version || !checksum) throw new Refusal(502, '更新信息缺少版本号或校验值')
    if (seen.download_url !== download_url || seen.checksum !== checksum) {
      throw new Refusal(409, '更新信息已变化，请稍后再试')
    }
    const bytes = await download(download_url, MOST_PACKED, DOWNLOAD_MS)
    const digest = Buffer.from(await subtle.digest('SHA-256', bytes)).toString('hex')
    if (digest !== checksum.toLowerCase()) throw new Refusal(502, '更新包校验失败')
    await installed.install(version, await unzipped(bytes))
  }

  return new Hono()
    .use(loggedIn)
    .get('/version', (c) => c.json({ version: installed.version(), update_url: frontendManifestUrl }))
    .post('/update', async (c) => {
      const seen = await checkedBody(c, Update)
      if (isInstalling) throw new Refusal(409, '正在更新，请稍候')
      isInstalling = true
      try {
        await install(seen)
      } finally {
        isInstalling = false
      }
      return c.json({ status: 'ok' })
    })
}
