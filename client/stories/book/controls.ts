// The page's elements, and what its buttons and lines show.
import type { BookMode, PlazaBookQuery } from './query.ts'

const TOAST_MS = 1600

export function element(id: string) {
  const found = document.getElementById(id)
  // Fails with the id's name, so that a mismatch with the page's markup shows at once.
  if (!found) throw new Error(`The book page has no #${id}`)
  return found
}

export const onTap = (id: string, action: () => void) => element(id).addEventListener('click', action)

export function setText(id: string, text: string) {
  element(id).textContent = text
}

export function labelMainButton(isOpen: boolean) {
  // The button names what a press will do, not the present state.
  setText('main', isOpen ? '合上' : '翻开')
  element('main').classList.toggle('emphasised', !isOpen)
}

export function syncHint(view: {
  isOpen: boolean
  isNear: boolean
  isTurning: boolean
  isEmbedded: boolean
}) {
  const { isOpen, isNear } = view
  const whileOpen = isNear ? '点一下，退回全景' : '点书页，凑近读'
  setText('hint', isOpen ? whileOpen : '点一下书，翻开')
  // Transparent rather than hidden during a turn, so the line keeps its place.
  element('hint').style.opacity = view.isTurning ? '0' : isOpen ? '0.85' : '1'
  setText('near', isNear ? '全景' : '近读')
  element('near').toggleAttribute('disabled', !isOpen)
  // Taking needs both an open book and an embedding page.
  element('take').hidden = !(isOpen && view.isEmbedded)
}

export function markMode(mode: BookMode) {
  // The two modes double as the ids of their buttons.
  for (const half of ['story', 'blank']) element(half).setAttribute('aria-pressed', String(half === mode))
  element('write').hidden = mode !== 'blank'
}

let toastTimer: ReturnType<typeof setTimeout> | undefined

export function toast(text: string) {
  setText('toast', text)
  // Without this, a toast shown 1000 ms after another would be emptied by the first one's timer
  // after only 600 ms.
  clearTimeout(toastTimer)
  toastTimer = setTimeout(() => setText('toast', ''), TOAST_MS)
}

/** When the book can't be drawn, its texts can still be read, and it can be taken. */
export function showFlatPage({ story, edit, embed }: PlazaBookQuery) {
  setText('flat', [story.title, story.tagline, story.intro].filter(Boolean).join('\n\n'))
  element('flat').hidden = edit
  element('take').hidden = !embed
  for (const id of ['canvas', 'main', 'near', 'slow']) element(id).hidden = true
}
