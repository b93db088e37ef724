// The object storage offers games under games/: a catalogue.json, and one self-contained HTML page for each game.
import { createReadStream } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import { listOf, recordOf } from '../../../contract/fields.ts'
import { type GameEntry, gameEntryOf } from '../../../contract/play/games.ts'
import { sha256Hex } from '../../digest.ts'
import { Refusal } from '../../guards/refusal.ts'
import { storageAddress } from '../../outside/storage.ts'
import type { Service } from '../../service.ts'

const MOST_CATALOGUE_BYTES = 256 * 1024
const MOST_GAME_BYTES = 4 * 1024 * 1024

/**
 * The id becomes part of a file path and of an address, so the pattern admits neither dots nor
 * slashes. The digest is put in lower case because `fetchPage` compares it as text.
 */
const Package = v.object({
  id: v.pipe(v.string(), v.regex(/^[\w-]{1,64}$/)),
  bytes: v.pipe(v.number(), v.minValue(1), v.maxValue(MOST_GAME_BYTES)),
  sha256: v.pipe(v.string(), v.toLowerCase()),
})

interface Offer extends v.InferOutput<typeof Package> {
  entry: GameEntry
}

/**
 * An entry that fails either check yields undefined. A missing size label is made from the byte
 * count, rounded up: 20500 bytes become "21 KB".
 */
function offerOf(listed: unknown): Offer | undefined {
  const parsed = v.safeParse(Package, listed)
  const entry = gameEntryOf(listed)
  if (!parsed.success || !entry) return undefined
  const size = entry.size || `${Math.ceil(parsed.output.bytes / 1024)} KB`
  return { ...parsed.output, entry: { ...entry, size, installed: false } }
}

async function openFile(
  { settings, store }: Service,
  name: string,
  timeoutMs: number,
): Promise<AsyncIterable<Uint8Array>> {
  // With the service's own storage address, the file is read straight from the disk, and the
  // timeout plays no part.
  if (settings.mediaStorageBase === storageAddress)
    return createReadStream(join(store.files, 'storage', 'games', name))
  // The signal also covers reading the body, so a download that stalls halfway is aborted too.
  const response = await fetch(`${settings.mediaStorageBase}/games/${name}`, {
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!response.ok || !response.body) throw new Error(`The storage answered ${response.status}`)
  return response.body
}

/** Stops reading as soon as the file proves longer than `mostBytes`. */
async function readFile(service: Service, name: string, mostBytes: number, timeoutMs: number) {
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of await openFile(service, name, timeoutMs)) {
    pieces.push(piece)
    size += piece.length
    // The piece that crosses the limit is kept, so the result comes out longer than `mostBytes`.
    // `fetchPage` relies on this: it passes the promised length as the limit and recognises a
    // longer file by its length. Leaving the loop also closes the stream.
    if (size > mostBytes) break
  }
  return Buffer.concat(pieces)
}

/** Undefined when the catalogue can't be had. */
export async function readOffers(service: Service): Promise<Offer[] | undefined> {
  try {
    const file = await readFile(service, 'catalogue.json', MOST_CATALOGUE_BYTES, 8000)
    // A failed request, a missing file and broken JSON all end in the `catch`, so callers have one
    // case to handle.
    return listOf(recordOf(JSON.parse(file.toString())).games, offerOf)
  } catch {
    return undefined
  }
}

/** The game's page, if it is byte for byte what the catalogue describes. */
export async function fetchPage(service: Service, { id, bytes, sha256 }: Offer): Promise<string> {
  const file = await readFile(service, `${id}.html`, bytes, 100_000).catch(() => {
    throw new Refusal(502, '游戏没能下载下来，请稍后再试')
  })
  // The digest is taken from the raw bytes, before decoding to text could change them.
  if (file.length !== bytes || sha256Hex(file) !== sha256) {
    throw new Refusal(502, '游戏文件校验失败，请稍后再试')
  }
  return file.toString()
}
