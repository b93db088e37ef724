/*
 * Checks for an app update, downloads the package and starts its installation. `check` stores a
 * result whose address `download` needs, so it has to come first. `download` hands that address to
 * the phone application or, where a page allows it, to the service, while `poll` copies the
 * progress into `percent` and `status`. `install` then goes through the phone's bridge. Pages
 * adjust texts and behaviour through `differences`.
 */
import { ref, shallowRef } from 'vue'
import { type UpdateCheckResult, updateCheckResultOf } from '../../../contract/account/updates.ts'
import { recordOf } from '../../../contract/fields.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { hasNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { checked } from '../../shell/requests/requestTable.ts'
import {
  askForUpdate,
  downloadProgress,
  encodedAddress,
  isSecureAddress,
} from '../../shell/updates/appPackage.ts'

const CHECK_MS = 10_000
const POLL_MS = 500

/**
 * Has its own limit of 600,000 ms, ten minutes, and no retries, so a slow download isn't requested
 * twice.
 */
const downloadByService = checked(
  recordOf,
  (url: string) => ['makes', 'POST', '/api/app/download-update', { url }],
  {
    timeout: 600_000,
    retries: 0,
  },
)

const accountPage = {
  checkFailed: (reason: string) => `检查失败：${reason}`,
  noAddress: '下载地址为空',
  noDownloader: '当前版本不支持内置下载',
  downloadFailed: '下载失败',
  installByHand: '请手动安装 APK',
  installFailed: '安装失败',
  firstStatus: '',
  /** Lets the service fetch the package where the phone application can't. */
  fallsBackToService: false,
  /** When an installer doesn't return true, tries the second one and then tells the user. */
  checksInstaller: true,
}

/** The update check that the user starts, with download and installation by the phone application. */
export function useUpdateCheck(differences: Partial<typeof accountPage> = {}) {
  const texts = { ...accountPage, ...differences }
  const result = shallowRef<UpdateCheckResult>()
  const isChecking = ref(false)
  const isDownloading = ref(false)
  const percent = ref(0)
  /** As the phone application last told it; empty before a download. */
  const status = ref('')
  const pollTimer = useTimeout()

  async function check() {
    isChecking.value = true
    // Cleared first, so `download` can't use the address of an earlier check while this one runs.
    result.value = undefined
    const limit = new AbortController()
    // Aborts the request after ten seconds; the rejection is then shown like any other failed
    // check.
    const timer = setTimeout(() => limit.abort(), CHECK_MS)
    try {
      result.value = (await askForUpdate(limit.signal)).result
    } catch (failure) {
      result.value = updateCheckResultOf({ error: texts.checkFailed(failureText(failure, '网络错误')) })
    }
    clearTimeout(timer)
    isChecking.value = false
  }

  function poll() {
    pollTimer.start(POLL_MS, () => {
      const progress = downloadProgress()
      // A 0 or an empty status keeps the former value: after 40, a reading of 0 still shows 40.
      percent.value = progress.percent || percent.value
      status.value = progress.status || status.value
      // Each reading starts the next timeout, so polling goes on until the timer is stopped.
      poll()
    })
  }

  async function fetchThroughService(address: string) {
    try {
      await downloadByService(address)
      percent.value = 100
    } finally {
      // Stops the polling on success and failure alike; a rejection travels on to `download`,
      // which tells the user.
      pollTimer.stop()
    }
  }

  /** The phone application is only handed the address; its download runs on after this returns. */
  async function download() {
    const address = result.value?.download_url
    if (!address) return showToast(texts.noAddress, 'error')
    if (!isSecureAddress(address)) return showToast(texts.downloadFailed, 'error')
    // Reset before polling, because `poll` keeps old values when it reads 0 or an empty status.
    percent.value = 0
    status.value = texts.firstStatus
    poll()
    const isNative = hasNative('startApkDownload')
    if (!isNative && !texts.fallsBackToService) return showToast(texts.noDownloader, 'error')
    isDownloading.value = true
    try {
      if (isNative) window.AndroidBridge?.startApkDownload?.(encodedAddress(address))
      else await fetchThroughService(address)
    } catch {
      showToast(texts.downloadFailed, 'error')
    }
    isDownloading.value = false
  }

  function install() {
    const bridge = window.AndroidBridge
    const installer = bridge?.installDownloadedApk ? 'installDownloadedApk' : 'installPendingApk'
    try {
      // Without `checksInstaller`, one installer is called, `installDownloadedApk` if present, and
      // its return value is ignored. Otherwise the second is tried when the first is missing or
      // returns something falsy, and the toast appears when neither succeeds. A bridge with no
      // installer also ends at that toast.
      if (!texts.checksInstaller && bridge?.[installer]) bridge[installer]()
      else if (!bridge?.installDownloadedApk?.() && !bridge?.installPendingApk?.())
        showToast(texts.installByHand, 'error')
    } catch {
      showToast(texts.installFailed, 'error')
    }
  }

  return { result, isChecking, isDownloading, percent, status, check, download, install }
}
