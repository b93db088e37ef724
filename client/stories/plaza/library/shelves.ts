// How presets, rooms, uploads and seed books become the books on the four shelves.
import { idOf, listOf, numberOf, oneOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { storyKinds } from '../../../../contract/play/storyPlaza.ts'
import { DAY_MS } from '../../../kit/time.ts'
import { coverAddress, pickStoryCover, presetCover, resolveStoryCover } from '../../plazaCovers.ts'
import { seedFanficBooks } from '../seedBooks.ts'
import type { ShelfBook, ShelfKind } from '../shelfBook.ts'

export type Shelves = Record<ShelfKind, ShelfBook[]>

const NEW_FOR_MS = 7 * DAY_MS

/** Blank entries go; the others stay as they are. */
export const cleanList = (list: unknown) => listOf(list, idOf).filter((entry) => entry.trim())

/**
 * Intro and flow are passed in because presets and uploads keep them under different names.
 * Without an intro the tagline stands in, so a book with either has something to show.
 */
function commonFields(record: Record<string, unknown>, intro: unknown, flow: unknown) {
  const tagline = textOf(record.tagline)
  return {
    id: idOf(record.id),
    title: textOf(record.title),
    tagline,
    intro: textOf(intro) || tagline,
    flow: cleanList(flow),
    cast: cleanList(record.cast),
    tags: cleanList(record.tags),
    cover_url: textOf(record.cover_url),
    ambient_scene: textOf(record.ambient_scene),
    ambient_seed: textOf(record.ambient_seed),
  }
}

/**
 * The id 'block' alone goes to the ensemble shelf; other presets are originals. The badge replaces
 * the preset's own tags, and a blank badge leaves none. A cover known for the id wins over the one
 * in the record.
 */
function presetBook(preset: unknown): ShelfBook {
  const record = recordOf(preset)
  const fields = commonFields(record, record.story_intro, record.story_flow)
  const badge = textOf(record.badge)
  return {
    ...fields,
    kind: fields.id === 'block' ? 'ensemble' : 'original',
    source: 'official',
    badge,
    tags: cleanList([badge]),
    cover: presetCover(fields.id) || textOf(record.cover),
  }
}

/**
 * Rooms are read like presets, then kind, tags and badge are overwritten; the source stays
 * 'official'.
 */
const roomBook = (room: unknown): ShelfBook => ({
  ...presetBook(room),
  kind: 'god',
  tags: ['附身局'],
  badge: '附身',
})

/** Undefined for an upload that belongs on none of the shelves. */
export function uploadBook(upload: unknown): ShelfBook | undefined {
  const record = recordOf(upload)
  const kind = oneOf(record.kind, storyKinds)
  // A book without a known kind would match no shelf, so it is left out before the other fields
  // are read.
  if (!kind) return
  return {
    ...commonFields(record, record.intro, record.flow),
    kind,
    source: 'upload',
    isOwn: record.is_own !== false, // A service may not tell
    badge: '新',
    cover: textOf(record.cover_url),
    audio_url: textOf(record.audio_url),
    audio_name: textOf(record.audio_name),
    created_at: numberOf(record.created_at, 0),
    content: textOf(record.content),
  }
}

/**
 * Built once when the module loads, and the same objects go into each filling, so they must not be
 * changed in place.
 */
const seedBooks = seedFanficBooks.map(
  (seed): ShelfBook => ({
    ...seed,
    kind: 'fanfic',
    source: 'seed',
    badge: '可续写',
    cover: presetCover(seed.id),
  }),
)

export function fillShelves(presets: unknown[], rooms: unknown[], uploads: unknown[]): Shelves {
  // Filtering keeps this order, so on each shelf uploads come before presets, rooms and seeds.
  // That agrees with putFirst, which sets a newly saved book at the front.
  const books = [
    ...listOf(uploads, uploadBook),
    ...presets.map(presetBook),
    ...rooms.map(roomBook),
    ...seedBooks,
  ]
  const shelf = (key: ShelfKind) => books.filter(({ kind }) => kind === key)
  return {
    original: shelf('original'),
    fanfic: shelf('fanfic'),
    god: shelf('god'),
    ensemble: shelf('ensemble'),
  }
}

/** A picture's address, a gradient or a colour; empty for none. */
export const coverOf = (book: ShelfBook) =>
  coverAddress(book.cover_url || book.cover || pickStoryCover(book) || resolveStoryCover(book))

export function isNewBook({ id, source, created_at = 0 }: ShelfBook, justSavedId: string, now: number) {
  // An empty justSavedId means that nothing was just saved, and must not match a book whose id is
  // empty.
  if (justSavedId && id === justSavedId) return true
  // created_at is in seconds and now in milliseconds. An upload at 1,000,000 s is new until
  // 1,604,800,000 ms, seven days on. A time of 0 means unknown and is not new.
  return source === 'upload' && created_at > 0 && now - created_at * 1000 < NEW_FOR_MS
}
