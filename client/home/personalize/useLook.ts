import { computed, onScopeDispose, shallowRef } from 'vue'
import { applyBubbleSettings } from '../../conversation/chatkit/bubbleLook.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { askConfirm, showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { type AppSettings, changeSettings, readSettings } from '../../shell/settings.ts'

const SAVE_AFTER_MS = 260

/** An empty colour means the theme's own. */
const defaultLook = { font_size: 14, bubble_user_color: '', bubble_bot_color: '' }
type Look = typeof defaultLook

const lookOf = (settings: AppSettings): Look => ({
  font_size: settings.font_size || defaultLook.font_size,
  bubble_user_color: settings.bubble_user_color ?? '',
  bubble_bot_color: settings.bubble_bot_color ?? '',
})

/** Font size and bubble colours: applied at once, saved after a pause. */
export function useLook() {
  const stored = shallowRef<AppSettings>({})
  /** Kept apart from what was read, so that a late or failed read neither undoes them nor resets other fields. */
  const changes = shallowRef<Partial<Look>>({})
  const look = computed(() => ({ ...lookOf(stored.value), ...changes.value }))
  const saveTimer = useTimeout()
  let isLoaded = false
  let unsaved: Partial<Look> = {}

  const apply = () => applyBubbleSettings({ ...stored.value, ...look.value })

  async function save() {
    const fields = unsaved
    if (Object.keys(fields).length === 0) return true
    unsaved = {}
    try {
      await changeSettings((settings) => ({ ...settings, ...lookOf(settings), ...fields }))
      return true
    } catch (failure) {
      unsaved = { ...fields, ...unsaved } // The next save takes them along
      showToast(failureText(failure, '字号与气泡没有保存，请检查网络'), 'error')
      return false
    }
  }
  onScopeDispose(() => void save())

  function change(fields: Partial<Look>) {
    changes.value = { ...changes.value, ...fields }
    unsaved = { ...unsaved, ...fields }
    apply()
    if (isLoaded) saveTimer.start(SAVE_AFTER_MS, save)
  }

  async function reset() {
    const question =
      '将把消息字号恢复为 14，气泡颜色恢复为默认。其它设置（圆角、背景、主题等）不受影响，确定吗？'
    if (!(await askConfirm(question, { icon: '↺', title: '恢复默认' }))) return
    change(defaultLook)
    saveTimer.stop()
    if (await save()) showToast('✅ 已恢复默认字号与气泡')
  }

  async function load() {
    stored.value = await readSettings().catch(() => ({})) // The defaults are shown
    isLoaded = true
    apply()
    if (Object.keys(unsaved).length > 0) saveTimer.start(SAVE_AFTER_MS, save)
  }
  void load()

  return { look, change, reset }
}
