import { onScopeDispose, ref } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { localDateTime } from '../../kit/time.ts'

const SEEN = 'rerev_moments_seen'
const FIRST_CHECK_MS = 5000
const CHECK_EVERY_MS = 60_000

/** True while the characters posted or answered something that the user hasn't seen. */
export const hasMomentsNews = ref(false)

declare global {
  interface Window {
    /** The moments page calls it when it is opened. */
    __momentsMarkSeen?: () => void
  }
}

function markSeen() {
  deviceStorage.setText(SEEN, localDateTime())
  hasMomentsNews.value = false
}

async function checkMomentsUnread() {
  const since = deviceStorage.text(SEEN) ?? '2000-01-01 00:00:00'
  try {
    const response = await fetch(`/api/moments/unread?since=${encodeURIComponent(since)}`)
    if (!response.ok) return
    const { has_unread }: { has_unread?: unknown } = await response.json()
    // Ignore the response if the feed was marked as seen meanwhile
    if ((deviceStorage.text(SEEN) ?? '2000-01-01 00:00:00') === since)
      hasMomentsNews.value = has_unread === true
  } catch {
    // The dot stays as it is until the next check
  }
}

/** Looks for news every minute, also while another screen is shown. */
export function watchMoments() {
  window.__momentsMarkSeen = markSeen
  const first = setTimeout(() => void checkMomentsUnread(), FIRST_CHECK_MS)
  const every = setInterval(() => void checkMomentsUnread(), CHECK_EVERY_MS)
  onScopeDispose(() => {
    clearTimeout(first)
    clearInterval(every)
  })
}
