import { fieldsOf, listOf, numberOf, textOf, textsOf } from '../../../contract/fields.ts'
import { type Song, songOf } from '../../../contract/play/music.ts'
import { newId } from '../../kit/ids.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { musicSession } from '../../shell/stores/musicSession.ts'

export interface MusicHistoryEntry {
  id: string
  sessionId: string
  charName: string
  charAvatar: string
  charEmoji: string
  /** The queue at the start. */
  songs: Song[]
  ts: number
  /** Songs heard; 0 until the player has reported. */
  count: number
  playedTitles: string[]
  done: boolean
}

interface PlayStats {
  count: number
  seconds: number
  playedTitles: string[]
}

type NewEntry = Pick<MusicHistoryEntry, 'sessionId' | 'charName' | 'charAvatar' | 'charEmoji' | 'songs'>

const KEY = 'rerev_music_history'
const MOST_ENTRIES = 30
/** An agent's avatar can be a long data URL; thirty copies of it would fill the storage. */
const LONGEST_AVATAR = 20_000

function entryOf(stored: unknown): MusicHistoryEntry | undefined {
  const fields = fieldsOf(stored)
  if (typeof fields?.id !== 'string') return undefined
  const session = musicSession.getState()
  return {
    id: fields.id,
    sessionId: textOf(fields.sessionId),
    charName: textOf(fields.charName),
    charAvatar: textOf(fields.charAvatar),
    charEmoji: textOf(fields.charEmoji),
    songs: listOf(fields.songs, songOf),
    ts: numberOf(fields.ts),
    count: numberOf(fields.count),
    playedTitles: textsOf(fields.playedTitles),
    // A session lasts until the next one replaces it
    done: !session?.active || session.sessionId !== fields.sessionId,
  }
}

/** The newest first. */
const listEntries = () => listOf(deviceStorage.json(KEY), entryOf)

function addEntry(fields: NewEntry): MusicHistoryEntry {
  const entry = {
    ...fields,
    id: newId('mh'),
    charAvatar: fields.charAvatar.length > LONGEST_AVATAR ? '' : fields.charAvatar,
    songs: fields.songs.map(({ id, platform, title, artist, duration }) => ({
      id,
      platform,
      title,
      artist,
      duration,
      cover: '',
    })),
    ts: Date.now(),
    count: 0,
    playedTitles: [],
    done: false,
  }
  deviceStorage.setJson(KEY, [entry, ...listEntries()].slice(0, MOST_ENTRIES))
  return entry
}

/** Reports come in bursts and cover one visit each, so they are merged, and written only when they bring news. */
function updateStats(sessionId: string, stats: PlayStats) {
  const entries = listEntries()
  const entry = entries.find((one) => one.sessionId === sessionId)
  if (!entry) return // A song card's session has no entry
  const playedTitles = [...new Set([...stats.playedTitles, ...entry.playedTitles])].filter(Boolean)
  const count = Math.max(entry.count, stats.count, playedTitles.length)
  if (count === entry.count && playedTitles.length === entry.playedTitles.length) return
  Object.assign(entry, { count, playedTitles })
  deviceStorage.setJson(KEY, entries)
}

export const musicHistory = { listEntries, addEntry, updateStats }
