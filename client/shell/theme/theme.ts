import { optionalText } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate } from '../../kit/time.ts'
import { callNative } from '../native/nativeBridge.ts'
import { dayOrNight, type SunTimes } from './dayNight.ts'
import { type DayNight, lookOf } from './look.ts'
import { defaultTheme, type ThemeRecord, themePresets } from './presets.ts'

export { type ThemeRecord, themePresets }

declare global {
  interface Window {
    /** True while a story page is open: stories always use the night look. */
    __storyNightLock?: boolean
    __forceDarkStatusBar?: boolean
    __statusBarColorOverride?: string | null
    __syncGlobalTheme: typeof syncDayNight
  }
}

interface CustomTheme {
  vars: Record<string, string>
  bgImage?: string
}

const DECIDE_EVERY_MS = 60_000
const MANUAL_MODE = 'theme_manualMode'
const SUN_TIMES = 'sun_times'
/** Read by the host page's first script, so that no light page flashes up at night. */
const LAST_MODE = 'theme_lastMode'

let themeId = defaultTheme.id
let customTheme: CustomTheme | undefined
/** A gradient or the address of a picture, for chats without a background of their own. */
let chatBackground: string | undefined
const listeners: ((theme: ThemeRecord) => void)[] = []
let written: string[] = []

function customThemeOf(stored: unknown): CustomTheme | undefined {
  const { vars, bgImage } = (stored ?? {}) as Record<string, unknown>
  if (typeof vars !== 'object' || vars === null) return undefined
  const sound = Object.entries(vars).filter(([name, value]) => name.startsWith('--') && optionalText(value))
  return { vars: Object.fromEntries(sound), bgImage: optionalText(bgImage) }
}

const readThemeValue = (name: string) => deviceStorage.json(`theme_${name}`)

function store(name: 'themeId' | 'customTheme' | 'chatBgImage', value: unknown) {
  const key = `theme_${name}` as const
  if (!deviceStorage.setJson(key, value)) console.error('[theme] 保存失败(可能超限)', key)
}

/** Earlier versions kept these values as stamped records under keys of their own. */
function moveOldValues() {
  if (deviceStorage.text('theme_themeId') !== undefined) return
  for (const name of ['themeId', 'customTheme', 'chatBgImage'] as const) {
    const oldKey = `zq_${name}`
    if (!deviceStorage.text(oldKey)) continue
    const record = deviceStorage.stamped(oldKey)
    if (record) store(name, record.data)
    deviceStorage.remove(oldKey)
  }
}

function themeInForce(): ThemeRecord {
  if (themeId === 'custom' && customTheme) {
    return { id: 'custom', name: '自定义', emoji: '🎨', vars: customTheme.vars }
  }
  return themePresets.find(({ id }) => id === themeId) ?? defaultTheme
}

export const getThemeId = () => themeId

/** Writes the theme in force into the document and tells the phone its bar colours. */
export function applyTheme() {
  const root = document.documentElement
  const look = lookOf({
    theme: themeInForce(),
    mode: root.dataset.theme === 'night' ? 'night' : 'day',
    picture: customTheme?.bgImage,
    chatBackground,
    darkBars: window.__forceDarkStatusBar,
    barColour: window.__statusBarColorOverride,
  })

  for (const name of written) if (!(name in look.variables)) root.style.removeProperty(name)
  for (const [name, value] of Object.entries(look.variables)) root.style.setProperty(name, value)
  written = Object.keys(look.variables)
  root.classList.toggle('dark-mode', look.isDark)
  if (look.tint) root.dataset.tint = look.tint
  else delete root.dataset.tint

  const mount = document.getElementById('app')
  if (mount) {
    mount.style.backgroundImage = look.chatImage
    mount.classList.toggle('has-chat-bg', look.hasBackdrop)
  }

  callNative('setStatusBarColor', look.bars.status)
  callNative('setNavigationBarColor', look.bars.navigation, look.bars.light)
}

/** Registers a listener for every change of theme or of day and night. Returns the function that removes it. */
export function onThemeChange(listener: (theme: ThemeRecord) => void): () => void {
  listeners.push(listener)
  return () => {
    const place = listeners.indexOf(listener)
    if (place >= 0) listeners.splice(place, 1)
  }
}

function notifyThemeListeners() {
  const theme = themeInForce()
  for (const listener of listeners.slice()) listener(theme)
}

export function setTheme(id: string) {
  themeId = id
  store('themeId', id)
  applyTheme()
  notifyThemeListeners()
}

/** The user's manual choice for today. A choice from another day has expired and is removed. */
export function manualMode(today = localDate()): DayNight | undefined {
  const { mode, date } = (deviceStorage.json(MANUAL_MODE) ?? {}) as Record<string, unknown>
  if ((mode === 'day' || mode === 'night') && date === today) return mode
  deviceStorage.remove(MANUAL_MODE)
  return undefined
}

function sunTimes(today: string): SunTimes | undefined {
  const { date, sunrise, sunset } = (deviceStorage.json(SUN_TIMES) ?? {}) as Record<string, unknown>
  if (date !== today || typeof sunrise !== 'string' || typeof sunset !== 'string') return undefined
  return { date, sunrise, sunset }
}

/** They take effect at the next decision. */
async function fetchSunTimes() {
  try {
    const reply = await fetch('/api/server/theme/sun-times', { cache: 'no-store' })
    const { code, date, sunrise, sunset, source } = (await reply.json()) as Record<string, unknown>
    if (code !== 0 || !sunrise || !sunset) return
    deviceStorage.setJson(SUN_TIMES, { date, sunrise, sunset, source: source || 'noaa' })
  } catch {
    // The seasons decide until the service answers
  }
}

function decideDayNight(): DayNight {
  if (window.__storyNightLock) return 'night'
  const now = new Date()
  const today = localDate(now)
  const chosen = manualMode(today)
  if (chosen) return chosen
  const sun = sunTimes(today)
  if (!sun) void fetchSunTimes()
  return dayOrNight(now, sun)
}

function setDayNight(mode: DayNight) {
  const { dataset } = document.documentElement
  if (dataset.theme === mode) return
  dataset.theme = mode
  deviceStorage.setText(LAST_MODE, mode)
  callNative('setNightMode', mode === 'night')
  applyTheme()
  notifyThemeListeners()
}

/** Decides day or night again and shows it when it changed. */
export const syncDayNight = () => setDayNight(decideDayNight())

/** Fixes day or night until the date changes; without a mode the sun decides again. */
export function setManualMode(mode?: DayNight) {
  if (mode) deviceStorage.setJson(MANUAL_MODE, { mode, date: localDate() })
  else deviceStorage.remove(MANUAL_MODE)
  // That preset is dark at any hour, and would hide the choice
  if (themeId === 'moonlight' && mode !== 'night') setTheme(defaultTheme.id)
  syncDayNight()
}

/** Prepares the look. Called once, before anything is drawn. */
export function startTheme() {
  moveOldValues()
  themeId = optionalText(readThemeValue('themeId')) ?? defaultTheme.id
  customTheme = customThemeOf(readThemeValue('customTheme'))
  chatBackground = optionalText(readThemeValue('chatBgImage'))
  window.__syncGlobalTheme = syncDayNight
  syncDayNight()
  setInterval(syncDayNight, DECIDE_EVERY_MS)
}
