import { ref } from 'vue'
import { hasNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'

export type NoticeState = 'native' | 'granted' | 'denied' | 'default' | 'unsupported' | 'unknown'

function readNoticeState(): NoticeState {
  try {
    if (hasNative('showTestNotification')) return 'native'
    return window.Notification ? Notification.permission || 'default' : 'unsupported'
  } catch {
    return 'unsupported'
  }
}

function sendTestNotice() {
  try {
    window.AndroidBridge?.showTestNotification?.()
    showToast('已发送测试通知，请下拉通知栏查看', 'success')
  } catch {
    showToast('测试通知发送失败', 'error')
  }
}

/** How notices reach the phone, and what a tap on that row does about it. */
export function useNoticePermission() {
  const state = ref<NoticeState>(readNoticeState())

  async function askPermission() {
    if (Notification.permission === 'default') await Notification.requestPermission()
    state.value = readNoticeState()
    // Not decided by `state`: the browser's stand-in bridge offers the test notification as soon as permission is
    // granted
    if (Notification.permission === 'granted') showToast('系统通知已开启', 'success')
    if (Notification.permission === 'denied') showToast('系统通知权限被拒绝，请到手机设置里打开', 'error')
  }

  async function act() {
    if (state.value === 'native') sendTestNotice()
    else if (state.value === 'unsupported') showToast('当前环境不支持系统通知', 'error')
    else await askPermission().catch(() => showToast('无法获取通知权限', 'error'))
  }

  return { state, act }
}
