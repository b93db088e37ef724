/*
 * Scrolls a page on arrival and remembers its offset in the tab's storage while the user reads a
 * policy. openPolicy stores the offset before it leaves, and arrive uses it up on return.
 */
import { nextTick } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { tabStorage } from '../../kit/storage.ts'

const SCROLL_KEY = 'settings_scroll_top'

const sectionOfAnchor = new Map<unknown, string>([
  ['memory', 'memory'],
  ['creative', 'creative'],
  ['memory2', 'tier'],
])

/** Sets the initial scroll position: the section named in the link, else where the user left for a policy page. */
export function useScrollPlace(scroller: () => HTMLElement | null | undefined) {
  const router = useRouter()
  const { anchor } = useRoute().query
  const section = sectionOfAnchor.get(anchor)

  async function arrive() {
    // The sections exist in the document only after the render.
    await nextTick()
    if (section)
      scroller()?.querySelector(`#${section}`)?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    const page = scroller()
    // A link with an anchor, even an unknown one, leaves the stored offset unread.
    if (anchor || !page) return
    const offset = Number(tabStorage.text(SCROLL_KEY))
    tabStorage.remove(SCROLL_KEY)
    if (Number.isFinite(offset)) page.scrollTop = offset
  }

  function openPolicy(name: string) {
    tabStorage.setText(SCROLL_KEY, String(scroller()?.scrollTop ?? 0))
    return router.push(`/policy/${name}`)
  }

  return { section, arrive, openPolicy }
}
