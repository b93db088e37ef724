// An account as one JSON document, which is both the exported file and the content of a cloud backup. Each part stands
// on a line of its own, so that it can be written and read in slices.
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import * as v from 'valibot'
import type { BackupSnapshot } from '../../../contract/account/backup.ts'
import { textOf } from '../../../contract/fields.ts'
import { bulkWork } from '../../bulkWork.ts'
import { itemsOf } from '../../guards/jsonShape.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { Refusal } from '../../guards/refusal.ts'
import { inPieces } from '../../guards/requestBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { soundKind } from '../../guards/sounds.ts'
import type { Service } from '../../service.ts'
import type { Occasion } from '../../store/archive/mergeTarget.ts'
import { originOf, readParts } from '../../store/archive/parts.ts'
import { beginRestoration } from '../../store/archive/restoration.ts'
import type { Standing } from '../../store/archive/standing/standing.ts'
import { deviceFilePurposes } from '../../store/archive/tableRules.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { files } from '../../store/files.ts'
import { breathe } from '../imports/breathe.ts'
import { assertReadable, UnreadableValue } from './readableRows.ts'

const FORMAT = 'rerev-backup'
const VERSION = 1
const NEWLINE = 0x0a

/** Of one part, which is parsed in one step: many times what `writeArchive` puts into one. */
const MOST_VALUES = 300_000
/** A file of 20 MB, as Base64 and with room to spare. */
const LARGEST_PART = 40 * 1024 * 1024

const Head = v.object({
  format: v.literal(FORMAT),
  version: v.number(),
  origin: textUpTo(64),
  account: v.number(),
})
const Bytes = v.object({ base64: v.string() })
// Not a union, which would describe every option that failed, for each of a million cells
const Cell = v.custom<string | number | null | v.InferOutput<typeof Bytes>>(
  (cell) => cell === null || typeof cell === 'string' || typeof cell === 'number' || v.is(Bytes, cell),
)
const Part = v.union([
  v.object({ table: v.string(), columns: v.array(v.string()), rows: v.array(v.array(Cell)) }),
  v.object({ file: v.string(), base64: v.string() }),
  v.object({ localstorage: v.record(v.string(), v.string()) }),
  // The digest detects damage, not tampering: anyone who edits the file can drop or recompute it
  v.object({ end: v.literal(true), digest: v.optional(v.string()) }),
])

export const damagedBackup = () => new Refusal(422, '备份文件已损坏或不完整，本机数据未改动')

/** Stores a file beside the document of an encrypted cloud backup; an export has its files within. */
type KeepFile = (id: string, bytes: Buffer) => Promise<void>

/** `snapshot` is what the client keeps by itself. */
export async function* writeArchive(
  { store, now }: Service,
  account: number,
  snapshot: BackupSnapshot,
  keepFile?: KeepFile,
) {
  const digest = createHash('sha256')
  function line(part: object) {
    const text = JSON.stringify(part)
    digest.update(text)
    return Buffer.from(`${text},\n`)
  }
  const head = {
    format: FORMAT,
    version: VERSION,
    origin: originOf(store, account),
    account,
    exported_at: now(),
  }
  yield Buffer.from(`${JSON.stringify(head).slice(0, -1)},"parts":[\n`)
  for await (const part of readParts(store, account, keepFile !== undefined)) {
    if (part.table !== 'file') {
      yield line(part)
      continue
    }
    const rows = []
    for (const row of part.rows) {
      if (deviceFilePurposes.includes(textOf(row[part.columns.indexOf('purpose')]))) continue
      const id = textOf(row[part.columns.indexOf('id')])
      const bytes = await readFile(store.use(files).pathOf(account, id)).catch(
        (failure: NodeJS.ErrnoException) => {
          if (failure.code !== 'ENOENT') throw failure
        },
      )
      if (!bytes) continue // Deleted since the rows were read
      rows.push(row)
      if (keepFile) await keepFile(id, bytes)
      else yield line({ file: id, base64: bytes.toString('base64') })
    }
    yield line({ ...part, rows })
  }
  yield line({ localstorage: snapshot })
  yield Buffer.from(`{"end":true,"digest":"${digest.digest('hex')}"}]}\n`)
}

export function* linesOfBytes(document: Buffer) {
  for (let from = 0; from < document.length; ) {
    const found = document.indexOf(NEWLINE, from)
    const end = found < 0 ? document.length : found
    yield document.toString('utf8', from, end)
    from = end + 1
  }
}

const tooMuch = () => new Refusal(413, '备份里的内容太多，无法恢复')

/** Rows are merged by maps in memory, except for messages. */
const MOST_FILES = 50_000
const mostRows: Partial<Record<string, number>> = {
  character: 10_000,
  file: MOST_FILES,
  chat_message: 5_000_000,
}
const MOST_OTHER_ROWS = 300_000
/** Every file is a part, and a thousand rows are. */
const MOST_PARTS = 2 * MOST_FILES

/** Refuses a document once it has more rows of one table than a restore can merge. */
function rowCounter() {
  const counts = new Map<string, number>()
  return ({ table, rows }: { table: string; rows: unknown[] }) => {
    const count = (counts.get(table) ?? 0) + rows.length
    counts.set(table, count)
    if (count > (mostRows[table] ?? MOST_OTHER_ROWS)) throw tooMuch()
  }
}

/** A file's part as it is written, without the strings that parsing would make of all its bytes. */
function fileIn(part: Buffer) {
  const start = /^\s*(\{"file":"([\w-]{1,100})","base64":")/.exec(part.toString('latin1', 0, 200))
  const [before = '', head = '', id = ''] = start ?? []
  const end = part.lastIndexOf('"}')
  if (!start || end < before.length) return undefined
  return { id, head, base64: part.subarray(before.length, end) }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Also opens a file that an editor has reformatted. */
function openArchive(document: Buffer) {
  const start = /^[^[]{1,1000}"parts"\s{0,9}:\s{0,9}\[/.exec(document.toString('latin1', 0, 1100))?.[0]
  const head = start && parsed(`${start}]}`)
  if (!v.is(Head, head)) throw new Refusal(422, '不是有效的备份文件')
  if (head.version > VERSION) throw new Refusal(422, '这份备份来自更新的版本，请先更新应用')
  return { head, parts: itemsOf(document, start?.length ?? 0, MOST_VALUES) }
}

/** Anything but a picture or a sound is only ever offered as a download. */
const typeOf = (bytes: Buffer) => (pictureKind(bytes) ?? soundKind(bytes))?.type ?? 'application/octet-stream'

/** SQLite's codes for a statement or value that doesn't fit the table, as opposed to a full or broken disk. */
const UNFIT_DATA_CODES = [1, 19, 20]
const isUnfitData = (failure: unknown) =>
  failure instanceof UnreadableValue ||
  UNFIT_DATA_CODES.includes(Number((failure as { errcode?: number } | null)?.errcode) & 0xff)

/** What comes with an encrypted cloud backup. */
interface CloudReading {
  /** Gives a file that `keepFile` took. */
  fetchFile: (id: string) => Promise<Buffer>
  standings: Standing[]
  occasion: Occasion
}

/** Merges the document into the account, wholly or not at all. */
export async function restoreArchive(
  { store, now }: Service,
  account: number,
  document: Buffer,
  cloud?: CloudReading,
) {
  const { head, parts } = openArchive(document)
  const restoration = beginRestoration(store, account, {
    ...head,
    isAuthentic: cloud !== undefined,
    pausesServices: !cloud || cloud.occasion === 'along',
    occasion: cloud?.occasion ?? 'chosen',
    checkRow: assertReadable,
  })
  const digest = createHash('sha256')
  const addToDigest = (text: Buffer) => inPieces(text, (piece) => digest.update(piece))
  const countRows = rowCounter()
  const addFile = (id: string, bytes: Buffer) => restoration.addFile(id, typeOf(bytes), bytes)
  let localstorage: BackupSnapshot = {}
  try {
    let partCount = 0
    for await (const bytes of parts) {
      if (bytes.length > LARGEST_PART) break
      if (++partCount > MOST_PARTS) throw tooMuch()
      const file = fileIn(bytes)
      if (file) {
        await addFile(file.id, Buffer.from(file.base64.toString('latin1'), 'base64'))
        digest.update(file.head)
        await addToDigest(file.base64)
        digest.update('"}')
        await breathe()
        continue
      }
      const unchecked = parsed(bytes.toString())
      const { success, output: part } = v.safeParse(Part, unchecked, { abortEarly: true })
      if (!success) break
      await breathe()
      if ('table' in part) {
        countRows(part)
        restoration.addRows(part, bytes)
      } else if ('file' in part) await addFile(part.file, Buffer.from(part.base64, 'base64'))
      else if ('localstorage' in part) localstorage = part.localstorage
      else {
        if (part.digest && part.digest !== digest.digest('hex')) break
        for (const id of restoration.fileIds) {
          if (cloud && restoration.lacks(id)) await addFile(id, await cloud.fetchFile(id))
          await breathe()
        }
        const outcome = await store
          .use(bulkWork)
          .run(account, () => restoration.commit(cloud?.standings ?? [], now()))
        return { ...outcome, localstorage, blocked: store.use(proactiveSwitches).blockedKeys(account) }
      }
      const text = Buffer.from(JSON.stringify(unchecked))
      await breathe()
      await addToDigest(text)
    }
    throw damagedBackup()
  } catch (failure) {
    throw isUnfitData(failure) ? damagedBackup() : failure
  } finally {
    await restoration.close()
  }
}
