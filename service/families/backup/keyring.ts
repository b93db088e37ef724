import { randomBytes } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import { Refusal } from '../../guards/refusal.ts'
import type { BackupCloud } from '../../outside/backupCloud.ts'
import { passwordKey, recoveryKey, SEAL_BYTES, sealed, unsealed } from './encryption.ts'

// All backups of an account are encrypted under one random key. The cloud holds it twice, locked by the password and by
// the recovery code, and neither of those: the file is the password's salt and the two locks, one after the other.
const FILE = 'keyring'
const SALT_BYTES = 16
const KEY_BYTES = 32
const LOCK_BYTES = KEY_BYTES + SEAL_BYTES

interface Unlocked {
  key: Buffer
  /** The lock to keep when the password changes; undefined when the recovery code itself was used. */
  recoveryLock?: Buffer
}

export const newBackupKey = () => randomBytes(KEY_BYTES)
export const hasKeyring = async (cloud: BackupCloud) => (await cloud.sizeOf(FILE)) !== undefined
export const lockForRecovery = (key: Buffer, codeKey: Buffer) => buffer(sealed(codeKey, 'recovery', [key]))

export async function writeKeyring(cloud: BackupCloud, key: Buffer, password: string, recoveryLock: Buffer) {
  const salt = randomBytes(SALT_BYTES)
  const passwordLock = await buffer(sealed(await passwordKey(password, salt), 'password', [key]))
  await cloud.write(FILE, Buffer.concat([salt, passwordLock, recoveryLock]))
}

/** Undefined when `secret` is neither the password nor the recovery code. */
export async function unlock(cloud: BackupCloud, secret: string): Promise<Unlocked | undefined> {
  const ring = await cloud.read(FILE)
  if (ring?.length !== SALT_BYTES + 2 * LOCK_BYTES) throw new Refusal(422, '云端备份的密钥文件已损坏')
  const recoveryLock = ring.subarray(-LOCK_BYTES)
  const recovered = await unsealed(recoveryKey(secret), 'recovery', recoveryLock)
  if (recovered) return { key: recovered }
  const derived = await passwordKey(secret, ring.subarray(0, SALT_BYTES))
  const key = await unsealed(derived, 'password', ring.subarray(SALT_BYTES, -LOCK_BYTES))
  return key && { key, recoveryLock }
}
