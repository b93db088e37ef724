import { callNative, isInPhoneApp } from '../../shell/native/nativeBridge.ts'

const SECOND_SCREEN_MS = 800
const FAILED = '打开设置失败，请手动在系统设置里改'

/** Opens the phone's battery and autostart settings. Answers what to tell the user when it can't, else "". */
export function openKeepAliveSettings(): string {
  if (!isInPhoneApp()) return '请在系统设置里把本 App 的省电策略改成「无限制」并允许自启动'
  if (!window.AndroidBridge?.openPermissionSettings) return FAILED
  try {
    window.AndroidBridge.openPermissionSettings('battery')
  } catch {
    return FAILED
  }
  // Outlives the page on purpose: the user is in the system's settings by then
  setTimeout(() => callNative('openPermissionSettings', 'autostart'), SECOND_SCREEN_MS)
  return ''
}
