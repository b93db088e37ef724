/*
 * Offers a new package of the phone application and carries its download through to the
 * installation. The check puts the offer into the shared state; accepting it starts the download,
 * polls the phone application for progress and hands over the finished package. The `updating`
 * flag keeps a second download from starting meanwhile.
 */
import { MINUTE_MS, sleep } from '../../kit/time.ts'
import { callNative, hasNative } from '../native/nativeBridge.ts'
import { showToast } from '../notices/notices.ts'
import { askForUpdate, downloadProgress, encodedAddress, isSecureAddress } from './appPackage.ts'
import { type UpdateInfo, updateState } from './updateState.ts'

const POLL_MS = 800
/** Without a status for this long the download counts as failed; otherwise a forced prompt could never be closed. */
const MOST_SILENCE_MS = 3 * MINUTE_MS

export async function checkAppUpdate() {
  const { installed, result } = await askForUpdate()
  if (!result.has_update) return
  updateState.updateInfo = {
    current_version: installed,
    latest_version: result.version,
    changelog: result.changelog || '暂无更新说明',
    download_url: result.download_url,
    force: result.force,
  }
}

/** A download that is running goes on, and still ends in the installation. */
export function skipAppUpdate() {
  updateState.updateInfo = undefined
}

/** False when the phone application doesn't take the download. */
function startDownload(address: string) {
  if (!isSecureAddress(address)) return false
  try {
    if (hasNative('startApkDownload')) {
      window.AndroidBridge?.startApkDownload?.(encodedAddress(address))
      return true
    }
    // Goes on to the false below: a download in the browser reports no progress here, so there is
    // nothing to follow and the prompt just closes.
    window.open(encodedAddress(address), '_blank', 'noopener')
  } catch (failure) {
    console.warn('下载未能开始', failure)
  }
  return false
}

/** True when the package has arrived. */
async function followDownload() {
  // From the start, 180000 / 800 makes 225 polls without a known status before giving up. Each
  // report sets the count back.
  for (let silence = 0; silence < MOST_SILENCE_MS; silence += POLL_MS) {
    await sleep(POLL_MS)
    const { status, percent } = downloadProgress()
    if (status === 'completed' || status === 'failed') return status === 'completed'
    if (['downloading', 'pending', 'paused'].includes(status)) {
      updateState.progress = percent
      silence = 0
    }
  }
  return false
}

async function install() {
  updateState.progress = 100
  await sleep(500)
  callNative('installDownloadedApk')
  await sleep(1500)
}

export async function downloadAppUpdate({ download_url }: UpdateInfo) {
  if (updateState.updating) return
  updateState.updating = true
  updateState.progress = 0
  if (startDownload(download_url)) {
    if (await followDownload()) await install()
    else showToast('下载失败，请重试', 'error')
  }
  // Reached after a failure, too, so even a forced prompt closes and a new attempt can start.
  updateState.updating = false
  updateState.updateInfo = undefined
}

export function installPendingPackage() {
  updateState.isManualInstallShown = false
  if (!hasNative('installPendingApk')) return
  if (callNative('installPendingApk')) showToast('正在安装...')
  else showToast('未找到待安装的 APK', 'error')
}
