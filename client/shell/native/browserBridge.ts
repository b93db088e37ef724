import type { NativeBridge } from './nativeMethods.ts'

const POSITION_FRESH_MS = 10 * 60_000
const POSITION_WAIT_MS = 15_000
const PERMISSION_DENIED = 1

function save(address: string, fileName: string) {
  Object.assign(document.createElement('a'), { href: address, download: fileName }).click()
}

// Bridge calls are synchronous but geolocation isn't, so `getLocation` returns the last known position
let position: { lat: number; lng: number; time: number } | undefined

function locate(onFound?: () => void) {
  navigator.geolocation.getCurrentPosition(
    ({ coords }) => {
      position = { lat: coords.latitude, lng: coords.longitude, time: Date.now() }
      onFound?.()
    },
    ({ code }) => {
      if (code === PERMISSION_DENIED) position = undefined
    },
    { maximumAge: POSITION_FRESH_MS, timeout: POSITION_WAIT_MS },
  )
}

function showTestNotification() {
  new Notification('vu', { body: '这是一条测试通知' })
}

/**
 * The part of the native bridge that a browser can provide. The other methods are missing, and callers have fallbacks:
 * picked pictures, for example, are read from the file input.
 */
export const browserBridge: Partial<NativeBridge> = {
  setStatusBarColor(color) {
    const known = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    const bar = known ?? document.head.appendChild(document.createElement('meta'))
    bar.name = 'theme-color'
    bar.content = color
  },
  saveImageBase64: save,
  downloadFile: save,
  getLocation() {
    if (!position) return JSON.stringify({ available: false, reason: 'permission' })
    const { lat, lng, time } = position
    if (Date.now() - time > POSITION_FRESH_MS) locate()
    return JSON.stringify({ available: true, lat, lng })
  },
  requestLocationPermission: () => locate(() => window.__onLocationPermission?.()),
  // Callers assume that the notification shows if this method exists. While it is missing they ask for the permission.
  get showTestNotification() {
    return window.Notification?.permission === 'granted' ? showTestNotification : undefined
  },
}

/** Leaves the phone application's bridge alone, which is injected before any script runs. */
export function installBrowserBridge() {
  window.AndroidBridge ??= browserBridge
}
