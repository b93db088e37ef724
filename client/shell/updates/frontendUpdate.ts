/*
 * Looks for another version of the web client and applies it on request. The check keeps the
 * manifest in the shared state; applying it posts the package's address and checksum to the
 * service, and only an `ok` clears the offer and reloads the page.
 */
import { type FrontendManifest, frontendManifestOf } from '../../../contract/account/updates.ts'
import { numberOf, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { DAY_MS } from '../../kit/time.ts'
import { showToast } from '../notices/notices.ts'
import { json, slow } from '../requests/requestTable.ts'
import { askOnce } from '../requests/send.ts'
import { updateState } from './updateState.ts'

const update = json((manifest: object) => ['sets', 'POST', '/api/frontend/update', manifest], slow)

const LAST_CHECK = 'frontend_update_check_ts'

/** At most one attempt a day, a failed one included. */
export async function checkFrontendUpdate() {
  const sinceLast = Date.now() - numberOf(deviceStorage.text(LAST_CHECK), 0)
  // A stored time that lies in the future, as after the clock was set back, gives a negative
  // difference and doesn't hold up the check.
  if (sinceLast >= 0 && sinceLast < DAY_MS) return
  deviceStorage.setText(LAST_CHECK, String(Date.now()))

  const { version, update_url } = await askOnce('GET', '/api/frontend/version')
  if (!update_url) return
  const response = await fetch(textOf(update_url), { cache: 'no-store' })
  if (!response.ok) return
  const manifest = frontendManifestOf(await response.json())
  // Any difference counts, not just a higher number: with 2.0 installed, a manifest for 1.0 is
  // still offered.
  if (manifest.version && manifest.version !== version) updateState.frontend = manifest
}

/** Reloads the page with the new version; else answers what went wrong. */
export async function applyFrontendUpdate({
  download_url,
  checksum,
}: FrontendManifest): Promise<string | undefined> {
  try {
    const { status, error } = recordOf(await update({ download_url, checksum }))
    if (status !== 'ok') return optionalText(error) ?? '更新失败'
  } catch (failure) {
    return `网络错误: ${failure instanceof Error ? failure.message : String(failure)}`
  }
  showToast('前端更新完成，正在刷新…', 'success')
  updateState.frontend = undefined
  deviceStorage.remove('cache_version')
  setTimeout(() => location.reload(), 500)
  return undefined
}
