import { reactive } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../notices/notices.ts'
import { judgeReply, Refusal } from '../requests/replies.ts'
import { raw } from '../requests/requestTable.ts'
import { ask } from '../requests/send.ts'

const KEY = 'rerev_auto_read_agents'

const UNTOLD = 'rerev_auto_read_untold'

function storedSwitches(key: typeof KEY | typeof UNTOLD): Record<string, true> {
  const stored = deviceStorage.json(key)
  const isOn = (entry: [string, unknown]): entry is [string, true] => entry[1] === true
  return Object.fromEntries(Object.entries(stored ?? {}).filter(isOn))
}

type Id = string | number | null | undefined

/** Switches that the service hasn't heard of yet, also over a restart: theirs is the later word. */
const untold = new Set(Object.keys(storedSwitches(UNTOLD)))

function noteUntold(id: string, isUntold: boolean) {
  if (isUntold) untold.add(id)
  else untold.delete(id)
  if (untold.size) deviceStorage.setJson(UNTOLD, Object.fromEntries([...untold].map((one) => [one, true])))
  else deviceStorage.remove(UNTOLD)
}

const idOf = (id: Id) => String(id ?? '').trim()
const pathOf = (id: string) => `/api/chat/${encodeURIComponent(id)}/auto-read`

/** One after another: an "on" that is sent again must not overtake the "off" that followed it. */
let lastSync: Promise<unknown> = Promise.resolve()

const report = raw((id: string, auto_read: boolean) => ['sets', 'POST', pathOf(id), { auto_read }])

async function tell(id: string, on: boolean) {
  const response = await report(id, on)
  if (response.status === 404) return // The character is known to this device alone, and so is its switch
  const reply: unknown = await response.json().catch(() => ({}))
  if (!response.ok || !judgeReply(reply, '').done) throw new Refusal(reply, response.status)
}

/** For which characters, by slug or agent id, every reply is read aloud. The service is kept informed. */
export const autoReadStore = reactive({
  autoReadByAgent: storedSwitches(KEY),
  guideDone: deviceStorage.text('rerev_voice_guide_done') === '1',
  /** Asks a screen to explain reading aloud. */
  showGuide: false,

  isAutoRead: (id: Id): boolean => autoReadStore.autoReadByAgent[idOf(id)] === true,

  /** `noSync` when the service knows already. */
  setAutoReadFor(id: Id, on: boolean, noSync = false) {
    const own = idOf(id)
    if (!own) return
    const { [own]: _old, ...others } = autoReadStore.autoReadByAgent
    autoReadStore.autoReadByAgent = on ? { ...others, [own]: true } : others
    deviceStorage.setJson(KEY, autoReadStore.autoReadByAgent)
    if (!noSync) void autoReadStore.syncToBackend(own, on)
  },

  /** In the messengers the service speaks by this switch, and charges for it: "off" is said once it knows. */
  async toggleAutoReadFor(id: Id) {
    if (!idOf(id)) return
    const on = !autoReadStore.isAutoRead(id)
    autoReadStore.setAutoReadFor(id, on, true)
    const isTold = await autoReadStore.syncToBackend(id, on)
    if (autoReadStore.isAutoRead(id) !== on) return // A later tap has the last word
    if (isTold) showToast(on ? '🔊 已开启该角色自动朗读' : '🔇 已关闭该角色自动朗读', 'success')
    else showToast(`自动朗读只在本机${on ? '开启' : '关闭'}了，服务还没收到；下次打开聊天时再试`, 'error')
  },

  onAutoReadToolClick(id: Id) {
    void autoReadStore.toggleAutoReadFor(id)
  },

  /** Runs `action` only when the character's replies are read aloud. */
  ensureAllowed(id: Id, action?: () => void): boolean {
    if (!autoReadStore.isAutoRead(id) || typeof action !== 'function') return false
    action()
    return true
  },

  /** False when the service couldn't be told. The switch works without it, and the next visit tells again. */
  syncToBackend(id: Id, on: boolean): Promise<boolean> {
    const own = idOf(id)
    if (!own) return Promise.resolve(false)
    noteUntold(own, true)
    const send = async () => {
      await tell(own, on)
      if (autoReadStore.isAutoRead(own) === on) noteUntold(own, false)
      return true
    }
    const told = lastSync.then(send).catch(() => false)
    lastSync = told
    return told
  },

  /** Adopts the service's value, or sends the local one if the service has none. */
  async hydrateFromBackend(id: Id) {
    const own = idOf(id)
    if (!own) return
    const before = autoReadStore.isAutoRead(own)
    if (untold.has(own)) return void autoReadStore.syncToBackend(own, before)
    try {
      const reply = await ask<{ auto_read?: unknown } | null>(['GET', pathOf(own)])
      if (autoReadStore.isAutoRead(own) !== before) return // The user was faster
      const known = reply?.auto_read
      if (known !== undefined && known !== null) autoReadStore.setAutoReadFor(own, Boolean(known), true)
      else if (before) void autoReadStore.syncToBackend(own, true)
    } catch {
      // The switch stays as it is
    }
  },

  openGuide() {
    if (!autoReadStore.guideDone) autoReadStore.showGuide = true
  },
})
