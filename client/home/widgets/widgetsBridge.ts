/*
 * Gives the widget catalogue one object through which it reaches the desk, the notices, the
 * weather and the shared audio. Placing and restoring go through functions on `window` that may be
 * absent, and what they throw ends as a toast or a console warning. Weather differs: without
 * consent, a position or a forecast its promise rejects, so the caller has to handle that.
 */
import { numberOf, optionalNumber } from '../../../contract/fields.ts'
import { getSharedAudioTrack, sharedAudioElement } from '../../media/music/sharedAudio.ts'
import { hasAgreed } from '../../shell/compliance/consentLog.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { askForecast, askPosition, catalogueCondition, type Position } from '../weather.ts'
import type { WidgetsBridge } from './catalogue/bridge.ts'
import { getCountdownDate } from './fun/countdown.ts'
import { puzzlePictures } from './puzzlePictures.ts'

const browserPosition = () =>
  new Promise<Position>((resolve, reject) => {
    if (!navigator.geolocation) return reject(new Error('no geolocation'))
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      () => reject(new Error('no location')),
      { timeout: 8000 },
    )
  })

function refuse(text: string) {
  showToast(text, 'error')
  return { ok: false } as const
}

export const widgetsBridge: WidgetsBridge = {
  pinWidget({ size = '2×2', page = 1, name = '' } = {}) {
    if (!window.__addDesktopWidget) return refuse('桌面组件暂不可用')
    try {
      const answer = window.__addDesktopWidget({ size, page, name })
      // A full page is the one refusal explained here; another answer without `ok` goes back with
      // no toast.
      if (!answer.ok && answer.full) showToast('该页已满，换一页再放', 'error')
      return answer
    } catch {
      return refuse('放置失败')
    }
  },
  restoreDesktop() {
    try {
      return window.__restoreDefaultIcons?.()
    } catch (failure) {
      console.warn('The default icons were not restored', failure)
      return undefined
    }
  },
  toast: (text) => showToast(text, 'info'),
  async getWeather() {
    // Comes first, so that no position is asked for without consent.
    if (!hasAgreed('location_precise')) throw new Error('no consent')
    const position = askPosition({ mayAskPermission: false }) ?? (await browserPosition())
    const current = await askForecast(position, 'temperature_2m,weather_code,wind_speed_10m')
    const degrees = optionalNumber(current?.temperature_2m)
    // A missing temperature shows a dash, not 0. Wind speed is divided by 8, rounded and kept at 1
    // or more: 20 gives 3, and 3 gives 1.
    return {
      weather: catalogueCondition(numberOf(current?.weather_code)),
      temperature: degrees === undefined ? '—' : Math.round(degrees),
      windpower: Math.max(1, Math.round(numberOf(current?.wind_speed_10m) / 8)),
    }
  },
  getCountdownDate,
  getPuzzleCover: () => puzzlePictures[0] ?? '',
  getSharedAudio: () => sharedAudioElement,
  getSharedCurrentTrack: getSharedAudioTrack,
}
