import { clamp } from '../../../kit/numbers.ts'
import { pickAmbientScene } from '../../ambient/ambientScenes.ts'
import type { ShelfBook } from '../shelfBook.ts'

export const SHUT_AT_FRONT = -2
export const TITLE_SPREAD = -1
export const INTRO_SPREAD = 0
export const SHUT_AT_BACK = 3

export type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

export interface CloseFlight {
  x: number
  y: number
  scale: number
}

export function positionName(position: number): string {
  return ['封面', '扉页', '故事介绍', '路线 · 人物'][Math.max(0, position - SHUT_AT_FRONT)] ?? '落款'
}

const centreOf = (box: Box) => ({ x: box.left + box.width / 2, y: box.top + box.height / 2 })

/** The transform of the open book that puts the flat book inside it back where it came from. */
export function closeFlightOf(open?: Box, flat?: Box, origin?: Box): CloseFlight {
  if (!open || !origin) return { x: 0, y: 120, scale: 0.16 }
  const width = flat?.width || (open.width / 2) * 1.56
  const scale = clamp(origin.width / Math.max(1, width), 0.1, 0.46)
  const from = centreOf(open)
  const inner = centreOf(flat ?? open)
  const to = centreOf(origin)
  return {
    x: to.x - from.x - (inner.x - from.x) * scale,
    y: to.y - from.y - (inner.y - from.y) * scale,
    scale,
  }
}

/** The name of the music that the story will bring along, or nothing when it has none. */
export function ambientLabelOf(book: ShelfBook): string {
  const detail = [book.title, book.tagline, book.intro].filter(Boolean).join(' ')
  const pick = pickAmbientScene(
    { ambient_scene: book.ambient_scene, detail },
    { seed: book.ambient_seed || book.id },
  )
  return pick.track ? pick.label : ''
}
