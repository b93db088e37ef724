import type { NativeBridge } from './nativeBridge.ts'

/** What a plain browser can do of the phone application's part. What it can't is missing, and callers have other ways. */
const browserBridge: Partial<NativeBridge> = {
  setStatusBarColor(color) {
    const known = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    const bar = known ?? document.head.appendChild(document.createElement('meta'))
    bar.name = 'theme-color'
    bar.content = color
  },
  saveImageBase64(pngDataAddress, fileName) {
    const link = document.createElement('a')
    link.href = pngDataAddress
    link.download = fileName
    link.click()
  },
}

/** The phone application has published its own before any script of the page ran. */
export function installBrowserBridge() {
  window.AndroidBridge ??= browserBridge
}
