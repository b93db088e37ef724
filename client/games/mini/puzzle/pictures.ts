/*
 * Supplies the puzzle's pictures as addresses: usable ones from the stored album, or else
 * gradients built here as SVG data URLs. The gradients are made once on loading and always come
 * out as the same strings, which lets `isBuiltIn` recognise one from a saved game by plain
 * comparison.
 */
import { listOf, numberOf, recordOf } from '../../../../contract/fields.ts'
import { safeAddress } from '../../../kit/addresses.ts'

const MOST_FROM_ALBUM = 40

/**
 * Two gradient colours and a point. The point places three circles: on itself, mirrored with x and
 * y swapped, and at half its distance from the corner.
 */
const designs: [from: string, to: string, x: number, y: number][] = [
  ['#f8b195', '#f67280', 120, 360],
  ['#355c7d', '#6c5b7b', 360, 120],
  ['#43cea2', '#185a9d', 120, 120],
  ['#ff9966', '#ff5e62', 380, 380],
  ['#7f7fd5', '#91eae4', 120, 380],
  ['#f7971e', '#ffd200', 380, 120],
  ['#4b6cb7', '#182848', 240, 240],
  ['#e96443', '#904e95', 120, 240],
  ['#00b4db', '#0083b0', 380, 240],
  ['#56ab2f', '#a8e063', 240, 120],
  ['#8e9eab', '#eef2f3', 240, 380],
  ['#d31027', '#ea384d', 380, 60],
]

const builtInPictures = designs.map(([from, to, x, y]) => {
  const svg = [
    '<svg xmlns="http://www.w3.org/2000/svg" width="480" height="480" viewBox="0 0 480 480">',
    `<linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`,
    '<rect width="480" height="480" fill="url(#g)"/>',
    `<circle cx="${x}" cy="${y}" r="90" fill="#fff" opacity=".3"/>`,
    `<circle cx="${y}" cy="${x}" r="54" fill="#fff" opacity=".22"/>`,
    `<circle cx="${x / 2}" cy="${y / 2}" r="34" opacity=".12"/>`,
    '</svg>',
  ]
  // Encoding is needed because a bare # in the colours would end the data and start a fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg.join(''))}`
})

export const isBuiltIn = (picture: string) => builtInPictures.includes(picture)

/** The newest pictures of the stored album, or the built-in ones when it has none. */
export function pictureCandidates(album: unknown): string[] {
  const own = listOf(album, recordOf)
    .sort((a, b) => numberOf(b.timestamp, 0) - numberOf(a.timestamp, 0))
    .flatMap(({ imageUrl }) => safeAddress(imageUrl, 'picture') ?? [])
  // The limit comes after unusable addresses are dropped, so they take no places.
  return own.length > 0 ? own.slice(0, MOST_FROM_ALBUM) : builtInPictures
}
