// Where the blank book flies, and where its form lies.

import { clamp } from '../../../kit/numbers.ts'
import type { PageRect } from '../../book/messages.ts'
import type { Box } from '../preview/previewRules.ts'

/** The phone-wide frame that layers are drawn in: on a phone, the whole window. */
export const screenBox = (): Box =>
  (document.querySelector('.phone') ?? document.documentElement).getBoundingClientRect()

export function flightOrigin(tapped: Box | undefined, screen: Box): Box {
  if (tapped?.width) return tapped
  return {
    left: screen.left + screen.width / 2 - 36,
    top: screen.top + screen.height / 2 - 48,
    width: 72,
    height: 96,
  }
}

/** The flying book's place within the screen, and the way from there. */
export function flightFrom({ left, top, width, height }: Box, screen: Box) {
  const start = { left: left - screen.left, top: top - screen.top, width, height }
  return {
    start,
    x: screen.width / 2 - (start.left + width / 2),
    y: screen.height * 0.45 - (start.top + height / 2),
    scale: clamp(Math.min(0.42 * screen.width, 190) / width, 1.7, 2.9).toFixed(3),
  }
}

/** Inside the margins of the 3D book's left page; without one, a sheet in the middle of the screen. */
export function formBox(page: PageRect | undefined, screen: Box): Box {
  if (page) {
    const across = Math.min(0.085 * page.w, 28)
    const down = Math.min(0.05 * page.h, 30)
    return {
      left: page.x + across,
      top: page.y + down,
      width: page.w - 2 * across,
      height: page.h - 1.8 * down,
    }
  }
  const width = Math.min(0.9 * screen.width, 340)
  const height = width / 0.712
  return { left: (screen.width - width) / 2, top: Math.max(24, (screen.height - height) / 2), width, height }
}

export const boxStyle = ({ left, top, width, height }: Box) => ({
  left: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
})
