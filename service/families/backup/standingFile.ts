// The account's standing as a document of JSON lines: a head, the files of its published roles, then its rows. It only
// ever exists encrypted, so unlike an export it is read without checks.
import { roleFolder } from '../../../contract/characters/plaza.ts'
import { objectStorage } from '../../outside/storage.ts'
import type { Service } from '../../service.ts'
import type { TablePart } from '../../store/archive/parts.ts'
import { type StandingHead, standingHead } from '../../store/archive/standing/standing.ts'
import { readStandingRows } from '../../store/archive/standing/standingRows.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { breathe } from '../imports/breathe.ts'
import { linesOfBytes } from './archive.ts'

interface RoleFile {
  role: string
  name: string
  base64: string
}

interface Head extends StandingHead {
  /** Where the rows begin, in lines after the head. */
  roleFiles: number
}

const line = (value: Head | RoleFile | TablePart) => Buffer.from(`${JSON.stringify(value)}\n`)

export async function* writeStanding(service: Service, account: number, now: number) {
  const { store } = service
  const { published } = objectStorage(service)
  const roleFiles = store
    .use(plazaRoles)
    .publishedBy(account)
    .flatMap((role) => published.namesIn(roleFolder(role)).map((name) => ({ role, name })))
  // Head and rows are read from one snapshot: otherwise a card bought in between would be restored without its charge
  const head = standingHead(store, account, now)
  const parts = readStandingRows(store, account)
  let part = await parts.next()
  try {
    yield line({ ...head, roleFiles: roleFiles.length })
    for (const { role, name } of roleFiles) {
      yield line({
        role,
        name,
        base64: published.read(`${roleFolder(role)}/${name}`)?.toString('base64') ?? '',
      })
      await breathe()
    }
    for (; !part.done; part = await parts.next()) yield line(part.value)
  } finally {
    await parts.return(undefined)
  }
}

export function openStanding(document: Buffer) {
  const afterLine = (from: number) => document.indexOf('\n', from) + 1
  const { roleFiles, ...head } = JSON.parse(document.toString('utf8', 0, afterLine(0))) as Head
  let rowsAt = afterLine(0)
  for (let count = 0; count < roleFiles; count++) rowsAt = afterLine(rowsAt)
  return {
    ...head,
    roleFiles: linesIn<RoleFile>(document.subarray(afterLine(0), rowsAt)),
    parts: linesIn<TablePart>(document.subarray(rowsAt)),
  }
}

function* linesIn<Line>(lines: Buffer) {
  for (const text of linesOfBytes(lines)) yield JSON.parse(text) as Line
}

/**
 * Restores the missing pictures and sounds of the account's roles. A role's id may belong to another account by now.
 */
export async function restoreRoleFiles(
  service: Service,
  account: number,
  { roleFiles }: { roleFiles: Iterable<RoleFile> },
) {
  const { published } = objectStorage(service)
  const own = service.store.use(plazaRoles).publishedBy(account)
  for (const { role, name, base64 } of roleFiles) {
    const key = `${roleFolder(role)}/${name}`
    if (base64 && own.includes(role) && !published.has(key))
      published.write(key, Buffer.from(base64, 'base64'))
    await breathe()
  }
}
