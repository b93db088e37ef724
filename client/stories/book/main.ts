// The page that shows one story as a hardback in 3D: by itself, or in a frame of the story plaza.
import { prefersReducedMotion } from '../../kit/reducedMotion.ts'
import { element, onTap, setText, showFlatPage } from './controls.ts'
import defaultCover from './default-cover.webp?inline'
import { postToHost } from './messages.ts'
import type { BookMotion } from './motion.ts'
import { readBookQuery } from './query.ts'
import { type BookStage, buildStage } from './stage.ts'
import { bookViewer } from './viewer.ts'

declare global {
  interface Window {
    BOOK_ART?: { cover: string }
    __BOOK__?: ReturnType<typeof bookViewer>['remote']
  }
}

const query = readBookQuery(location.search)
const opening = query.edit ? 1 : query.p
const state: BookMotion = { p: opening, camP: opening, slow: query.slow, isInstant: prefersReducedMotion() }
window.BOOK_ART = { cover: defaultCover }

function loadPicture(address: string) {
  return new Promise<HTMLImageElement | undefined>((resolve) => {
    const picture = new Image()
    picture.crossOrigin = 'anonymous' // Else a picture of another origin taints the canvas, which then can't be a texture
    picture.onload = () => resolve(picture)
    picture.onerror = () => resolve(undefined)
    picture.src = address
  })
}

function showDiagnostics(stage: BookStage) {
  if (query.dbg) {
    const { clientWidth, clientHeight } = element('stage')
    const sizes = `win ${innerWidth}x${innerHeight} stage ${clientWidth}x${clientHeight}`
    setText('status', `${sizes} dpr ${devicePixelRatio} body ${document.body.clientWidth}`)
  }
  if (!query.dbgdump) return
  element('dump').hidden = false
  setTimeout(() => setText('dump', stage.describeParts()), 900)
}

function reportPageRect(stage: BookStage) {
  const postRect = () => postToHost({ type: 'book3d-rect', rect: stage.leftPageRect() })
  setTimeout(postRect, 80)
  setTimeout(postRect, 600)
  addEventListener('resize', postRect)
}

async function showBook() {
  const stage = buildStage(element('canvas') as HTMLCanvasElement, query, state)
  const viewer = bookViewer(stage, query, state)
  const picture = loadPicture(query.cover || defaultCover)
  showDiagnostics(stage)
  window.__BOOK__ = viewer.remote
  if (query.edit) reportPageRect(stage)
  addEventListener('pagehide', ({ persisted }) => persisted || viewer.stop())
  viewer.start(await picture)
}

element('canvas').setAttribute(
  'aria-label',
  `${query.story.title} ${query.story.tagline} ${query.story.intro}`,
)
setText('take', query.cta)
if (query.edit) for (const id of ['dock', 'close', 'hint']) element(id).hidden = true
if (query.embed) {
  // Wired at once, so that a slow picture doesn't keep the reader in the frame
  onTap('close', () => postToHost({ type: 'book3d-close' }))
  onTap('take', () => postToHost({ type: 'book3d-take' }))
  // While the frame has the focus, the host doesn't hear the key
  addEventListener('keydown', ({ key }) => key === 'Escape' && postToHost({ type: 'book3d-close' }))
}
showBook().catch(() => showFlatPage(query))
