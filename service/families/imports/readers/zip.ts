// A ZIP is read in memory by its directory, and inflated off the service's thread. No name in it ever becomes a path.
import { promisify } from 'node:util'
import { inflateRaw } from 'node:zlib'
import { cutShort, unreadable } from './conversation.ts'

const MOST_UNPACKED = 80 * 1024 * 1024
const MOST_ENTRIES = 20_000
const DIRECTORY_END = Buffer.from('PK\x05\x06', 'latin1')
const ENTRY_SIGNATURE = 0x02014b50
/** A size or offset of this value stands in the entry's 64-bit extra field. */
const WIDE = 0xffffffff

const inflate = promisify(inflateRaw)
const tooLarge = () => unreadable('压缩包解开后太大，最多 80MB')

export const isZip = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] ?? 9) < 9

export const leavesFolder = (name: string) => /(^|[/\\])\.\.[/\\]|^[/\\]/.test(name)

function nameOf(bytes: Buffer) {
  const name = bytes.toString()
  return name.includes('\ufffd') ? new TextDecoder('gb18030').decode(bytes) : name
}

function wideValues(extra: Buffer): Buffer {
  let at = 0
  while (extra.readUInt16LE(at) !== 1) at += 4 + extra.readUInt16LE(at + 2)
  return extra.subarray(at + 4)
}

function entriesOf(zip: Buffer) {
  const end = zip.lastIndexOf(DIRECTORY_END)
  const count = zip.readUInt16LE(end + 10)
  if (end < 0 || count > MOST_ENTRIES) throw new RangeError('No usable directory')
  let at = zip.readUInt32LE(end + 16)
  return Array.from({ length: count }, () => {
    const entry = zip.subarray(at)
    if (entry.readUInt32LE(0) !== ENTRY_SIGNATURE) throw new RangeError('No directory entry')
    const nameEnd = 46 + entry.readUInt16LE(28)
    const extraEnd = nameEnd + entry.readUInt16LE(30)
    at += extraEnd + entry.readUInt16LE(32)
    let wide = 0
    const [size = 0, packedSize = 0, header = 0] = [24, 20, 42].map((place) => {
      const value = entry.readUInt32LE(place)
      return value === WIDE
        ? Number(wideValues(entry.subarray(nameEnd, extraEnd)).readBigUInt64LE(8 * wide++))
        : value
    })
    const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28)
    return {
      name: nameOf(entry.subarray(46, nameEnd)),
      isEncrypted: Boolean(entry.readUInt16LE(8) & 1),
      isStored: entry.readUInt16LE(10) === 0,
      size,
      packed: zip.subarray(start, start + packedSize),
    }
  })
}

function directoryOf(bytes: Uint8Array) {
  try {
    return entriesOf(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length))
  } catch {
    throw cutShort() // Something points outside the file
  }
}

/** The one reader of archives that come from outside: the files of a ZIP that `choose` picks from all its names. */
export async function* unzip(
  bytes: Uint8Array,
  choose: (names: string[]) => string[],
  mostUnpacked = MOST_UNPACKED,
) {
  const entries = directoryOf(bytes)
  if (entries.some(({ name }) => leavesFolder(name))) throw unreadable('压缩包里有不安全的文件名')
  const chosen = new Set(choose(entries.map(({ name }) => name)))
  const wanted = entries.filter(({ name }) => chosen.has(name))
  if (wanted.some(({ isEncrypted }) => isEncrypted)) throw unreadable('压缩包已加密，请先解压再导入')
  if (wanted.reduce((sum, { size }) => sum + size, 0) > mostUnpacked) throw tooLarge()
  for (const { name, isStored, size, packed } of wanted) {
    // The stated size is the limit, so an entry that understates it gets no further. Smaller chunks would be held twice
    const content = isStored
      ? packed
      : await inflate(packed, { maxOutputLength: size + 1, chunkSize: Math.max(64, size + 1) }).catch(
          () => undefined,
        )
    if (content?.length !== size) throw cutShort()
    yield { name, bytes: content }
  }
}
