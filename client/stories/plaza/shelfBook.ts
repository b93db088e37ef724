// A book of the story plaza, and the words that go with its kind.
import { firstCharacters } from '../../kit/firstCharacter.ts'

/**
 * `as const` keeps the keys as literal types, from which `ShelfKind` is made. A new shelf
 * therefore needs an entry in `takes` too, which is indexed by that type.
 */
export const storyShelves = [
  {
    key: 'original',
    number: '01',
    name: '原创世界',
    description: '一篇一篇原创故事；多篇攒起来，才成一个世界',
  },
  { key: 'fanfic', number: '02', name: '同人续写', description: '从别人停下的那一句，接着往下写' },
  { key: 'god', number: '03', name: '附身局', description: '你不在戏里，借在场人的嘴说话' },
  { key: 'ensemble', number: '04', name: '群像剧', description: '一栋楼，几户人家，几条线一起走' },
] as const

export type ShelfKind = (typeof storyShelves)[number]['key']

export interface ShelfBook {
  id: string
  kind: ShelfKind
  source: 'official' | 'upload' | 'seed'
  /** The user's own upload. */
  isOwn?: boolean
  title: string
  tagline: string
  intro: string
  /** The lines of the story's route. */
  flow: string[]
  cast: string[]
  tags: string[]
  badge: string
  /** A picture's address, or a gradient or colour. */
  cover?: string
  cover_url?: string
  audio_url?: string
  audio_name?: string
  ambient_scene?: string
  ambient_seed?: string
  /** Epoch seconds. */
  created_at?: number
  /** The passage that a fanfic continues. */
  content?: string
}

/**
 * A kind without a shelf is called "故事".
 */
export const shelfName = (kind: string) => storyShelves.find(({ key }) => key === kind)?.name ?? '故事'

/**
 * The first shelf is named after a world, which doesn't fit a single book, so that kind has its
 * own word.
 */
export const kindLabel = (kind: string) => (kind === 'original' ? '原创故事' : shelfName(kind))

/**
 * A missing `isOwn` reads as the house's book, so whoever builds a `ShelfBook` has to set it for
 * the user's uploads.
 */
export const sourceLabel = ({ isOwn }: Pick<ShelfBook, 'isOwn'>) => (isOwn ? '你放上去的' : '馆藏')

/**
 * The kind decides first, then the source; the book's own badge counts for the remaining
 * originals. Its first part is cut to four characters: "民国悬疑长篇·完" becomes "民国悬疑", and an empty
 * badge "原创".
 */
export function badgeLabel({ kind, source, badge }: ShelfBook): string {
  if (kind === 'god') return '附身'
  if (kind === 'ensemble') return '群像'
  if (kind === 'fanfic') return source === 'upload' ? '续写' : '可续写'
  if (source === 'upload') return kind === 'original' ? '原创' : '故事'
  const [firstPart = ''] = badge.split(/[·,，]/)
  return firstCharacters(firstPart, 4) || '原创'
}

const takes = {
  fanfic: {
    label: '从这段往下写',
    note: '会把这段原文带回续写表单，放在你的「我的书房」里；不会替你直接生成一篇。',
  },
  god: {
    label: '进这间屋',
    note: '进屋后会放进「我的书房」的「从广场带回」书架。真相仍藏在这间屋子里，不会提前给你。',
  },
  ensemble: {
    label: '开一局群像',
    note: '会开成一局群像剧，放进「从广场带回」书架。别人的更新不会覆盖你手里的这一本。',
  },
  original: {
    label: '带走这个故事',
    note: '会放进「我的书房」的「从广场带回」书架。带走的是故事，不会覆盖别人原来那一本。',
  },
}

/**
 * `Object.hasOwn` keeps inherited names such as "constructor" from being found. Any unknown kind
 * gets the words of an original.
 */
const takeOf = (kind: string) => takes[Object.hasOwn(takes, kind) ? (kind as ShelfKind) : 'original']

export const takeLabel = (kind: string) => takeOf(kind).label

export const takeNote = (kind: string) => takeOf(kind).note
