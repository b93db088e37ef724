// The pictures of the story screens, and which cover a story shows. They are drawn by tools/art/storyCovers.mjs.
import type { CoverFields } from '../../contract/play/story.ts'
import { cssUrl } from '../kit/addresses.ts'

const picture = (file: string) => `/assets/${file}.webp`

export const plazaPagePictures = {
  gate: picture('gate-bg'),
  portalClosed: picture('portal-closed'),
  portalOpen: picture('portal-open'),
  blankBook: picture('blank-book'),
  library: picture('library-bg'),
}
export const plazaGatePicture = plazaPagePictures.gate
export const blankBookPicture = plazaPagePictures.blankBook

const namedAsTheirFile = [
  'ferry',
  'nightshift',
  'paper_shop',
  'photo_studio',
  'sugar_shop',
  'escort',
  'lighthouse',
  'block',
  'raid_hostel',
  'night_store',
  'opera_backstage',
  'clinic_night',
  'redbean',
  'half_table',
  'eldritch',
]

const storyCoverMap: Record<string, string> = {
  ...Object.fromEntries(namedAsTheirFile.map((id) => [id, picture(id)])),
  'fan-ferry': picture('fanferry'),
  'fan-night': picture('fannight'),
  'fan-paper': picture('fanpaper'),
}

const horrorTitlePattern = /克苏鲁|旧神|深潜|邪神|怪谈|诡事|诡书|恐怖|惊悚|邪典/

const titleCoverRules: [RegExp, string][] = [
  [/渡船/, 'ferry'],
  [/夜班/, 'nightshift'],
  [/纸扎/, 'paper_shop'],
  [/照相馆/, 'photo_studio'],
  [/糖水/, 'sugar_shop'],
  [/镖/, 'escort'],
  [/灯塔/, 'lighthouse'],
  [/六户|二楼/, 'block'],
  [/红豆沙/, 'redbean'],
  [/隔桌/, 'half_table'],
  [/门诊|医院|输液/, 'clinic_night'],
]

interface Covered extends CoverFields {
  id?: string
  title?: string
  world?: { preset_id?: string }
}

export const presetCover = (id = '') => (Object.hasOwn(storyCoverMap, id) && storyCoverMap[id]) || ''
const horror = (title = '') => (horrorTitlePattern.test(title) ? picture('eldritch') : '')

/** The short picker, for plaza books: a known id goes before a horror title. */
export const pickStoryCover = (story?: Covered | null) =>
  story ? story.cover_url || presetCover(story.id) || horror(story.title) : ''

/** The cover of any story record: a horror title goes before a known id. Draw it through `coverBackground`. */
export function resolveStoryCover(story?: Covered | null): string {
  if (!story) return ''
  const { cover_url, cover = '', preset_id, world, id, title = '' } = story
  return (
    cover_url ||
    (/^(data:|https?:|blob:|url\()/.test(cover) ? cover : '') ||
    horror(title) ||
    presetCover(preset_id || world?.preset_id || id) ||
    presetCover(titleCoverRules.find(([pattern]) => pattern.test(title))?.[1])
  )
}

/** The address within a cover that is written as "url(…)". */
export const coverAddress = (cover: string) => /^url\(["']?(.*?)["']?\)$/.exec(cover)?.[1] ?? cover

/** A value for `background-image`. Covers come from other users, too, so the address is checked and quoted. */
export const coverBackground = (cover: string) => cssUrl(coverAddress(cover))
