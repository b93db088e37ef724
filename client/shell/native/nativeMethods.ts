/** What the phone application offers the web view. In a browser a stand-in has some of it, so any method may be missing. */
export interface NativeBridge {
  setStatusBarColor: (color: string) => void
  setNavigationBarColor: (color: string, light: boolean) => void
  setNightMode: (night: boolean) => void
  getStatusBarHeight: () => number
  hideKeyboard: () => void
  keepKeyboard: () => void
  /** Hands a screen of the phone application what it shows, as JSON text. */
  openNative: (screen: string, text: string) => void

  /** The answer comes through `__phoneAuthResult`. */
  requestPhoneAuth: () => void

  getVersionName: () => string
  startApkDownload: (encodedAddress: string) => void
  /** JSON text {status, percent}. */
  getDownloadProgress: () => string
  /** Not every version of the phone application answers. */
  installDownloadedApk: () => boolean | undefined
  /** False when no package is waiting. */
  installPendingApk: () => boolean

  saveImageBase64: (pngDataAddress: string, fileName: string) => void
  /** Saves what the local service answers at `path` to the downloads folder. */
  downloadFile: (path: string, fileName: string) => void
  /** Data addresses of the pictures just picked. Call it inside the file input's change handler. */
  getPendingPickBase64: () => string[] | undefined

  /** JSON text {available, lat, lng, reason}; reason "permission" when that is what is missing. */
  getLocation: () => string
  /** A grant comes through `__onLocationPermission`. */
  requestLocationPermission: () => void
  /** JSON text {available, steps}; the device's counter only ever adds up. */
  getStepCount: () => string

  showTestNotification: () => void
  /** JSON text of a list of {type, label, desc, enabled}. After a change the phone calls `reloadPermissions`. */
  getPermissionStatus: () => string
  /** Opens the system's settings for a type such as "battery" or "autostart". */
  openPermissionSettings: (type: string) => void
  /** Makes the phone's scheduler read the plans for proactive messages again. */
  rescheduleProactive: () => void

  alipayWap: (payAddress: string) => void
  /** The answer comes through `__alipayResult`. */
  alipayPay: (orderText: string) => void
}

declare global {
  interface Window {
    /** The phone application calls it when the user granted the position. */
    __onLocationPermission?: () => void
  }
}
