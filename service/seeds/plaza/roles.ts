/*
 * Turns a CSV table, bundled as text, into the first roles of the plaza and saves them in the
 * catalogue. Parsing and mapping need only the table and a time, and only the last function
 * touches the store. It reads the clock once, so the ages of all roles are counted from the same
 * moment. When the settings ask for a longer plaza, numbered copies follow the real roles.
 */
import { parse } from 'csv-parse/sync'
import { type RoleVoice, roleFolder } from '../../../contract/characters/plaza.ts'
import type { Service } from '../../service.ts'
import { type NewRole, plazaRoles } from '../../store/characters/plazaRoles.ts'
import { DAY_MS } from '../../time.ts'
import table from './roles.csv?raw'

type Column =
  'id' | 'name' | 'gender' | 'age' | 'identity' | 'tags' | 'author' | 'collection' | 'price' | 'voice'
type TextColumn = 'downloads' | 'days' | 'intro' | 'greeting' | 'appearance' | 'backstory'
/**
 * The parser takes the keys from the table's header row and leaves the cells as strings, so
 * `downloads`, `days` and `price` need `Number` later. The type is only asserted: a renamed header
 * compiles and yields undefined.
 */
type Row = Record<Column | TextColumn, string>

/** The client ships posters for these; tools/art/plazaPosters.mjs draws them. */
export const withPoster = ['shenzhaoxue', 'wenye', 'xiazhi', 'luzhiwei']

/** Voices of the voice square; any other name in the table is a preset. */
const madeVoices: Record<string, Omit<RoleVoice, 'id'>> = {
  voice_radio: { name: '深夜电台', source: 'voicedesign' },
  voice_catnap: { name: '午后的猫', source: 'voicedesign' },
  voice_soda: { name: '橘子汽水', source: 'voicedesign' },
  voice_bookshop: { name: '旧书店老板', source: 'clone' },
  voice_senior: { name: '图书馆学姐', source: 'clone' },
  voice_courtside: { name: '球场边的他', source: 'clone' },
}

/**
 * Needs the whole list of authors, since an author's id is the place in it: the first one is
 * `vu-1`. A row with a new author put near the top therefore shifts the ids of those after it.
 */
function roleOf(row: Row, authors: string[], now: number): NewRole {
  const { name, gender, age, identity, intro, greeting, appearance, backstory, collection } = row
  const publicId = `vu-${row.id}`
  const folder = roleFolder(publicId)
  // Tags must be separated by exactly one space; a doubled space would give an empty tag.
  const tags = row.tags.split(' ')
  // The spread comes last so that a made voice replaces the name and source: `voice_radio` keeps
  // its id but is named 深夜电台. For a preset the lookup is undefined, which spreads to nothing. An
  // empty cell means no voice.
  const voice = row.voice
    ? { id: row.voice, name: row.voice, source: 'preset', ...madeVoices[row.voice] }
    : null
  // Likes are a steady 10% to 50% of the downloads, varied by the length of the backstory: with
  // 1000 downloads and 100 characters, 100 % 7 is 2, so the share is 0.1 + 2 / 15 and the result
  // 233. Without a voice, `listing.voice` is an empty string while `data.voice` is null.
  return {
    publicId,
    account: null,
    author: `vu-${authors.indexOf(row.author) + 1}`,
    review: { status: 'approved', reason: '' },
    createdAt: now - Number(row.days) * DAY_MS,
    downloads: Number(row.downloads),
    likes: Math.round(Number(row.downloads) * (0.1 + (backstory.length % 7) / 15)),
    listing: {
      name,
      intro,
      tags,
      collection,
      creator_name: row.author,
      avatar: `${folder}/avatar.jpg`,
      background: withPoster.includes(row.id) ? `plaza-posters/${row.id}-bg.jpg` : '',
      chat_background: '',
      price: Number(row.price),
      greeting,
      greeting_audio: voice ? `${folder}/greeting.wav` : '',
      voice: voice ?? '',
      attach_voice: voice && { id: voice.id, name: voice.name },
    },
    data: {
      name,
      gender,
      identity,
      age,
      tags,
      appearance,
      backstory,
      setting: `${name}，${identity}。${intro}说话的口吻像这样：“${greeting}”`,
      talkativeness: 0.5,
      image_sharing: 'passive',
      chat_background: '',
      voice,
      greeting_audio: '',
    },
  }
}

export function firstRoles(now: number): NewRole[] {
  const rows = parse<Row>(table, { columns: true })
  // A set keeps the order of first appearance, on which the author ids rest.
  const authors = [...new Set(rows.map(({ author }) => author))]
  return rows.map((row) => roleOf(row, authors, now))
}

/** Only the records: pictures, speech and data files are made when the storage is first asked for them. */
export function seedPlaza({ store, settings, now }: Service) {
  const catalogue = store.use(plazaRoles)
  const roles = firstRoles(now())
  for (const role of roles) catalogue.save(role)
  // Copies that make the catalogue long, for the benchmarks
  for (let count = roles.length; count < settings.longPlaza; count++) {
    // Goes round the real roles again: with 60 of them, number 60 copies the first and number 61
    // the second. The loop does nothing if `longPlaza` is not above the number of real roles.
    const role = roles[count % roles.length] as NewRole
    // A new object, so that the original's name stays as it is. The picture paths still lead to
    // the original's folder.
    const listing = { ...role.listing, name: `${role.listing.name} ${count}` }
    catalogue.save({
      ...role,
      publicId: `${role.publicId}-${count}`,
      listing,
      downloads: count % 37,
      createdAt: count,
    })
  }
}
