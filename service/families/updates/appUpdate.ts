import { Hono } from 'hono'
import { type UpdateCheckResult, updateCheckResultOf } from '../../../contract/updates.ts'
import { version } from '../../../package.json'
import { loggedIn } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { isSecureAddress, readManifest } from './download.ts'

const noUpdate: UpdateCheckResult = {
  has_update: false,
  version,
  changelog: '',
  download_url: '',
  force: false,
}

/** Number by number, so that 1.10 is newer than 1.9. */
function isNewer(offered: string, installed: string) {
  const [one = [], other = []] = [offered, installed].map((text) => text.match(/\d+/g)?.map(Number) ?? [])
  return (one.map((number, place) => number - (other[place] ?? 0)).find((step) => step !== 0) ?? 0) > 0
}

/** What the configured manifest offers. A failure is told in `error`. */
export async function latestApp({ settings }: Service): Promise<UpdateCheckResult> {
  if (!settings.appManifestUrl) return noUpdate
  try {
    const offer = updateCheckResultOf(await readManifest(settings.appManifestUrl))
    if (!offer.version) return { ...noUpdate, error: '更新信息无法读取' }
    if (!isNewer(offer.version, version)) return noUpdate
    if (!isSecureAddress(offer.download_url)) return { ...noUpdate, error: '更新地址必须使用 https' }
    return { ...offer, has_update: true, error: undefined }
  } catch (failure) {
    if (failure instanceof Refusal) return { ...noUpdate, error: failure.message }
    throw failure
  }
}

/** /api/app/: newer packages of the phone application. */
export function appUpdate(service: Service) {
  return (
    new Hono()
      .use(loggedIn)
      .get('/version', (c) => c.json({ version, update_url: service.settings.appManifestUrl }))
      // The posted `check_url` is not read: no caller chooses what this service fetches
      .post('/check-update', async (c) => c.json(await latestApp(service)))
  )
}
