/*
 * Turns a card's cover into CSS backgrounds, by two separate routes. A theme id goes through
 * `coverThemeOf`, which also falls back to `ink`, while the opener looks up its own gradients by
 * the id exactly as the card holds it.
 */
import type { StarSendKind } from '../../../../contract/money/coins.ts'
import { cssUrl } from '../../../kit/addresses.ts'
import type { StarCard } from './starCard.ts'

const theme = (id: string, blessing: string, english: string, tone: 'dark' | 'light', colours: string) => ({
  id,
  blessing,
  english,
  tone,
  background: `linear-gradient(145deg, ${colours})`,
})

const ink = theme('ink', '一切顺利', 'FOR YOU', 'dark', '#2B2B2B, #080808')
const themes = [
  ink,
  theme('stone', '万事胜意', 'BEST WISHES', 'dark', '#6B6B6B, #2C2C2C'),
  theme('paper', '平安喜乐', 'PEACE', 'light', '#F6F2E9, #DED7C9'),
  theme('mist', '来日可期', 'FUTURE', 'light', '#DCDCDC, #B1B1B1'),
  theme('oxblood', '恭喜发财', 'RED ENVELOPE', 'dark', '#4B2424, #1C0E0E'),
]

export type CoverTheme = typeof ink

/**
 * Ids that no theme carries, each led to one that exists. A Map finds nothing for a stored word
 * such as "constructor", where a plain object would.
 */
const earlierIds = new Map(
  Object.entries({ hong: 'ink', jin: 'stone', fen: 'paper', lan: 'mist', zi: 'ink', lv: 'stone' }),
)

/**
 * Transfers get the first four, so the order of `themes` matters: `oxblood` has to stay last to be
 * kept from them.
 */
export const themesFor = (kind: StarSendKind) => (kind === 'transfer' ? themes.slice(0, 4) : themes)

export function coverThemeOf(kind: StarSendKind, storedId: string): CoverTheme {
  const wanted = earlierIds.get(storedId) ?? storedId
  // Searching only the themes of this kind means that a transfer stored with `oxblood` gets `ink`.
  return themesFor(kind).find(({ id }) => id === wanted) ?? ink
}

export const pictureBackground = (address: string) => `${cssUrl(address)} center / cover no-repeat`

const HONG = '#4a1915 0%, #2a0f0d 48%, #150a09 100%'
const openerColours = new Map(
  Object.entries({
    jin: '#3a2c17 0%, #221a10 52%, #100c08 100%',
    fen: '#3a2522 0%, #221513 52%, #110b0a 100%',
    lan: '#1d2a33 0%, #121b22 52%, #0a1014 100%',
    zi: '#2a2234 0%, #1b1622 52%, #0e0b12 100%',
    lv: '#213029 0%, #15201b 52%, #0b1210 100%',
  }),
)

/**
 * A picture wins over the theme. An id without an entry here, such as `hong` or `ink`, gets the
 * `HONG` gradient.
 */
export const openerBackground = (cover: StarCard['cover']) =>
  cover?.img
    ? pictureBackground(cover.img)
    : `linear-gradient(155deg, ${openerColours.get(cover?.theme ?? '') ?? HONG})`
