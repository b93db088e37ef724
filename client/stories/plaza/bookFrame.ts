// The address of the 3D book page for a book.
import { sourceLabel } from './shelfBook.ts'

export interface FramedItem {
  title?: string
  tagline?: string
  intro?: string
  cover?: string
  cover_url?: string
  isOwn?: boolean
}

interface FrameOptions {
  cta: string
  edit: boolean
  forceBlank: boolean
}

/** The item's picture, unless it is a gradient or a colour. */
export function framePicture({ cover_url, cover }: FramedItem) {
  const picture = cover_url || cover || ''
  return /^(https?:|data:|blob:|\/|\.\/)/.test(picture) ? picture : ''
}

export function frameAddress(item: FramedItem, picture: string, { cta, edit, forceBlank }: FrameOptions) {
  const query = new URLSearchParams({
    embed: '1',
    autoopen: edit ? '0' : '1',
    t: item.title || '无题',
    g: item.tagline ?? '',
    i: (item.intro ?? '').slice(0, 420),
    n: '翻开这一页，故事才开始',
    kick: 'vu · 故事广场',
    cap: `故事配图 · ${sourceLabel(item)}`,
    cta,
  })
  if (picture) query.set('cover', picture)
  if (forceBlank || !(item.intro || item.cover_url || item.cover)) query.set('mode', 'blank')
  if (edit) for (const flag of ['edit', 'open']) query.set(flag, '1')
  return `/plaza-book.html?${query}`
}

let hasWebGl = false

/** Only a yes is remembered: a context can also be refused for a while. */
export function canDraw3d() {
  if (hasWebGl) return true
  const context = document.createElement('canvas').getContext('webgl2')
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  hasWebGl = Boolean(context)
  return hasWebGl
}
