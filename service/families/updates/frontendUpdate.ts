/*
 * Replaces the client's own files with a package named by the configured manifest. The posted
 * offer is compared with a fresh reading of the manifest, then the package is downloaded, its
 * digest compared, and only then is it unpacked and handed to the installed frontends. One flag,
 * shared by the requests of this router, keeps two installations from overlapping.
 */
import { subtle } from 'node:crypto'
import { Hono } from 'hono'
import * as v from 'valibot'
import { frontendManifestOf } from '../../../contract/account/updates.ts'
import { frontends } from '../../frontends.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { unzip } from '../imports/readers/zip.ts'
import { download, readManifest } from './download.ts'

const MOST_PACKED = 100 * 2 ** 20
/**
 * The packed size says little about the unpacked one, so unzip gets a limit of its own: 300 * 2 **
 * 20 is 314,572,800 bytes.
 */
const MOST_UNPACKED = 300 * 2 ** 20
const DOWNLOAD_MS = 100_000

const Update = v.object({ download_url: v.string(), checksum: v.string() })

const invalidPackage = () => new Refusal(502, '更新包无效')

/** What the disk answers to names that can't stand side by side, or in no folder at all. */
const UNFIT_NAME = ['EEXIST', 'ENOTDIR', 'EISDIR', 'ENAMETOOLONG', 'EINVAL', 'ERR_INVALID_ARG_VALUE']

function chooseFiles(names: string[]) {
  // Entries ending in a slash are folders and carry no content.
  const files = names.filter((name) => !name.endsWith('/'))
  // Without index.html there would be no page to start the client from, so such a package fails as
  // a whole.
  if (!files.includes('index.html') || files.some((name) => /:|(^|[/\\])\.\.$/.test(name)))
    throw invalidPackage()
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
    // The manifest may have moved on since the caller looked, and a version that the user never
    // saw must not be installed.
    if (seen.download_url !== download_url || seen.checksum !== checksum) {
      throw new Refusal(409, '更新信息已变化，请稍后再试')
    }
    const bytes = await download(download_url, MOST_PACKED, DOWNLOAD_MS)
    const digest = Buffer.from(await subtle.digest('SHA-256', bytes)).toString('hex')
    // The hex digest is in lower case, so a manifest that writes its checksum in capitals still
    // matches.
    if (digest !== checksum.toLowerCase()) throw new Refusal(502, '更新包校验失败')
    try {
      await installed.install(version, unzip(bytes, chooseFiles, MOST_UNPACKED))
    } catch (failure) {
      // A failure without a code becomes the text "undefined", which is not in the list. Real
      // trouble with the disk, such as no space left, is therefore thrown on and not blamed on the
      // package.
      const isUnfit = UNFIT_NAME.includes(String((failure as NodeJS.ErrnoException).code))
      throw isUnfit || failure instanceof Refusal ? invalidPackage() : failure
    }
  }

  return new Hono()
    .use(loggedIn)
    .get('/version', (c) => c.json({ version: installed.version(), update_url: frontendManifestUrl }))
    .post('/update', async (c) => {
      const seen = await checkedBody(c, Update)
      if (isInstalling) throw new Refusal(409, '正在更新，请稍候')
      // No await stands between the check and this line, so two requests can't both get past it.
      isInstalling = true
      try {
        await install(seen)
      } finally {
        // Cleared after a failure too; otherwise one bad package would block updates until a
        // restart.
        isInstalling = false
      }
      return c.json({ status: 'ok' })
    })
}
