/** What the phone application offers the web view. In a browser a stand-in has some of it, so any method may be missing. */
export interface NativeBridge {
  setStatusBarColor: (color: string) => void
  setNavigationBarColor: (color: string, light: boolean) => void
  setNightMode: (night: boolean) => void
  getStatusBarHeight: () => number
  hideKeyboard: () => void
  keepKeyboard: () => void
  /** The answer comes through `__phoneAuthResult`. */
  requestPhoneAuth: () => void
  startApkDownload: (encodedAddress: string) => void
  /** JSON text {status, percent}. */
  getDownloadProgress: () => string
  installDownloadedApk: () => void
  installPendingApk: () => boolean
  saveImageBase64: (pngDataAddress: string, fileName: string) => void
  /** Hands a screen of the phone application what it shows, as JSON text. */
  openNative: (screen: string, text: string) => void
  /** JSON text {available, lat, lng, reason}. */
  getLocation: () => string
  /** A grant comes through `__onLocationPermission`. */
  requestLocationPermission: () => void
}

declare global {
  interface Window {
    AndroidBridge?: Partial<NativeBridge>
  }
}

export const hasNative = (method: keyof NativeBridge) => typeof window.AndroidBridge?.[method] === 'function'

/** Calls the phone application; undefined when it doesn't offer the method or the call failed. */
export function callNative<Method extends keyof NativeBridge>(
  method: Method,
  ...values: Parameters<NativeBridge[Method]>
): ReturnType<NativeBridge[Method]> | undefined {
  try {
    const bridge = window.AndroidBridge as Record<string, (...values: unknown[]) => unknown> | undefined
    // Called on the bridge itself: an injected object refuses methods that were taken off it
    return hasNative(method) ? (bridge?.[method]?.(...values) as ReturnType<NativeBridge[Method]>) : undefined
  } catch {
    return undefined
  }
}
