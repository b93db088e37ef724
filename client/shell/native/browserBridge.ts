import type { NativeBridge } from './nativeMethods.ts'

const POSITION_FRESH_MS = 10 * 60_000
const POSITION_WAIT_MS = 15_000
const PERMISSION_DENIED = 1

function save(address: string, fileName: string) {
  Object.assign(document.createElement('a'), { href: address, download: fileName }).click()
}

// The bridge answers at once and a browser only later, so `getLocation` tells the last position that came in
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
 * What a plain browser can do of the phone application's part. What it can't is missing, and callers have other ways:
 * picked pictures, for one, are read from the file input itself.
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
  // Callers take the method for a promise that the notification shows. While it is missing they ask for the permission.
  get showTestNotification() {
    return window.Notification?.permission === 'granted' ? showTestNotification : undefined
  },
}

/** The phone application has published its own before any script of the page ran. */
export function installBrowserBridge() {
  window.AndroidBridge ??= browserBridge
}
