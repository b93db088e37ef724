import type { Service } from '../../service.ts'
import { type CatalogueName, cataloguesOf, type Track, type Wanted } from './catalogues.ts'

const TIME_LIMIT_MS = 4000
const CACHE_MS = 10 * 60_000
/** A catalogue that failed is left alone this long, so that not every list waits for the time limit. */
const REST_MS = 30_000
const MOST_ANSWERS = 200

/** Asks the public catalogues, with a time limit and a cache. */
export function library({ settings, now }: Service) {
  const catalogues = cataloguesOf(settings)
  const answers = new Map<string, { at: number; tracks: Track[] }>()
  const failedAt = new Map<CatalogueName, number>()

  /** Undefined when the catalogue is switched off or doesn't answer. */
  async function ask(name: CatalogueName, path: string): Promise<Track[] | undefined> {
    const { base, read } = catalogues[name]
    if (!base) return undefined
    const address = base + path
    const cached = answers.get(address)
    if (cached && now() - cached.at < CACHE_MS) return cached.tracks
    if (now() - (failedAt.get(name) ?? -Infinity) < REST_MS) return undefined
    try {
      const response = await fetch(address, { signal: AbortSignal.timeout(TIME_LIMIT_MS) })
      if (!response.ok) {
        await response.body?.cancel()
        if (response.status === 400 || response.status === 404) return undefined
        throw new Error(`Status ${response.status}`)
      }
      const tracks = read(await response.json())
      answers.delete(address)
      answers.set(address, { at: now(), tracks })
      const [oldest] = answers.keys()
      if (oldest && answers.size > MOST_ANSWERS) answers.delete(oldest)
      return tracks
    } catch {
      failedAt.set(name, now())
      return undefined
    }
  }

  const list = (name: CatalogueName, wanted: Wanted) => ask(name, catalogues[name].listPath(wanted))

  /** A track of an earlier answer. Without a catalogue's name, any with this id. */
  function listed(id: string, name?: CatalogueName) {
    return [...answers.values()]
      .flatMap(({ tracks }) => tracks)
      .findLast(({ song }) => song.id === id && (!name || song.platform === name))
  }

  /** Favourites and queues outlive the cache, so a song that isn't in it is looked up again. */
  async function audioOf(name: CatalogueName, id: string, title: string) {
    const catalogue = catalogues[name]
    if (!catalogue.base) return undefined
    if (catalogue.audioOf) return catalogue.audioOf(id)
    const among = (tracks?: Track[]) => tracks?.find(({ song }) => song.id === id)
    const track =
      listed(id, name) ??
      among(catalogue.songPath && (await ask(name, catalogue.songPath(id)))) ??
      among(title ? await list(name, { text: title, limit: 24 }) : undefined)
    return track?.audio
  }

  return { list, listed, audioOf }
}
