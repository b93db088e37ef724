/*
 * Keeps the state and actions that the binding pages of both channels share: consent, the QR
 * image, the role picker, the one-time tip and a countdown. The channel's own code makes the
 * requests and writes their results into `page`. The countdown only falls to 0 here; what an
 * expired code leads to is decided by the caller.
 */
import { renderSVG } from 'uqr'
import { reactive } from 'vue'
import type { ChannelKind, ChannelRole } from '../../contract/account/channels.ts'
import { useEvery } from '../kit/useEvery.ts'
import {
  hasChannelConsent,
  markPanelTipSeen,
  mayConsent,
  panelTipSeen,
  recordChannelConsent,
} from './consent/consent.ts'

/** What the pages of both channels hold and do alike. */
export function useBindPage(channel: ChannelKind) {
  const page = reactive({
    error: '',
    roles: [] as ChannelRole[],
    selected: '',
    isPicking: false,
    hasAgreed: hasChannelConsent(channel),
    isStarting: false,
    qrImage: '',
    /** What `qrImage` encodes. */
    qrContent: '',
    countdown: 0,
    isSuccessOpen: false,
    isTipOpen: false,

    agree() {
      if (!mayConsent()) return
      page.hasAgreed = true
      recordChannelConsent(channel)
    },

    /** Asked before a code is made; says why not. */
    checkConsent() {
      if (!page.hasAgreed && !hasChannelConsent(channel)) {
        page.error = '请先阅读并勾选下面的知情同意'
        return false
      }
      return mayConsent()
    },

    /** Polls bring the same content again and again; it is drawn once. */
    drawLoginQr(content: string) {
      if (!content || content === page.qrContent) return
      try {
        const svg = renderSVG(content, { ecc: 'M', pixelSize: 8, border: 4 })
        page.qrImage = `data:image/svg+xml,${encodeURIComponent(svg)}`
        // Set only after a successful drawing, so content that failed is tried again when it next
        // arrives.
        page.qrContent = content
      } catch {
        page.error = '二维码渲染失败'
      }
    },

    clearQr() {
      page.qrImage = ''
      page.qrContent = ''
    },

    togglePicker(boundSlug: string) {
      page.isPicking = !page.isPicking
      // Opening starts from the bound role; closing leaves the last pick alone.
      if (page.isPicking) page.selected = boundSlug
    },

    showPanelTipOnce() {
      if (panelTipSeen()) return
      // The mark has no channel in it, so a tip shown for one channel isn't shown for the other.
      markPanelTipSeen()
      page.isTipOpen = true
    },
  })

  useEvery(1000, () => {
    if (page.countdown > 0) page.countdown--
  })
  return page
}
