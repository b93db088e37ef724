import { createCipheriv, createDecipheriv, createHash, randomBytes, randomInt, scrypt } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'

const NONCE_BYTES = 12
const TAG_BYTES = 16
const SLICE_BYTES = 4 * 1024 * 1024

/** What encryption adds to the size of the content. */
export const SEAL_BYTES = NONCE_BYTES + TAG_BYTES

/**
 * AES-256-GCM, as nonce, ciphertext and tag. `label` names the content, so that one file can't be swapped for another.
 */
export async function* sealed(key: Buffer, label: string, content: AsyncIterable<Buffer> | Buffer[]) {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(Buffer.from(label))
  yield nonce
  for await (const chunk of content)
    for (let at = 0; at < chunk.length; at += SLICE_BYTES)
      yield cipher.update(chunk.subarray(at, at + SLICE_BYTES))
  yield Buffer.concat([cipher.final(), cipher.getAuthTag()])
}

/** Undefined when the key is wrong, or the bytes were cut or altered. */
export async function unsealed(key: Buffer, label: string, bytes: Buffer | undefined) {
  if (!bytes || bytes.length < SEAL_BYTES) return undefined
  const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, NONCE_BYTES))
  decipher.setAAD(Buffer.from(label)).setAuthTag(bytes.subarray(-TAG_BYTES))
  const ciphertext = bytes.subarray(NONCE_BYTES, -TAG_BYTES)
  const content = Buffer.alloc(ciphertext.length)
  for (let at = 0; at < ciphertext.length; at += SLICE_BYTES) {
    decipher.update(ciphertext.subarray(at, at + SLICE_BYTES)).copy(content, at)
    await nextTurn()
  }
  try {
    decipher.final()
    return content
  } catch {
    return undefined
  }
}

export const passwordKey = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) =>
    scrypt(password, salt, 32, { N: 2 ** 17, maxmem: 2 ** 28 }, (failure, key) =>
      failure ? reject(failure) : resolve(key),
    ),
  )

/** Without the characters that are misread in a screenshot. */
const CODE_ALPHABET = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ'

export function newRecoveryCode() {
  const group = () => Array.from({ length: 4 }, () => CODE_ALPHABET[randomInt(CODE_ALPHABET.length)]).join('')
  return Array.from({ length: 6 }, group).join('-')
}

/** The code has 120 random bits and needs no stretching. Case, dashes and spaces don't count. */
export const recoveryKey = (code: string) =>
  createHash('sha256').update(code.toUpperCase().replace(/[\s-]/g, '')).digest()
