import { createHmac } from 'node:crypto'
import { pipeline } from 'node:stream/promises'
import { createGunzip, createGzip } from 'node:zlib'
import { type BackupSnapshot, type CloudBackup, OTHERS_KEY } from '../../../contract/account/backup.ts'
import { type BackupCloud, DRAFT } from '../../outside/backupCloud.ts'
import type { Service } from '../../service.ts'
import type { Occasion } from '../../store/archive/mergeTarget.ts'
import { originOf } from '../../store/archive/parts.ts'
import { branches } from '../../store/archive/standing/branches.ts'
import { localDay } from '../../store/localTime.ts'
import { breathe } from '../imports/breathe.ts'
import { damagedBackup, restoreArchive, writeArchive } from './archive.ts'
import { SEAL_BYTES, sealed, unsealed } from './encryption.ts'
import { withOtherDevices, withoutPrivateChats } from './otherDevices.ts'
import { openStanding, restoreRoleFiles, writeStanding } from './standingFile.ts'

/** Day, moment and origin of a backup. */
const KEY = /^\d{8}-\d{15}-[\da-f]+$/
/**
 * The account's standing (see store/archive/standing/standingRules.ts) is stored beside a device's newest backup, under
 * its name plus this suffix.
 */
const STANDING = '.standing'

/** A file never changes under its id, so all backups of the account share one copy of it. */
const fileName = (key: Buffer, id: string) => `files/${createHmac('sha256', key).update(id).digest('hex')}`

export async function listBackups(cloud: BackupCloud): Promise<CloudBackup[]> {
  const keys = (await cloud.names()).filter((name) => KEY.test(name))
  return keys
    .sort()
    .reverse()
    .map((key) => ({ date: key.slice(0, 8), key }))
}

/**
 * The newest backup's part that only browsers hold. Empty when it can't be read, which must not hold up a new backup.
 */
async function lastSnapshot(cloud: BackupCloud, key: Buffer): Promise<BackupSnapshot> {
  try {
    const [newest] = await listBackups(cloud)
    const packed = newest && (await unsealed(key, 'backup', await cloud.read(newest.key)))
    const part = packed && (await lineOf(packed, '{"localstorage":'))
    return part ? (JSON.parse(part.replace(/,$/, '')) as { localstorage: BackupSnapshot }).localstorage : {}
  } catch (failure) {
    console.error('The last backup could not be read', failure)
    return {}
  }
}

/**
 * An empty browser holds far less than the last backup, whose rest is then kept. But not the private chats, which the
 * service has itself.
 */
function completed(snapshot: BackupSnapshot, newest: BackupSnapshot): BackupSnapshot {
  const { [OTHERS_KEY]: _, ...last } = newest
  const [size, before] = [snapshot, last].map((part) => JSON.stringify(part).length)
  if (2 * (size ?? 0) >= (before ?? 0)) return snapshot
  return { ...withoutPrivateChats(last), ...snapshot }
}

/** The standing beside a backup; only the newest one of each device has it. Undefined also when it is damaged. */
async function standingIn(cloud: BackupCloud, key: Buffer, file: string) {
  const packed = await unsealed(key, file, await cloud.read(file))
  return packed && openStanding(await unpacked(packed))
}

/**
 * The backups to restore along with the newest one: the latest of each device that the newest doesn't know of, and one
 * that holds far more, since the newest may have been made after a reset or by a device that was still empty.
 */
export async function backupsAlong(cloud: BackupCloud, key: Buffer, backups: CloudBackup[]) {
  const along = new Set<CloudBackup>()
  /** How far the backups so far know each device. What was deleted since on the way here stays deleted. */
  const known = new Map<string, number>()
  let fullest = { size: 0, backup: undefined as CloudBackup | undefined }
  for (const backup of backups) {
    const isNewest = backup === backups[0]
    const { shares = [] } = (await standingIn(cloud, key, backup.key + STANDING)) ?? {}
    const [own] = shares
    if (own && !isNewest && own.savedAt > (known.get(own.origin) ?? 0)) along.add(backup)
    for (const { origin, savedAt } of shares) known.set(origin, Math.max(savedAt, known.get(origin) ?? 0))
    const size = (await cloud.sizeOf(backup.key)) ?? 0
    if (isNewest) fullest.size = 2 * size
    else if (size > fullest.size) fullest = { size, backup }
  }
  if (fullest.backup) along.add(fullest.backup)
  return [...along]
}

/** Earlier backups stay: each was paid for, and the new one may hold less. */
export async function saveBackup(
  service: Service,
  account: number,
  cloud: BackupCloud,
  key: Buffer,
  snapshot: BackupSnapshot,
) {
  const now = service.now()
  const branch = service.store.use(branches)
  const today = localDay(now).replaceAll('-', '')
  const origin = originOf(service.store, account)
  const name = `${today}-${String(now).padStart(15, '0')}-${origin}`

  async function keepFile(id: string, bytes: Buffer) {
    const isThere = (await cloud.sizeOf(fileName(key, id))) === bytes.length + SEAL_BYTES
    if (!isThere) await cloud.write(fileName(key, id), sealed(key, `file ${id}`, [bytes]))
  }

  const keep = (file: string, label: string, document: AsyncIterable<Buffer>) =>
    pipeline(document, createGzip(), (packed) => cloud.write(file, sealed(key, label, packed)))

  // Later than the last one even if the clock was set back, or other devices would take it for the older
  const savedAt = Math.max(now, branch.of(account).saved_at + 1)
  branch.change(account, { saved_at: savedAt })
  const last = await lastSnapshot(cloud, key)
  const whole = withOtherDevices(completed(snapshot, last), last)
  // The standing first: no backup is ever listed without it
  await keep(name + STANDING, name + STANDING, writeStanding(service, account, savedAt))
  try {
    await keep(name, 'backup', writeArchive(service, account, whole, keepFile))
  } catch (failure) {
    await cloud.remove(name + STANDING)
    throw failure
  }
  // An older standing would hold what has been spent since. Not another than this folder's: it may itself be an old copy
  const { standing } = branch.of(account)
  if (standing) await cloud.remove(standing)
  branch.change(account, { standing: name + STANDING })
  // A draft is what a killed backup has left
  for (const left of await cloud.names())
    if (left.includes(origin) && left.endsWith(DRAFT)) await cloud.remove(left)
}

export async function restoreBackup(
  service: Service,
  account: number,
  cloud: BackupCloud,
  key: Buffer,
  name: string,
  occasion: Occasion = 'newest',
) {
  async function opened(file: string, label: string) {
    const bytes = await unsealed(key, label, await cloud.read(file))
    if (!bytes) throw damagedBackup()
    return bytes
  }

  // Whichever backup was chosen, use the newest standing that each device has saved
  const standings = []
  for (const file of (await cloud.names()).sort().reverse()) {
    if (!file.endsWith(STANDING)) continue
    const standing = await standingIn(cloud, key, file)
    if (standing) standings.push(standing)
    else if (file === name + STANDING) throw damagedBackup()
    // An older backup must stay restorable when a newer one is damaged
    else console.error(`The balances in the backup ${file} are damaged and were not restored`)
  }

  const outcome = await restoreArchive(service, account, await unpacked(await opened(name, 'backup')), {
    fetchFile: (id) => opened(fileName(key, id), `file ${id}`),
    standings,
    occasion,
  })
  for (const standing of standings) await restoreRoleFiles(service, account, standing)
  return outcome
}

const unpacking = (packed: Buffer) => createGunzip({ chunkSize: 256 * 1024 }).end(packed)

/** The line of a packed document that begins like this. The document itself may be too large to hold. */
async function lineOf(packed: Buffer, beginning: string) {
  let line: Buffer[] = []
  for await (const piece of unpacking(packed) as AsyncIterable<Buffer>) {
    let from = 0
    for (let end = piece.indexOf('\n'); end >= 0; end = piece.indexOf('\n', from)) {
      const whole = Buffer.concat([...line, piece.subarray(from, end)])
      if (whole.toString('latin1', 0, beginning.length) === beginning) return whole.toString()
      line = []
      from = end + 1
    }
    line.push(piece.subarray(from))
  }
}

/** Joined piece by piece: one copy of a whole large document would hold up other requests. */
async function unpacked(packed: Buffer) {
  const pieces: Buffer[] = await unpacking(packed).toArray()
  const whole = Buffer.alloc(pieces.reduce((size, piece) => size + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    await breathe()
    at += piece.copy(whole, at)
  }
  return whole
}
