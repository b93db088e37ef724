// Turns the prizes of a machine into the toys of the widget.
import type { ActivityPrize } from '../draws/prizes.ts'
import { DEFAULT_ACCENT, type Toy } from './widget/toys.ts'

export const BLANK_TOY = 'p_none'
const TILE_COLOUR = '#f5eee8'
const SPARE_ICONS = ['🧸', '🐰', '🐱', '🐶']

export const toyOfPrize = (index: number) => `p${index}`
export const prizeOfToy = (toy = '') => Number(/^p(\d+)$/.exec(toy)?.[1] ?? 0)
export const blankPrizeIndex = (prizes: ActivityPrize[]) =>
  prizes.findIndex(({ type }) => !type || type === 'none')

/** A picture address for an emoji on a coloured square. Both come from the cloud service, and go into markup. */
export function emojiTile(emoji = '', background = '') {
  const fill = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(background) ? background : TILE_COLOUR
  // Character references also keep half a surrogate pair from making the encoding throw
  const text = (emoji || '🧸').replace(/[&<>"'\p{Surrogate}]/gu, (char) => `&#${char.charCodeAt(0)};`)
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 96 96">' +
    `<rect width="96" height="96" rx="14" fill="${fill}"/>` +
    `<text x="48" y="60" font-size="44" text-anchor="middle">${text}</text></svg>`
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
}

export function toysOf(prizes: ActivityPrize[], mode: string): (Toy & { image: string })[] {
  const toys = prizes.map(({ name, color, image, icon }, index) => ({
    toy: toyOfPrize(index),
    label: (name || `玩具${index + 1}`).slice(0, 4),
    accent: color || DEFAULT_ACCENT,
    w: 84 + ((13 * index) % 18),
    image: image || emojiTile(icon || SPARE_ICONS[index % SPARE_ICONS.length], color),
  }))
  // A lost game also needs a toy for the claw to lift
  if (mode === 'auto' && toys.length && blankPrizeIndex(prizes) < 0)
    toys.push({
      toy: BLANK_TOY,
      label: '谢谢参与',
      accent: '#95A5A6',
      w: 76,
      image: emojiTile('🙈', '#eceff3'),
    })
  return toys
}
